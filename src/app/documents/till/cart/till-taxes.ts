import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { amounts, sumOf, type Tax } from '../../../../../books/records/documents/amounts.ts';
import { FormDialog } from '../../../core/look/form-dialog.ts';
import type { OpenDocument } from '../../editor/open-document.ts';
import { TaxTicks } from '../../editor/totals/tax-ticks.ts';

/** The taxes on the whole sale. It answers them; the sale stays as it is until then. */
@Component({
  selector: 'app-till-taxes',
  imports: [FormDialog, TaxTicks, TranslocoPipe],
  template: `
    <app-form-dialog
      [heading]="'TAX' | transloco"
      [saveText]="'UPDATE' | transloco"
      [leaveText]="'CLOSE' | transloco"
      (save)="dialog.close(taxes())"
    >
      <app-tax-ticks
        [offered]="offered()"
        [amounts]="figures().taxes"
        [taxes]="taxes()"
        (taxesChange)="taxes.set($event)"
      />
      <ng-container foot>
        <span class="grow"
          >{{ 'TOTAL' | transloco }} <b>{{ open.money(added()) }}</b></span
        >
      </ng-container>
    </app-form-dialog>
  `,
  styles: `
    :host {
      --control: 48px;
    }
  `,
})
export class TillTaxes {
  protected readonly open = inject<{ open: OpenDocument }>(MAT_DIALOG_DATA).open;
  protected readonly dialog = inject<MatDialogRef<unknown, readonly Tax[]>>(MatDialogRef);
  protected readonly taxes = signal<readonly Tax[]>(this.open.form().taxes);
  protected readonly offered = computed(() => this.open.taxes.offered(0, this.taxes()));
  protected readonly figures = computed(() =>
    amounts({ ...this.open.form(), taxes: this.taxes() }, this.open.settings()),
  );
  protected readonly added = computed(() =>
    sumOf(this.figures().taxes, ({ inclusive, amount }) => (inclusive ? 0 : amount)),
  );
}
