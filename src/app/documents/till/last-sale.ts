import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { moneyText } from '../../../../books/core/money/money-text.ts';
import { documentKind } from '../../../../books/records/documents/document-kinds.ts';
import { Office } from '../../../../books/records/office.ts';
import { Icon } from '../../core/look/icon.ts';
import { AskedDossier } from '../../forms/asked-dossier.ts';
import { PaperService } from '../../output/paper-service.ts';
import { placeOf } from '../document-screen.ts';
import { Counter } from './counter.ts';
import { tillScreen } from './till-screen.ts';

/** While nobody is being served, the last sale is one tap away: somebody wants the receipt again, or gives back a cup. */
@Component({
  selector: 'app-last-sale',
  imports: [Icon, TranslocoPipe],
  template: `
    <p class="soft">{{ 'TILL_IS_READY' | transloco }}</p>
    @if (last(); as sale) {
      <section>
        <p>
          <span class="soft">{{ 'LAST_SALE' | transloco }}</span> {{ sale.number }}
          <b>{{ sale.amount }}</b>
        </p>
        @if (sale.open) {
          <p class="open">{{ 'STILL_OPEN' | transloco: { amount: sale.open } }}</p>
        }
        @if (sale.change) {
          <p class="change">
            {{ 'GIVE_BACK' | transloco }} <b>{{ sale.change }}</b>
          </p>
        }
        <div>
          <button type="button" class="btn" (click)="print(sale.key)">
            <app-icon name="print" /> {{ 'PRINT' | transloco }}
          </button>
          <button type="button" class="btn" (click)="show(sale.key)">
            <app-icon name="visibility" /> {{ 'SHOW' | transloco }}
          </button>
          <button type="button" class="btn" (click)="change(sale.key)">
            <app-icon name="edit" /> {{ 'EDIT' | transloco }}
          </button>
        </div>
      </section>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      justify-content: space-between;
      height: 100%;
      padding: var(--s4) 0;
    }
    section > p {
      display: flex;
      gap: var(--s2);
      margin-bottom: var(--s2);
    }
    b {
      margin-left: auto;
      font-weight: 600;
    }
    .open {
      justify-content: end;
      color: var(--warn);
    }
    .change {
      align-items: baseline;
    }
    .change > b {
      font: 640 40px / 1.15 var(--font);
      letter-spacing: -0.03em;
    }
    div {
      display: grid;
      grid-template-columns: repeat(3, 1fr);
      gap: var(--s2);
    }
  `,
})
export class LastSale {
  private readonly counter = inject(Counter);
  private readonly paper = inject(PaperService);
  private readonly router = inject(Router);

  /** It may have been corrected or deleted elsewhere since. */
  private readonly asked = new AskedDossier(() => ({
    records: this.counter.last() ? [[tillScreen.name, this.counter.last()!.key]] : [],
  }));

  protected readonly last = computed(() => {
    const last = this.counter.last();
    const office = new Office(this.asked.books());
    const sale = last && office.record('sale', last.key);
    const money = (amount: number) => moneyText(amount, office.settings);
    const open = sale && office.linksPayments && office.linksOf([last.key]).rest(last.key, sale['amount']);
    return (
      sale && {
        key: last.key,
        number: sale[documentKind(tillScreen.name).names.number] as string,
        amount: money(sale['amount']),
        open: open && money(open),
        change: last.change && money(last.change),
      }
    );
  });

  protected print = (key: string) => void this.paper.print({ exportType: 'INVOICE', key });
  protected show = (key: string) => void this.paper.preview({ exportType: 'INVOICE', key });
  protected change = (key: string) => void this.router.navigateByUrl(placeOf(tillScreen.places.edit, key));
}
