import { computed, inject, Injectable, signal } from '@angular/core';
import { ActivatedRoute, type ActivatedRouteSnapshot } from '@angular/router';
import type { Dossier } from '../../../protocol/books.ts';
import { same } from '../../../books/core/json-text.ts';
import { generateUUID } from '../../../books/core/keys.ts';
import { moneyText } from '../../../books/core/money/money-text.ts';
import { round2 } from '../../../books/core/money/rounding.ts';
import { balanceOf } from '../../../books/records/money/balances.ts';
import { advancesByPayment, goesBack, returnedOf } from '../../../books/records/documents/document-payments.ts';
import { Office } from '../../../books/records/office.ts';
import {
  openItems,
  sumOfWishes,
  takenBy,
  takenWithMore,
  type OpenItem,
  type Settled,
  type Wishes,
} from '../../../books/records/money/open-items.ts';
import { paymentFormOf, asSettled } from '../../../books/records/opened-forms.ts';
import { paymentSeries } from '../../../books/records/money/payment-records.ts';
import { openReturns } from '../../../books/records/money/set-offs.ts';
import { credit, debit, type Side } from '../../../books/records/record-types.ts';
import { Books } from '../core/books/books.ts';
import { AskedDossier } from '../forms/asked-dossier.ts';
import { Lookups } from '../forms/lookups.ts';
import { firstDate, followDay, isBeforeBooks, redated } from '../forms/services/first-date.ts';
import { Records } from '../forms/services/records.ts';

/** What the user has entered; every figure follows from it. */
interface PaymentDraft {
  key: string;
  /** Debit: money comes in. */
  side: Side;
  party: string | null;
  /** As it was typed; without it the payment is what the chosen documents take. */
  amount: number | null;
  account: string | null;
  date: number;
  number: string | null;
  note: string;
  /** What it is to pay; until somebody says so, the oldest documents. */
  wishes: Wishes | null;
  /** Those come after what somebody has ticked. */
  ticked: readonly string[];
  /** The document whose part was changed last: it takes what the others leave. */
  last?: string;
}

export type ProblemPlace = 'party' | 'amount' | 'account' | 'date' | 'documents';

/** What has to be known before the screen of a stored payment opens: the payment, and what is open of its party. */
export async function storedPayment({ params }: ActivatedRouteSnapshot): Promise<Dossier> {
  const books = inject(Books);
  const records = [['payment', params['editPaymentId']]] as const;
  const { rows } = await books.dossier({ records });
  const party = new Office(books).accountOfClient(rows.payment?.[0]?.['uniqueKeyClient']);
  return books.dossier({ records, party: party?.uniqueKeyOfAccount, withOpen: true });
}

/** The payment that is open on its screen, and all that it could pay. */
@Injectable()
export class OpenPayment {
  private readonly records = inject(Records);
  private readonly lookups = inject(Lookups);
  private readonly route = inject(ActivatedRoute).snapshot;
  private readonly storedKey: string | undefined = this.route.params['editPaymentId'];

  private readonly asked: AskedDossier = new AskedDossier(() => {
    const { party, side } = this.draft();
    return {
      records: this.storedKey ? [['payment', this.storedKey]] : [],
      party,
      withOpen: true,
      numbers: { [paymentSeries(side)]: 1 },
    };
  }, this.route.data['dossier']);
  readonly office = computed(() => new Office(this.asked.books()));
  readonly isTracked = computed(() => this.office().linksPayments);

  readonly isStored = !!this.storedKey;
  /** The payment as it was when the screen opened. */
  private readonly stored = this.office().row('payment', this.storedKey);
  /** It was deleted meanwhile, or belongs to another record and is changed there. */
  readonly isMissing = this.isStored && (!this.stored || !!this.stored.transactionType);

  private readonly opened = this.stored && paymentFormOf(this.stored, this.office());
  private readonly before = this.opened && draftOf(this.opened);
  private readonly start: PaymentDraft = this.before ? this.usingAdvance(this.before) : this.newDraft();
  readonly draft = signal<PaymentDraft>(this.start);
  /** The draft as it stood when nothing was to be lost. What was typed elsewhere and came along can be. */
  private readonly safe = signal(this.before ? this.start : { ...this.start, amount: null, note: '' });
  readonly isTouched = computed(() => !same(told(this.draft()), told(this.safe())));

  /** The part that was typed last: what the draft was before, and what it has become. */
  private typed: { record: string; before: PaymentDraft; draft: PaymentDraft } | null = null;

  readonly party = computed(() => this.office().account(this.draft().party));
  private readonly ownLinks = computed(() =>
    this.storedKey ? this.office().linksOf([this.storedKey]).of(this.storedKey) : [],
  );
  readonly items = computed(() => {
    const party = this.party();
    return party && this.isTracked() ? openItems(party, this.draft().side, this.office(), this.ownLinks()) : [];
  });
  /** What came back and was not refunded: it can pay, too. */
  readonly returns = computed(() => {
    const party = this.party();
    const against = this.draft().side === debit ? 'sale' : 'purchase';
    return party && this.isTracked() ? openReturns(against, party, this.office()) : [];
  });
  /** Whether what is open of the party is known by now. */
  readonly isKnown = computed(() => this.asked.isThere());
  readonly whenKnown = (): Promise<void> => this.asked.renew();

  /** What of a stored payment was paid ahead and went back: it pays nothing any more. */
  readonly returned = computed(() => {
    const payment = this.office().row('payment', this.storedKey);
    const { amount, party } = this.draft();
    return payment ? Math.min(amount ?? 0, returnedOf(payment, this.office(), party)) : 0;
  });
  readonly takes = computed<Wishes>(() => {
    const { amount, wishes, ticked } = this.draft();
    const wished = wishes ?? new Map<string, number>();
    return amount === null ? takenBy(this.items(), sumOfWishes(wished), wished) : this.sharedOut(amount, ticked);
  });
  readonly settled = computed(() => sumOfWishes(this.takes()));
  readonly total = computed(() => round2(this.draft().amount ?? this.settled()));
  /** What pays nothing yet. */
  readonly left = computed(() => round2(this.total() - this.returned() - this.settled()));
  readonly isAllTicked = computed(() => this.takes().size === this.items().length);

  /** What was to be paid the same way before; less than nothing when money is owed the other way. */
  private readonly owed = computed(() => {
    const party = this.party();
    if (!party) return 0;
    const { amount, side } = balanceOf(party, this.asked.dossier().moved);
    const own = this.office().row('payment', this.storedKey)?.amount ?? 0;
    return round2((side === this.draft().side ? amount : -amount) + own);
  });
  /** What is left of it; less than nothing also when more was paid. */
  readonly stillOwed = computed(() => round2(this.owed() - this.total()));

  readonly goesBack = computed(() => !!this.party() && goesBack(this.party()!, this.draft().side));
  /** Nothing is to come back from this supplier, or to go back to this customer: mostly the other way is meant. */
  readonly isOddWay = computed(() => !this.isStored && this.isKnown() && this.goesBack() && this.owed() <= 0);
  /** Whether that was paid ahead, by a customer or to a supplier, whichever way money goes now. */
  readonly isPaidAhead = computed(() => (this.goesBack() ? this.stillOwed() > 0 : this.stillOwed() < 0));

  readonly number = computed(
    () => this.draft().number ?? this.asked.dossier().numbers[paymentSeries(this.draft().side)]?.[0] ?? '',
  );

  /** What was typed at a document and does not fit: more than is open of it, or more than the payment has left. */
  readonly excess = computed(() => {
    const { last, wishes } = this.draft();
    const item = this.items().find(({ record }) => record === last);
    const wished = item && wishes?.get(item.record);
    if (!wished || wished <= (this.takes().get(item.record) ?? 0)) return null;
    return { record: item.record, textKey: wished > item.open ? 'MORE_THAN_OPEN' : 'MORE_THAN_PAID' };
  });

  /** What is missing, told at its place until the user changes something. */
  private readonly found = signal<{ place: ProblemPlace; textKey: string; draft: PaymentDraft } | null>(null);
  readonly problem = computed(() => (this.found()?.draft === this.draft() ? this.found() : null));

  constructor() {
    if (!this.isStored) followDay([this.draft, this.safe], this.office, redated);
  }

  change(changes: Partial<PaymentDraft>): void {
    this.draft.update((draft) => ({ ...draft, ...changes }));
  }

  /** Other people have other documents. */
  turn(changes: { side: Side } | { party: string | null }): void {
    const number = 'side' in changes ? null : this.draft().number;
    // Whether money comes in or goes out is no loss by itself.
    const isEmpty = 'side' in changes && !this.isStored && !this.isTouched();
    this.change({ ...changes, number, wishes: null, ticked: [], last: undefined });
    if (isEmpty) this.safe.set(this.draft());
  }

  setAmount(amount: number | null): void {
    this.change({ amount, last: undefined });
  }

  private sharedOut(amount: number, ticked: readonly string[]): Wishes {
    const { wishes, last } = this.draft();
    const first = ticked.flatMap((record) => this.items().find((item) => item.record === record) ?? []);
    const money = round2(amount - this.returned());
    const taken = takenBy([...new Set([...first, ...this.items()])], money, wishes, last);
    const raised = this.raisedBy(amount);
    return raised ? takenWithMore(this.items(), taken, Math.min(raised, round2(money - sumOfWishes(taken)))) : taken;
  }

  /**
   * By how much a stored payment was raised of which nothing was left over: that was for something, too. What others have
   * taken off its documents meanwhile stays off.
   */
  private raisedBy(amount: number): number {
    const { before } = this;
    if (!before?.wishes || before.wishes !== this.draft().wishes) return 0;
    const hadNoneLeft = sumOfWishes(before.wishes) === round2(before.amount! - this.returned());
    return hadNoneLeft ? Math.max(0, round2(amount - before.amount!)) : 0;
  }

  /** What nobody has chosen gives way to what somebody ticks. */
  tick({ record, open }: OpenItem, isTicked: boolean): void {
    const { amount, wishes, ticked } = this.draft();
    const first = [...ticked, record];
    if (!isTicked) this.wish(record, 0);
    else if (amount !== null && this.left()) this.wish(record, Math.min(open, this.left()));
    else if (amount && !wishes && this.sharedOut(amount, first).has(record)) this.change({ ticked: first });
    else this.wish(record, open);
  }

  /** Ticks as many as the money reaches for; when it reaches no further, none. */
  turnAll(): void {
    const { amount } = this.draft();
    const isDone = this.isAllTicked() || (amount !== null && !this.left());
    const all = amount === null ? new Map(this.items().map(({ record, open }) => [record, open])) : null;
    this.change({ wishes: isDone ? new Map() : all, ticked: [], last: undefined });
  }

  /** Each key makes another figure of the one before: all of them take the place of what stood there when typing began. */
  type(record: string, amount: number): void {
    const isBegun = this.typed?.record === record && this.typed.draft === this.draft();
    const before = isBegun ? this.typed!.before : this.draft();
    this.draft.set(before);
    this.wish(record, amount);
    this.typed = { record, before, draft: this.draft() };
  }

  private wish(record: string, amount: number): void {
    const wishes = new Map(this.takes());
    if (amount > 0) wishes.set(record, round2(amount));
    else wishes.delete(record);
    const excess = this.excess()?.record;
    if (excess !== undefined && excess !== record) {
      // What was typed and did not fit yet takes what the others leave from now on, unless this does not fit either.
      const waiting = new Map(wishes).set(excess, this.draft().wishes!.get(excess)!);
      this.change({ wishes: waiting, ticked: [], last: excess });
      if ([...wishes].every(([key, part]) => key === excess || this.takes().get(key) === part)) return;
    }
    // Where nothing was typed yet and nothing is ticked any more, nobody has said anything.
    const isNone = this.draft().amount === null && !wishes.size;
    this.change({ wishes: isNone ? null : wishes, ticked: [], last: record });
  }

  /** Something else was done for the customer, and is stored: without an amount or a note nothing was written here. */
  settledOtherwise(): void {
    if (!this.total() && !this.draft().note) this.safe.set(this.draft());
  }

  /** Answers whether it can be saved; if not, the reason shows at its place. What is `begun` is still to be made. */
  check(begun: readonly ProblemPlace[] = []): boolean {
    const draft = this.draft();
    const problems: [ProblemPlace, boolean, string][] = [
      ['party', !draft.party, draft.side === debit ? 'PLEASE_SELECT_CUSTOMER' : 'PLEASE_SELECT_SUPPLIER'],
      ['documents', !!this.excess(), this.excess()?.textKey ?? ''],
      ['amount', !(this.total() > 0), 'PLEASE_ADD_AMOUNT'],
      ['account', !draft.account, 'PLEASE_ADD_CASH_BANK_ACCOUNT'],
      ['date', isBeforeBooks(draft.date, this.office()), 'DATE_BEFORE_BOOKS'],
    ];
    const problem = problems.find(([place, isWrong]) => isWrong && !begun.includes(place));
    this.found.set(problem ? { place: problem[0], textKey: problem[2], draft } : null);
    return !problem;
  }

  /** Together with the payment, what it leaves of one of the documents can be given up. */
  async save(givesUp?: Settled) {
    // What goes first stands among what is open, and quick hands don't wait for that.
    if (this.draft().ticked.length && !this.isKnown()) await this.whenKnown();
    const { key, side, party, account, date, note, number, amount, wishes, ticked } = this.draft();
    // What is open changes with the books: that alone is no wish to pay something else.
    const { before } = this;
    const isAsBefore = party === before?.party && amount === before.amount && wishes === before.wishes;
    // What is open may not be known yet when somebody types fast.
    const isChosen = !!wishes || ticked.length > 0;
    const settles = isAsBefore ? this.opened!.settles : isChosen ? asSettled(this.takes()) : null;
    const form = {
      key,
      side,
      date,
      note,
      number,
      settles,
      party: party!,
      account: account!,
      amount: this.total(),
      givesUp,
    };
    return this.records.saveWritten('payment', form, this.opened);
  }

  money = (amount: number): string =>
    (amount < 0 ? '−' : '') + moneyText(amount, this.office().settings, false, 2, false);

  private newDraft(): PaymentDraft {
    const { params, queryParams } = this.route;
    const amount = Number(queryParams['amount']) || null;
    const side = params['paymentTypeCrDr'] === '2' ? credit : debit;
    return {
      key: generateUUID('PaymentEntity'),
      side,
      party: queryParams['party'] ?? null,
      amount,
      account: queryParams['account'] ?? this.lookups.usualMoney(),
      date: Number(queryParams['date']) || firstDate(this.office()),
      number: null,
      note: queryParams['note'] ?? '',
      wishes: null,
      // Who was paying a document means that one first.
      ticked: queryParams['pays'] ? [queryParams['pays']] : [],
    };
  }

  /** Whoever wants to use an advance finds what is free of it on the oldest documents. */
  private usingAdvance(draft: PaymentDraft): PaymentDraft {
    const party = this.office().account(draft.party);
    if (!party || !this.route.data['usesAdvance']) return draft;
    const free = advancesByPayment(party, this.office()).get(draft.key) ?? 0;
    const wishes = new Map(draft.wishes);
    for (const [record, part] of takenBy(openItems(party, draft.side, this.office()), free, null)) {
      wishes.set(record, round2((wishes.get(record) ?? 0) + part));
    }
    return { ...draft, wishes };
  }
}

/** A map is no part of a text. */
const told = ({ last, wishes, ...draft }: PaymentDraft) => ({ ...draft, wishes: wishes && [...wishes] });

const draftOf = ({ settles, ...form }: ReturnType<typeof paymentFormOf>): PaymentDraft => ({
  ...form,
  party: form.party || null,
  number: form.number ?? null,
  wishes: new Map(settles.map(({ record, amount }) => [record, amount])),
  ticked: [],
});
