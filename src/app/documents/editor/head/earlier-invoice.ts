import { Component, computed, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { AskedDossier } from '../../../forms/asked-dossier.ts';
import { OpenDocument } from '../open-document.ts';

/** Says which invoice was made of the same estimate before: nobody means to ask twice for the same money. */
@Component({
  selector: 'app-earlier-invoice',
  imports: [TranslocoPipe],
  template: `
    @if (number(); as number) {
      <p role="status">{{ 'ESTIMATE_INVOICED_BEFORE' | transloco: { number } }}</p>
    }
  `,
  styles: `
    p {
      color: var(--warn);
    }
  `,
})
export class EarlierInvoice {
  private readonly open = inject(OpenDocument);
  /** Phones tell only in the estimate which invoice they have made of it. */
  private readonly asked = new AskedDossier(() => {
    const first = this.open.office().row('estimate', this.open.form().estimate)?.uniqueFKSales;
    return { records: first ? [['sale', first]] : [] };
  });

  protected readonly number = computed(() => {
    const { key, estimate } = this.open.form();
    const made = [...this.asked.books().rows('sale'), ...this.open.office().recordsNaming('sale', estimate!)];
    return made.find((invoice) => invoice['uniqueKeySales'] !== key)?.[this.open.kind.names.number];
  });
}
