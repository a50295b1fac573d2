import { Component, inject, input, model } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { AmountInput } from '../../../core/look/amount-input.ts';
import { moneyText, numberText } from '../../../../../books/core/money/money-text.ts';
import { DISPLAY_SETTINGS } from '../../../core/services/display-settings.ts';
import type { Tax, TaxAmount } from '../../../../../books/records/documents/amounts.ts';
import { withoutTax, withTax } from '../changes.ts';
import { taxFrom, type OfferedTax } from '../../../forms/taxes/offered-taxes.ts';

/** The taxes that a document or a line can carry: a tick and a rate for each, and what it comes to. */
@Component({
  selector: 'app-tax-ticks',
  imports: [AmountInput, TranslocoPipe],
  template: `
    @for (tax of offered(); track tax.account) {
      <div>
        <label class="name">
          <input
            #box
            type="checkbox"
            [checked]="tax.isTicked"
            [disabled]="disabled()"
            (change)="taxes.set(box.checked ? withTax(taxes(), taxFrom(tax)) : withoutTax(taxes(), tax.account))"
          />
          <span class="cut">{{ tax.name || ('TAX' | transloco) }}</span>
          @if (tax.inclusive) {
            <span class="note">{{ 'INCLUDED' | transloco }}</span>
          }
        </label>
        @if (carried(tax); as mine) {
          <app-amount-input
            class="growing"
            unit="percent"
            [label]="'TAX_RATE_OF' | transloco: { name: tax.name }"
            [value]="mine.rate"
            [decimals]="0"
            [disabled]="disabled()"
            [invalid]="mine.rate > 100 && 'TAX_ABOVE_100'"
            (valueChange)="
              taxes.set(withTax(taxes(), { account: mine.account, inclusive: mine.inclusive, rate: $event ?? 0 }))
            "
          />
          <span class="soft">%</span>
          @if (tax.rates.length > 1 && !disabled()) {
            <!-- For the mouse; the keyboard types the rate, and goes on where it was. -->
            <span class="rates" aria-hidden="true" (mousedown)="$event.preventDefault()">
              @for (rate of tax.rates; track rate) {
                @if (rate !== mine.rate) {
                  <button
                    type="button"
                    tabindex="-1"
                    (click)="taxes.set(withTax(taxes(), { account: mine.account, inclusive: mine.inclusive, rate }))"
                  >
                    {{ numberText(rate, settings()) }}
                  </button>
                }
              }
            </span>
          }
          @if (amounts(); as all) {
            <span class="amount">{{ amountOf(all, tax.account) }}</span>
          }
        }
      </div>
    }
  `,
  styleUrl: './tax-ticks.css',
})
export class TaxTicks {
  readonly offered = input.required<readonly OfferedTax[]>();
  readonly taxes = model.required<readonly Tax[]>();
  /** Shown at the end of each row where there is room for them. */
  readonly amounts = input<readonly TaxAmount[]>();
  readonly disabled = input(false);

  protected readonly settings = inject(DISPLAY_SETTINGS);
  protected readonly numberText = numberText;
  protected readonly withTax = withTax;
  protected readonly withoutTax = withoutTax;
  protected readonly taxFrom = taxFrom;

  protected carried = ({ account }: OfferedTax) => this.taxes().find((tax) => tax.account === account);

  protected amountOf(taxes: readonly TaxAmount[], account: string): string {
    return moneyText(taxes.find((tax) => tax.account === account)?.amount, this.settings(), false, 2, false);
  }
}
