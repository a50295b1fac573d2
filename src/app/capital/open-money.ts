import { computed, inject, Injectable, signal } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import {
  currentAsset,
  customer,
  deposit,
  fixedAsset,
  investment,
  moneyTypes,
} from '../../../books/core/accounts/account-types.ts';
import { dayOf } from '../../../books/core/days/days.ts';
import { same } from '../../../books/core/json-text.ts';
import { generateUUID } from '../../../books/core/keys.ts';
import { isOfOld, moneyKinds, type MoneyKind, type MoneyKindName } from '../../../books/core/money/money-kinds.ts';
import type { Series } from '../../../books/core/settings/numbering.ts';
import { round2 } from '../../../books/core/money/rounding.ts';
import {
  nothingSettled,
  settlementOf,
  type DocumentSettlement,
  type Paying,
} from '../../../books/records/documents/document-payments.ts';
import {
  capitalFormOf,
  incomeFormOf,
  moneyProblem,
  movedBy,
  type MoneyForm,
  type MoneyPlace,
} from '../../../books/records/money/money-form.ts';
import type { PayableKindName } from '../../../books/records/money/payable-kinds.ts';
import { paymentSeries, type MoneyPaid } from '../../../books/records/money/payment-records.ts';
import { accountWorth } from '../../../books/records/money/worth.ts';
import { Office } from '../../../books/records/office.ts';
import { credit, debit } from '../../../books/records/record-types.ts';
import { AskedDossier } from '../forms/asked-dossier.ts';
import { Lookups } from '../forms/lookups.ts';
import { Payable } from '../forms/payments/payable.ts';
import { firstDate, followDay, isBeforeBooks, redated } from '../forms/services/first-date.ts';
import { Records } from '../forms/services/records.ts';
import { storeOf } from './money-questions.ts';

/** What the user has entered; what is not asked for at the moment stays until it is again. */
interface MoneyDraft extends Omit<MoneyForm, 'counterpart' | 'amount' | 'extra' | keyof Paying>, Paying {
  /** Never negative: `turn` says which way. */
  amount: number | null;
  extra: number | null;
  /** An investment has gained (1) or lost (-1), or neither. */
  turn: 1 | 0 | -1;
  /** The amount is so many hundredths of what the asset is worth. */
  isShare: boolean;
  isLater: boolean;
  money: string | null;
  party: string | null;
}

const newKey = (kind: MoneyKindName) =>
  generateUUID(kind === 'other-income' ? 'OtherIncomeEntity' : 'CapitalTransactionEntity');
const savedAs = (kind: MoneyKindName) => (kind === 'other-income' ? 'income' : 'capital');

/** Accounts of these types are worth something that people want to know while they enter what happens to it. */
const worthTypes: readonly number[] = [fixedAsset, currentAsset, deposit, investment];

/** What happened to money, open on its screen, with every figure that follows from it. */
@Injectable()
export class OpenMoney extends Payable {
  private readonly records = inject(Records);
  private readonly lookups = inject(Lookups);
  private readonly route = inject(ActivatedRoute).snapshot;
  private readonly storedKey: string | undefined = this.route.params['editTransactionId'];

  private readonly asked: AskedDossier = new AskedDossier(() => {
    const { kind, account, isLater, party, key, paidNow } = this.form();
    return {
      records: this.isStored ? [[storeOf(kind), key]] : [],
      party: isLater ? party : null,
      account: this.hasWorth() ? account : null,
      numbers: { [this.what().series]: 1, [paymentSeries(this.side)]: paidNow.length + 1 },
    };
  }, this.route.data['dossier']);
  readonly office = computed(() => new Office(this.asked.books()));
  readonly moved = computed(() => this.asked.dossier().moved);

  readonly isStored = !!this.storedKey;
  readonly date = (): number => this.form().date;
  private readonly opened = this.storedForm();
  private readonly start: MoneyDraft = this.opened ? this.draftOf(this.opened) : this.newDraft();
  readonly form = signal<MoneyDraft>(this.start);
  /** The form as it stood when nothing of it had been typed. What was typed elsewhere and came along can be lost. */
  private readonly safe = signal(this.opened ? this.start : { ...this.start, amount: null, notes: '' });
  readonly isTouched = computed(() => !same(this.form(), this.safe()));

  readonly what = computed((): MoneyKind => moneyKinds[this.form().kind]);
  get kind() {
    return { store: storeOf(this.form().kind) } as const;
  }
  get side() {
    return this.what().money ?? debit;
  }

  readonly hasWorth = computed(() => worthTypes.includes(this.what().account ?? 0));
  /** What the account is worth that day without this record, once that is known. */
  readonly worth = computed((): number | null => {
    const { account, date, key } = this.form();
    if (!account || !this.hasWorth() || !this.asked.isThere()) return null;
    return accountWorth(account, dayOf(date), this.office(), key).worth;
  });
  /** What is sold was worth what the books say, unless the user knows better. */
  readonly amount = computed(() => {
    const { amount } = this.form();
    const worth = this.what().extra === 'price' ? this.worth() : null;
    return amount ?? (worth === null ? null : Math.max(0, worth));
  });

  /** As the books take it. */
  readonly entered = computed((): MoneyForm => {
    const { turn, isShare, isLater, money, party, ...form } = this.form();
    const { account, money: side, withoutMoney, extra: second } = this.what();
    const amount = this.amount();
    const isTurned = form.kind === 'gain-loss-investment';
    const share = amount && isShare && this.hasShares() ? round2((amount * (this.worth() ?? 0)) / 100) : amount;
    return {
      ...form,
      account: account ? form.account : null,
      counterpart: withoutMoney || !side ? null : isLater ? party : money,
      amount: isTurned && share ? (turn || 1) * share : share,
      extra: second === 'gain' ? (turn && form.extra ? turn * form.extra : null) : second ? form.extra : null,
    };
  });
  readonly hasShares = computed(() => this.form().kind === 'depreciation');
  /** Whether it happens to something that is there already. What is sold may be worth nothing any more. */
  readonly isOfOld = computed(() => isOfOld(this.what()) && (this.what().extra !== 'price' || !!this.form().amount));

  readonly figures = computed(() => ({ total: movedBy(this.entered()) }));
  readonly party = computed(() => this.office().account(this.form().isLater ? this.form().party : null));
  /** Whoever has paid for it stays who it is with until those payments are taken off. */
  readonly isSettled = computed(
    () => this.isStored && this.office().linksPayments && this.settlement().kept.length > 0,
  );
  /** Whoever owed it, or was owed it, does so no more. */
  readonly isOwedNoMore = computed(() => !!this.start.party && this.start.party !== this.party()?.uniqueKeyOfAccount);

  readonly number = computed(() => this.form().number ?? this.proposed(this.what().series));

  private readonly found = signal<{ place: MoneyPlace | 'date'; textKey: string; form: MoneyDraft } | null>(null);
  readonly problem = computed(() => (this.found()?.form === this.form() ? this.found() : null));

  constructor() {
    super();
    if (!this.isStored) followDay([this.form, this.safe], this.office, redated);
  }

  settledWith(paidNow: readonly MoneyPaid[]): DocumentSettlement {
    const { total } = this.figures();
    const { isLater, kind } = this.form();
    if (!isLater) return nothingSettled(total);
    const record = { ...this.form(), paidNow, party: this.party(), total };
    return settlementOf(kind as PayableKindName, record, this.office());
  }

  change(changes: Partial<MoneyDraft>): void {
    this.form.update((form) => ({ ...form, ...changes }));
  }

  /** What came along as paid at once is all that it costs, until somebody says otherwise. */
  setAmount(amount: number | null): void {
    const { amount: before, paidNow } = this.form();
    const [paid] = paidNow;
    const isAll = paidNow.length === 1 && paid.key === this.start.paidNow[0]?.key && paid.amount === (before ?? 0);
    this.change({ amount, ...(isAll && { paidNow: [{ ...paid, amount: amount ?? 0 }] }) });
  }

  setDate(date: number): void {
    this.change({ date, paidNow: this.paidWith(date) });
  }

  /** Figures that follow from what an account is worth are only right when that is known. */
  async learnWorth(): Promise<void> {
    if (this.hasWorth()) await this.asked.renew();
  }

  /** Something else has happened. What was typed stays, as far as it is asked for there. */
  turn(kind: MoneyKindName): void {
    const next: MoneyKind = moneyKinds[kind];
    const { account, isLater, isShare, amount } = this.form();
    const fits = !next.isOfNew && this.office().account(account)?.accountType === next.account;
    const isUntouched = !this.isTouched();
    this.change({
      kind,
      key: newKey(kind),
      account: fits ? account : this.usualAccount(next),
      isLater: isLater && !!next.onCredit,
      number: null,
      party: null,
      paidNow: [],
      extra: null,
      turn: kind === 'gain-loss-investment' ? 1 : 0,
      // So many hundredths are no amount, nor the other way round.
      isShare: kind === 'depreciation',
      amount: isShare === (kind === 'depreciation') ? amount : null,
    });
    if (isUntouched) this.safe.set(this.form());
  }

  /** Answers whether it can be saved; if not, the reason shows at its place. What is `begun` is still to be made. */
  check(begun: readonly MoneyPlace[] = []): boolean {
    const form = this.form();
    const missingParty = this.side === credit ? 'PLEASE_SELECT_SUPPLIER' : 'PLEASE_SELECT_CUSTOMER';
    const lacksTurn = this.what().extra === 'gain' && !!form.turn && !form.extra;
    // What follows from the worth of an account is known once there is one.
    const follows = form.isShare ? !!form.amount : this.what().extra === 'price' && form.amount === null;
    const pending: readonly MoneyPlace[] = follows && begun.includes('account') ? [...begun, 'amount'] : begun;
    const problem = isBeforeBooks(form.date, this.office())
      ? ({ place: 'date', textKey: 'DATE_BEFORE_BOOKS' } as const)
      : lacksTurn
        ? ({ place: 'extra', textKey: 'PLEASE_ADD_GAIN_OR_LOSS' } as const)
        : moneyProblem(this.entered(), this.office(), pending);
    const textKey = problem?.place === 'counterpart' && form.isLater ? missingParty : problem?.textKey;
    this.found.set(problem && { ...problem, textKey: textKey!, form });
    return !problem;
  }

  /** Payments that are withdrawn were made for it before, and are the same money as what is paid at once. */
  save(withdrawn: readonly string[] = []) {
    return this.records.saveWritten(savedAs(this.form().kind), { ...this.entered(), withdrawn }, this.opened);
  }

  proposed = (series: Series, ahead = 0): string => this.asked.dossier().numbers[series]?.[ahead] ?? '';

  private storedForm(): (MoneyForm & Paying) | undefined {
    const office = this.office();
    const capital = office.row('capitalTransaction', this.storedKey);
    const income = office.row('otherIncome', this.storedKey);
    return capital ? capitalFormOf(capital) : income && incomeFormOf(income);
  }

  /** Where there is only one account of a kind, nobody has to choose it; the user's own go before the system's. */
  private usualAccount({ account, isOfNew }: MoneyKind): string | null {
    const choices = account && !isOfNew ? this.lookups.accountsOf([account]) : [];
    const own = choices.filter(({ key }) => !this.office().account(key)?.systemAccountKey);
    const offered = own.length ? own : choices;
    return offered.length === 1 ? offered[0].key : null;
  }

  private newDraft(): MoneyDraft {
    const { params, queryParamMap: typed } = this.route;
    const kind: MoneyKindName = params['kind'] in moneyKinds ? params['kind'] : 'owner-add-money';
    const [money, party] = [typed.get('money'), typed.get('party')];
    const amount = Number(typed.get('amount')) || null;
    const date = Number(typed.get('date')) || firstDate(this.office());
    // Who was paid at once, and has a name, is owed nothing, also before anybody has said how much.
    const isLater = !!party && (!money || !!amount);
    const paid = {
      key: generateUUID('PaymentEntity'),
      account: money!,
      amount: amount!,
      date: this.paidOn(date),
      note: '',
    };
    return {
      key: newKey(kind),
      number: null,
      date,
      notes: typed.get('notes') ?? '',
      kind,
      account: this.usualAccount(moneyKinds[kind]),
      amount,
      extra: null,
      turn: kind === 'gain-loss-investment' ? 1 : 0,
      isShare: kind === 'depreciation',
      isLater,
      money: money ?? this.lookups.usualMoney(),
      party,
      paidNow: isLater && money ? [paid] : [],
      useAdvances: false,
      unlinked: [],
      withoutWriteOffs: false,
    };
  }

  private draftOf({ counterpart, amount, extra = null, ...form }: MoneyForm & Paying): MoneyDraft {
    const isMoney = moneyTypes.includes(this.office().account(counterpart)?.accountType ?? 0);
    const isLess = (amount ?? 0) < 0 || (extra ?? 0) < 0;
    return {
      ...form,
      amount: amount && Math.abs(amount),
      extra: extra && Math.abs(extra),
      isShare: false,
      turn: isLess ? -1 : form.kind === 'gain-loss-investment' || extra ? 1 : 0,
      isLater: !!counterpart && !isMoney,
      money: isMoney ? counterpart : this.lookups.usualMoney(),
      party: isMoney ? null : counterpart,
    };
  }

  /** Who buys from the business, or sells to it; income beside sales comes from customers alone. */
  readonly parties = computed(() => {
    const choices = this.lookups.partyChoices(this.side);
    const offered =
      this.form().kind === 'other-income'
        ? choices.filter(({ key }) => this.office().account(key)?.accountType === customer)
        : choices;
    return this.lookups.withChosen(offered, this.party());
  });
}
