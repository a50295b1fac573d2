import { Component, computed, input, output } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { StoreName } from '../../../../protocol/entities.ts';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { moneyText } from '../../../../books/core/money/money-text.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import { sumOf } from '../../../../books/records/documents/amounts.ts';
import type { ReturnKindName } from '../../../../books/records/documents/document-kinds.ts';
import { openReturns, returnsFor } from '../../../../books/records/money/set-offs.ts';
import type { Office } from '../../../../books/records/office.ts';

/** Where an invoice or bill is paid: what its party has returned and not been refunded, and the way to set it off. */
@Component({
  selector: 'app-open-returns',
  imports: [TranslocoPipe],
  template: `
    @if (amount()) {
      <p class="soft">
        <span class="grow">{{ 'RETURNS_NOT_SETTLED' | transloco: { amount: amount() } }}</span>
        <button type="button" class="link" (click)="setOff.emit(name()!)">{{ wayKey() | transloco }}</button>
      </p>
    }
  `,
  styles: `
    p {
      display: flex;
      flex-wrap: wrap;
      gap: 0 var(--s2);
      margin-bottom: var(--s3);
    }
  `,
})
export class OpenReturns {
  /** Where the document lies that is paid. */
  readonly against = input.required<StoreName>();
  readonly party = input.required<Account | undefined>();
  readonly office = input.required<Office>();
  readonly wayKey = input('SET_IT_OFF');
  /** The kind of return that is to pay. */
  readonly setOff = output<ReturnKindName>();

  protected readonly name = computed(() => returnsFor(this.against()));
  protected readonly amount = computed(() => {
    const [party, office] = [this.party(), this.office()];
    if (!party || !office.linksPayments) return '';
    const open = round2(sumOf(openReturns(this.against(), party, office), (item) => item.open));
    return open && moneyText(open, office.settings, false, 2, false);
  });
}
