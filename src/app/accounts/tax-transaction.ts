import { Component, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import type { Account } from '../../../books/core/accounts/accounts.ts';
import { same } from '../../../books/core/json-text.ts';
import { generateUUID } from '../../../books/core/keys.ts';
import { moneyText } from '../../../books/core/money/money-text.ts';
import { round2 } from '../../../books/core/money/rounding.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import type { Office } from '../../../books/records/office.ts';
import { credit, debit, opposite, type Side, type TaxTransaction } from '../../../books/records/record-types.ts';
import { AmountInput } from '../core/look/amount-input.ts';
import { Icon } from '../core/look/icon.ts';
import { IconButton } from '../core/look/icon-button.ts';
import { LeadsOn } from '../core/look/leads-on.ts';
import { Picker } from '../core/look/picker.ts';
import { Notices } from '../core/services/notices.ts';
import { paymentsBehind } from '../forms/payments-behind.ts';
import { firstDate, followDay, isBeforeBooks, redated } from '../forms/services/first-date.ts';
import { AskedDossier } from '../forms/asked-dossier.ts';
import { EntryDate } from '../forms/entry-date.ts';
import { FormPage } from '../forms/form-page.ts';
import { Lookups } from '../forms/lookups.ts';
import { MoneyLeft } from '../forms/money-left.ts';
import { Records } from '../forms/services/records.ts';
import { UnsavedEntries } from '../forms/unsaved-entries.ts';
import { emptyRow, rowsOf, taxKind, taxKinds, type TaxKindName, type TaxRow, type TaxSide } from './tax-kinds.ts';

interface Form {
  key: string;
  number: string | null;
  date: number;
  notes: string;
  /** Those of the one side and of the other. */
  sides: readonly (readonly TaxRow[])[];
}

const emptyForm = (office: Office): Form => ({
  key: generateUUID('TaxTransaction'),
  number: null,
  date: firstDate(office),
  notes: '',
  sides: [[emptyRow], [emptyRow]],
});

/** The taxes that those of one side are set off against. */
const settledAgainst = (way: Side) => taxKinds.inputCredit.sides.find(({ side }) => side !== way)!;

const totalOf = (rows: readonly TaxRow[]) => round2(sumOf(rows, ({ amount }) => round2(amount ?? 0)));

/** Sets input tax against output tax, pays tax to the authority, or takes it back from there. */
@Component({
  selector: 'app-tax-transaction',
  hostDirectives: [LeadsOn],
  imports: [AmountInput, EntryDate, FormPage, Icon, IconButton, MoneyLeft, Picker, TranslocoPipe],
  templateUrl: './tax-transaction.html',
  styleUrl: './tax-transaction.css',
})
export class TaxTransactionComponent {
  readonly kind = input.required<TaxKindName>();
  /** The one that is changed; without it a new one is made. */
  readonly editTransactionId = input<string>();

  private readonly notices = inject(Notices);
  private readonly texts = inject(TranslocoService);
  private readonly records = inject(Records);
  private readonly lookups = inject(Lookups);
  private readonly router = inject(Router);
  private readonly route = inject(ActivatedRoute).snapshot;
  private readonly from = paymentsBehind(this.route);

  protected readonly credit = credit;
  protected readonly what = computed(() => taxKind(this.kind()));
  private readonly asked: AskedDossier = new AskedDossier(
    () => ({
      balances: { of: this.editTransactionId() ? [] : this.taxes(), until: this.form().date },
      records: this.editTransactionId() ? [['taxTransaction', this.editTransactionId()!]] : [],
      numbers: { [this.what().series]: 1 },
    }),
    this.route.data['dossier'],
  );
  private readonly stored = computed(
    () =>
      this.asked
        .dossier()
        .rows.taxTransaction?.find((row) => row['uniqueKeyTaxTransaction'] === this.editTransactionId()) as
        TaxTransaction | undefined,
  );

  private readonly start = signal<Form>(emptyForm(this.records.office()));
  protected readonly form = signal<Form>(this.start());
  protected readonly problem = signal<string | null>(null);
  protected readonly entries = inject(UnsavedEntries).watch(() => !same(this.form(), this.start()));
  protected readonly number = computed(
    () => this.form().number ?? this.asked.dossier().numbers[this.what().series]?.[0] ?? '',
  );
  private readonly taxesOf = ({ offers }: Pick<TaxSide, 'offers'>) =>
    this.records
      .office()
      .rows('account')
      .filter(offers)
      .map(({ uniqueKeyOfAccount }) => uniqueKeyOfAccount);
  /** All that is owed or comes back: either may settle the other. */
  private readonly taxes = computed(() => taxKinds.inputCredit.sides.flatMap(this.taxesOf));
  /** The balances from which amounts were offered. */
  private known = this.asked.dossier().balances;
  /** What is to be paid of a tax, or comes back, up to the day and before this is entered. */
  protected standing(tax: string): string {
    const balance = this.asked.dossier().balances[tax];
    if (!balance) return balance === 0 ? this.plain(0) : '';
    return this.texts.translate<string>(balance > 0 ? 'WE_GET_BACK' : 'WE_OWE', { amount: this.plain(balance) });
  }
  /** What there is to pay of taxes, which are then debited, or to get back. */
  private openOf(way: Side, taxes: readonly string[]): number {
    const { balances } = this.asked.dossier();
    return round2((way === debit ? -1 : 1) * sumOf(taxes, (key) => balances[key] ?? 0));
  }
  /** Most of what is paid, or comes back, may be settled without any money. */
  protected readonly settled = computed(() => {
    const { formType, sides } = this.what();
    if (!formType) return null;
    const way = sides[0].side;
    const due = this.openOf(way, [this.form().sides[0][0].account]);
    const settled = Math.min(due, this.openOf(opposite(way), this.taxesOf(settledAgainst(way))));
    return settled > 0 ? { settled: this.plain(settled), left: this.plain(round2(due - settled)) } : null;
  });
  private readonly plain = (amount: number) => moneyText(amount, this.records.office().settings, false, 2, false);
  protected readonly totals = computed(() => this.form().sides.map(totalOf));

  /** What each side can name; what the record names already can stay, whatever has become of it. */
  protected readonly choices = computed(() =>
    this.what().sides.map(({ offers }, side) => {
      const named = this.start().sides[side].map(({ account }) => account);
      return this.records
        .office()
        .rows('account')
        .filter((account: Account) => offers(account) || named.includes(account.uniqueKeyOfAccount))
        .map((account) => ({
          key: account.uniqueKeyOfAccount,
          name: this.lookups.nameOf(account),
          figure: this.standing(account.uniqueKeyOfAccount),
        }));
    }),
  );

  constructor() {
    followDay([this.form, this.start], this.records.office, (form, from, to) =>
      this.editTransactionId() ? form : redated(form, from, to),
    );
    // What comes from other devices leaves a form as it is that somebody has begun to change.
    effect(() => {
      const stored = this.stored();
      const kind = this.what();
      untracked(() => {
        if (!stored || this.entries.isUnsaved()) return;
        const { uniqueKeyTaxTransaction: key, formatNo: number, createdDate, narration, ledgerEntity } = stored;
        const sides = rowsOf(kind, ledgerEntity);
        this.start.set({ key, number, date: createdDate, notes: narration ?? '', sides });
        this.form.set(this.start());
      });
    });
    effect(() => {
      this.asked.dossier();
      untracked(() => this.offerAnew());
    });
  }

  protected change(changes: Partial<Form>): void {
    this.form.update((form) => ({ ...form, ...changes }));
    this.problem.set(null);
  }

  private changeSide(side: number, rows: readonly TaxRow[]): void {
    this.change({ sides: this.form().sides.map((present, place) => (place === side ? rows : present)) });
  }

  /** With a tax comes what is known to be settled of it, and goes with it as long as nobody has typed another amount. */
  protected choose(side: number, place: number, account: string): void {
    const { amount, isOffered } = this.form().sides[side][place];
    const isTyped = amount !== null && !isOffered;
    const offer = { amount: this.offered(side, place, account), isOffered: true };
    this.changeRow(side, place, { account, ...(!isTyped && offer) });
  }

  /** As much as is open of a tax and the other side leaves or, while nothing stands there, could take. */
  private offered(side: number, place: number, tax: string): number | null {
    const { formType, sides } = this.what();
    if (sides[side].follows) return null;
    const way = sides[side].side;
    const open = this.openOf(way, [tax]);
    const others = this.openOf(opposite(way), this.taxesOf(settledAgainst(way)));
    // What can be settled without money is, before the rest is paid.
    if (formType) return open > 0 && others <= 0 ? open : null;
    const beside = totalOf(this.form().sides[side].toSpliced(place, 1));
    const most = Math.min(open, round2((this.totals()[1 - side] || others) - beside));
    return most > 0 ? most : null;
  }

  /** Another day has other balances, and none is known before the books have answered. */
  private offerAnew(): void {
    const { balances } = this.asked.dossier();
    if (same(balances, this.known)) return;
    this.known = balances;
    const offered = this.form().sides.flatMap((rows, side) =>
      rows.flatMap(({ account, isOffered }, place) => (account && isOffered ? { side, place, account } : [])),
    );
    for (const { side, place } of offered) this.changeRow(side, place, { amount: null });
    for (const { side, place, account } of offered) this.choose(side, place, account);
  }

  protected changeRow(side: number, place: number, changes: Partial<TaxRow>): void {
    this.changeSide(side, this.form().sides[side].with(place, { ...this.form().sides[side][place], ...changes }));
  }

  protected addRow = (side: number) => this.changeSide(side, [...this.form().sides[side], emptyRow]);

  protected removeRow(side: number, place: number): void {
    const rows = this.form().sides[side].toSpliced(place, 1);
    this.changeSide(side, rows.length ? rows : [emptyRow]);
  }

  /** The key of a text that says what is missing. */
  private check(): string | null {
    const { sides } = this.what();
    if (isBeforeBooks(this.form().date, this.records.office())) return 'DATE_BEFORE_BOOKS';
    for (const [side, rows] of this.form().sides.entries()) {
      const accounts = rows.map(({ account }) => account);
      if (sides[side].follows) {
        if (!accounts[0]) return 'PLEASE_ADD_CASH_BANK_ACCOUNT';
      } else if (rows.some(({ account, amount }) => !account || round2(amount ?? 0) <= 0)) return 'TAX_LINE_INCOMPLETE';
      if (new Set(accounts).size < accounts.length) return 'TAX_CHOSEN_TWICE';
    }
    const isEqual = sides[1].follows || this.totals()[0] === this.totals()[1];
    return isEqual ? null : 'BALANCE_TAX_PAYABLE_AND_RECEIVABLE_AMOUNT';
  }

  protected readonly store = async (): Promise<boolean> => {
    // Quick hands do not wait for what is offered.
    await Promise.allSettled([this.asked.renew()]);
    this.offerAnew();
    this.problem.set(this.check());
    if (this.problem()) return false;
    const saved = await this.send();
    const number = saved.status === 200 ? saved.data['taxTransactionList'][0]['formatNo'] : '';
    const isStored = this.notices.outcome(saved, { key: 'TAX_TRANSACTION_SAVED', of: { number } });
    if (isStored && !this.router.currentNavigation()) this.leave();
    return isStored;
  };

  private send() {
    const { formType } = this.what();
    const form = this.entered(this.form());
    const opened = this.editTransactionId() && this.entered(this.start());
    if (!formType) {
      const creditOf = ({ sides: [from, to], ...common }: typeof form) => ({
        ...common,
        receiveAccountList: from,
        payableAccountList: to,
      });
      return this.records.saveWritten('inputCredit', creditOf(form), opened ? creditOf(opened) : undefined);
    }
    const paymentOf = ({ sides: [[tax], [money]], ...common }: typeof form) => ({
      ...common,
      formType,
      taxAccount: tax.account,
      account: money.account,
      amount: tax.amount,
    });
    return this.records.saveWritten('taxPayment', paymentOf(form), opened ? paymentOf(opened) : undefined);
  }

  /** An edit stays one of its own record, also when that is gone. */
  private entered({ key, sides, ...form }: Form) {
    return {
      ...form,
      key: this.editTransactionId() ?? key,
      sides: sides.map((rows) => rows.map(({ account, amount }) => ({ account, amount: round2(amount ?? 0) }))),
    };
  }

  protected leave(): void {
    void this.router.navigateByUrl(this.from ?? '/accounts/tax-account');
  }
}
