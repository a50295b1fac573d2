import { Component, computed, inject, input } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslocoService } from '@jsverse/transloco';
import type { StoreName } from '../../../protocol/entities.ts';
import * as accountTypes from '../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../books/core/accounts/accounts.ts';
import { moneyText } from '../../../books/core/money/money-text.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import type { Office } from '../../../books/records/office.ts';
import { credit, debit, opposite } from '../../../books/records/record-types.ts';
import type { Entry } from '../../../books/records/money/voucher.ts';
import { Icon } from '../core/look/icon.ts';
import { Lookups } from '../forms/lookups.ts';
import { MoneyLeft } from '../forms/money-left.ts';

/** What an amount on either side does to an account, in the words of whoever owns it. */
type Effects = readonly [debitKey: string, creditKey: string];
const money: Effects = ['COMES_INTO', 'LEAVES'];
const belonging: Effects = ['IS_WORTH_MORE', 'IS_WORTH_LESS'];
const debtor: Effects = ['OWES_YOU_MORE', 'OWES_YOU_LESS'];
const lender: Effects = ['YOU_OWE_LESS', 'YOU_OWE_MORE'];
const others: Effects = ['COUNTS_AS_COST', 'COUNTS_AS_INCOME'];

const effects: Record<number, Effects> = {
  [accountTypes.cash]: money,
  [accountTypes.bank]: money,
  [accountTypes.fixedAsset]: belonging,
  [accountTypes.currentAsset]: belonging,
  [accountTypes.deposit]: belonging,
  [accountTypes.investment]: belonging,
  [accountTypes.customer]: debtor,
  [accountTypes.loanGiven]: debtor,
  [accountTypes.supplier]: lender,
  [accountTypes.loan]: lender,
  [accountTypes.otherIncome]: ['COUNTS_AS_LOSS', 'COUNTS_AS_INCOME'],
  [accountTypes.capital]: ['OWNER_HAS_LESS_IN', 'OWNER_HAS_MORE_IN'],
};

const isMoney = (account?: Account) => accountTypes.moneyTypes.includes(account?.accountType ?? 0);

/** Stands around what stands out. */
const mark = '\u2063';

/** Says in one line what entries will do to which accounts, as soon as they are complete. */
@Component({
  selector: 'app-effect-line',
  imports: [Icon, MoneyLeft],
  template: `
    @if (parts().length) {
      <app-icon name="arrow_forward" />
      <p>
        @for (part of parts(); track $index) {
          <span [class.told]="$odd">{{ part }}</span>
        }
        @for (account of drained(); track account) {
          &ngsp;<app-money-left
            always
            [account]="account"
            [taken]="takenFrom(account)"
            [date]="date()"
            [record]="record()"
          />
        }
      </p>
    }
  `,
  styles: `
    :host {
      display: flex;
      gap: var(--s2);
      color: var(--ink-soft);
    }
    :host:empty {
      display: none;
    }
    app-icon {
      flex: none;
      font-size: 18px;
      color: var(--ink-faint);
    }
    app-money-left {
      display: inline;
      font: inherit;
    }
    .told {
      color: var(--ink);
      font-weight: 500;
    }
  `,
  host: { role: 'status' },
})
export class EffectLine {
  readonly entries = input.required<readonly Entry[]>();
  readonly office = input.required<Office>();
  readonly date = input.required<number>();
  /** What the entries belong to. */
  readonly record = input.required<readonly [store: StoreName, key: string]>();

  private readonly lookups = inject(Lookups);
  private readonly texts = inject(TranslocoService);
  private readonly language = toSignal(this.texts.langChanges$, { requireSync: true });

  private readonly told = computed(() => {
    const all = this.entries().map(({ side, amount, account }) => ({
      account: this.office().account(account),
      side: amount < 0 ? opposite(side) : side,
      amount: Math.abs(amount),
    }));
    const told = all.filter(({ amount }) => amount);
    return told.length < 2 || all.some(({ account }) => !account) ? [] : told;
  });
  /** Where money is taken from. */
  protected readonly drained = computed(() =>
    this.told().flatMap(({ account, side }) =>
      side === credit && isMoney(account) ? account!.uniqueKeyOfAccount : [],
    ),
  );
  protected takenFrom = (key: string): number =>
    sumOf(this.entries(), ({ account, side, amount }) => (account !== key ? 0 : side === credit ? amount : -amount));

  /** Every second one stands out. */
  protected readonly parts = computed((): readonly string[] => {
    if (!this.told().length) return [];
    const clauses = this.told()
      .toSorted((one, other) => Number(isMoney(other.account)) - Number(isMoney(one.account)))
      .map(({ account, side, amount }) => {
        const key = (effects[account!.accountType] ?? others)[side === debit ? 0 : 1];
        return this.texts.translate<string>(key, {
          amount: mark + moneyText(amount, this.office().settings, false, 2, false) + mark,
          name: mark + this.lookups.nameOf(account) + mark,
        });
      });
    const language = this.language();
    const line = new Intl.ListFormat(language, { type: 'conjunction' }).format(clauses);
    const text = line[0].toLocaleUpperCase(language) + line.slice(1);
    return this.texts.translate<string>('WHOLE_SENTENCE', { text }).split(mark);
  });
}
