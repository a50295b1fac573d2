/*
 * Fills in the general ledger view for a single account. The base class holds the period, the view
 * and the ticks, and decides when to ask; this one says which account is meant, sends the
 * questions on, and words the closing balance for the heading and for exports. Name and balance
 * follow the answer that is shown, not the account just chosen, so heading and lines change
 * together.
 */
import { booleanAttribute, Component, computed, inject, input } from '@angular/core';
import type { Day } from '../../../books/core/days/days.ts';
import { moneyText } from '../../../books/core/money/money-text.ts';
import { cellText } from '../../../books/core/tables/table.ts';
import { dayLabel } from '../../../books/core/days/typed-day.ts';
import { onPaper, type LedgerAnswer, type LedgerRow } from '../../../books/lists/ledger.ts';
import { Books } from '../core/books/books.ts';
import { Lookups } from '../forms/lookups.ts';
import { Records } from '../forms/services/records.ts';
import { ledgerImports, LedgerView } from './ledger-view.ts';
import type { Wanted } from './questions.ts';
import { Vouchers } from './vouchers.ts';

/** The ledger of one account: beside a list of accounts, on a page of its own, or only to be looked at. */
@Component({
  selector: 'app-ledger',
  imports: [ledgerImports],
  templateUrl: './ledger-view.html',
  styleUrl: './ledger-view.css',
})
export class LedgerPanel extends LedgerView<LedgerRow, LedgerAnswer, { account: string }> {
  readonly account = input.required<string>();
  /**
   * The bare attribute counts as true. It is not the only lock: `isLocked` also heeds what the
   * ledger itself answers.
   */
  readonly isFixed = input(false, { transform: booleanAttribute });

  private readonly books = inject(Books);
  private readonly lookups = inject(Lookups);
  private readonly records = inject(Records);
  private readonly vouchers = inject(Vouchers);

  protected readonly of = computed(() => ({ account: this.account() }));
  /** Its name changes with its lines: none of them ever stands under another one's. */
  private readonly stored = computed(() => this.records.office().account(this.ledger()?.account ?? this.account()));
  protected readonly name = computed(() => this.lookups.nameOf(this.stored()));
  /** What it comes to, and when: "38,504.12 on 30 Apr 2026", of customers and suppliers "owes us 31.50 on …". */
  protected readonly about = computed(() => {
    const ledger = this.ledger();
    const phone = this.stored()?.clientEntity?.number;
    // Until the first answer there is no balance to tell, so the telephone number stands alone, or
    // nothing.
    if (!ledger) return phone ?? '';
    const wording = this.questions.wording();
    const column = ledger.columns.find(({ field }) => field === 'balance')!;
    // `cellText` reads a field of a row, so the closing balance is dressed as a row with that one
    // field and looks just as it does in the column.
    const closing = this.say('BALANCE_ON', {
      amount: cellText({ balance: ledger.closing } as LedgerRow, column, wording),
      day: this.dayText(ledger.closedOn),
    });
    return phone ? `${closing} · ${phone}` : closing;
  });

  private dayText(day: Day): string {
    const { dateFormat, language } = this.questions.wording();
    return dayLabel(day, dateFormat === 1, language);
  }

  /**
   * A field of this class is set only after the base constructor has run; the base therefore calls
   * it from within a function, later.
   */
  protected ask = (wanted: Wanted<'ledger'>) => this.questions.ask('ledger', wanted);
  protected askKeys = (wanted: Wanted<'ledgerKeys'>) => this.questions.ask('ledgerKeys', wanted);

  protected override onPaper = onPaper;
  /** Debit and credit tell a customer little. */
  protected override remark = ({ closing, closedOn, columns }: LedgerAnswer, name: string) => {
    const telling = columns.find(({ field }) => field === 'balance')!;
    // Says nothing when the balance is zero or when the column does not tell who owes whom.
    if (!closing || telling.kind !== 'owed' || telling.isUnnamed) return undefined;
    const own = String(this.books.singleton('organization')?.['org_name'] ?? '');
    // The sign only decides who is named first: at -31.50 the organization is the debtor, and the
    // amount is written as 31.50.
    const [debtor, creditor] = closing > 0 ? [name, own] : [own, name];
    const amount = moneyText(Math.abs(closing), this.questions.wording());
    return this.say('WHO_OWES_WHOM_ON', { debtor, creditor, amount, day: this.dayText(closedOn) });
  };

  protected open({ key }: LedgerRow): void {
    // A line without a key has no voucher behind it and does not react. The lock of the whole
    // ledger is passed on, so the voucher opens under the same limits.
    if (key) void this.vouchers.open({ key, isFixed: this.isLocked(), query: '?redirectType=account-list' });
  }

  /**
   * The answer matters to `removeTicked`, which takes away the ticks only when the lines are gone.
   */
  protected remove = (keys: readonly string[]): Promise<boolean> => this.vouchers.delete(keys);
}
