import { computed, effect, inject, Injectable, signal, untracked } from '@angular/core';
import { toObservable } from '@angular/core/rxjs-interop';
import { TranslocoService } from '@jsverse/transloco';
import { filter, firstValueFrom } from 'rxjs';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { isWalkIn } from '../../../../books/core/accounts/default-accounts.ts';
import { same } from '../../../../books/core/json-text.ts';
import { generateUUID } from '../../../../books/core/keys.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import { discountPlace } from '../../../../books/core/settings/settings.ts';
import type { Choice } from '../../../../books/core/tables/choices.ts';
import type { DocumentForm, DocumentLine } from '../../../../books/records/documents/document-form.ts';
import type { MoneyPaid } from '../../../../books/records/money/payment-records.ts';
import { credit, type Product } from '../../../../books/records/record-types.ts';
import { quantity } from '../../../../books/records/stock/stock.ts';
import { pause } from '../../core/pressed-keys.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { Lookups } from '../../forms/lookups.ts';
import { Records } from '../../forms/services/records.ts';
import { changedLine, lineFrom, withCharge, withDiscountOn, withLine, withoutLine } from '../editor/changes.ts';
import { firstDate, redated } from '../../forms/services/first-date.ts';
import { draftOf, entered, type LineDraft, ofProduct } from '../editor/lines/line-draft.ts';
import { askingAboutLines } from '../editor/lines/asking-about-lines.ts';
import { LineQuestions } from '../editor/lines/line-questions.ts';
import { type LongFigure, longFigure, longFigureTexts } from '../editor/lines/long-figure.ts';
import { OpenDocument } from '../editor/open-document.ts';
import {
  changedPaid,
  type Given,
  goingBack,
  keptOf,
  paidAnew,
  paidInto,
  type SalePayments,
  unreplaced,
} from './paid.ts';

const shipping = 'Shipping Charges';

type TypedFigures = Partial<Pick<LineDraft, 'qty' | 'rate'>>;

/** What is done with the sale at the till. What is paid never exceeds what is due: nobody pays ahead at a counter. */
@Injectable()
export class TillSale {
  private readonly open = inject(OpenDocument);
  private readonly askAboutLine = askingAboutLines();
  private readonly lines = inject(LineQuestions);
  private readonly lookups = inject(Lookups);
  private readonly records = inject(Records);
  private readonly notices = inject(Notices);
  private readonly dialogs = inject(Dialogs);
  private readonly texts = inject(TranslocoService);
  /** Products of which the user sells more than the books know of. */
  private readonly allowed = new Set<string>();
  /** Settles when nothing is asked any more about what lies in the cart. */
  whenAllowed: Promise<void> = Promise.resolve();
  /** Settles when somebody has finished the quantity that is being typed. */
  private typing: PromiseWithResolvers<void> | null = null;
  private pausing: ReturnType<typeof setTimeout> | undefined;
  /** Only then does what is paid follow the sale: in the cart, a figure may be half typed. */
  readonly isPaying = signal(false);
  /** On its way to the books: nothing comes to it any more. */
  readonly isStoring = signal(false);
  /** Who was looked for since then and found, also where the sale has to be stored again. */
  readonly nextBuyer = signal<string | null>(null);
  /** Settles when no customer is being made any more. */
  whenMade: Promise<unknown> = Promise.resolve();
  /** Settles with the account for shipping: whoever presses again meanwhile needs no second one. */
  private chargeAccountMade: Promise<Account | undefined> | null = null;
  /** The line that was added to last. */
  readonly newest = signal<{ key: string } | null>(null);
  /** What was typed into lines, by their keys, with all its decimals: fewer may count. */
  private readonly typed = signal<ReadonlyMap<string, TypedFigures>>(new Map());

  /** What the customer gave by one way of paying, where that was more than was open. Nothing more than the sale is kept. */
  readonly handed = signal<Given | null>(null);
  /** How a stored sale was paid, and what has been said of that since. */
  private readonly corrected = signal<readonly MoneyPaid[]>(this.open.start?.paidNow ?? []);
  /** Only what had been paid for a stored sale is kept again when it costs as much again: nobody pays that twice. */
  private readonly payments = computed((): SalePayments => {
    const { paidNow: kept } = this.open.form();
    return { agreed: this.open.isStored ? this.corrected() : kept, kept };
  });
  /** What all that is paid at the till has to come to. */
  private readonly due = computed(() => {
    const { balance, paymentAgainstAmt } = this.open.settlement();
    return round2(balance + paymentAgainstAmt);
  });
  /** Nothing of what somebody only looks at, even if more was paid than it costs. */
  readonly givesBack = computed(() => {
    const { balance, carriedForward } = this.open.settlement();
    return balance || carriedForward ? 0 : this.goingBack(this.handed());
  });

  /** Whether the rest was left open by whoever said how the sale is paid: it comes another way, or later. */
  private readonly isRestMeant = signal(this.open.settlement().balance > 0);
  /** Whether more was sold since: what comes now comes on top of what was paid. */
  readonly isMoreSold = computed(() => !this.handed() && !this.isRestMeant() && this.open.settlement().balance > 0);

  readonly isLocked = this.open.isLocked;

  /** Whether the discount stands on the lines of this sale alone. Where it does so anyway, each line has its own. */
  readonly isDiscountMoved = computed(
    () => !!this.open.form().discountOnFlag && !discountPlace(this.open.settings(), false),
  );

  /** How many of each product are in the cart. */
  readonly counts = computed(() => {
    const counts = new Map<string, number>();
    for (const { product, qty } of this.open.form().lines) {
      counts.set(product, quantity((counts.get(product) ?? 0) + qty));
    }
    return counts;
  });
  private readonly counted = toObservable(this.counts);

  /** The cash and bank accounts, the oldest first, and what else the sale was paid into. */
  readonly accounts = computed(() => {
    const office = this.open.office();
    const madeOn = (key: string) => office.account(key)?.deviceCreateDate ?? 0;
    const paid = this.open.start!.paidNow.map(({ account }) => office.account(account));
    return paid
      .reduce<readonly Choice[]>(
        (choices, account) => this.lookups.withChosen(choices, account),
        this.lookups.cashAndBank(),
      )
      .toSorted((a, b) => madeOn(a.key) - madeOn(b.key) || a.name.localeCompare(b.name));
  });

  /** Why the customer stays, as the key of a text: something of the sale was returned, or is paid. */
  readonly partyLock = computed(() => {
    const { form, isLocked, isStored, settlement } = this.open;
    if (isLocked()) return 'LOCKED_BY_RETURN';
    return isStored && (form().paidNow.length || settlement().linked) ? 'CUSTOMER_HAS_PAID' : null;
  });

  constructor() {
    // When more decimals are allowed, those that were typed count.
    effect(() => {
      this.open.decimals();
      untracked(() => {
        for (const line of this.open.form().lines) if (this.typed().has(line.key)) this.enter(line, {});
      });
    });
  }

  /** Another tap on a product is one more of it. */
  add(product: Product): void {
    const { open } = this;
    if (this.isLocked()) return this.notices.warn('LOCKED_BY_RETURN', true);
    const known = open.form().lines.find((line) => line.product === product.uniqueKeyProduct);
    if (known) {
      this.newest.set({ key: known.key });
      return this.step(known, 1);
    }
    const draft = ofProduct(product, product.rate, { ...open.emptyLine(), discount: open.offEach() });
    const line = open.added(lineFrom(entered(draft), open.decimals()));
    if (!line.gross) this.notices.remark('WARN_ADDING_PRODUCT_WITH_ZERO_AMT', { name: line.productName });
    this.put(line);
    this.newest.set({ key: line.key });
    this.askAbout(line.product);
  }

  /** How many, or at what price, as somebody types it. */
  enter(line: DocumentLine, figures: TypedFigures): void {
    const typed = { ...this.typed().get(line.key), ...figures };
    const changed = changedLine(line, entered({ ...draftOf(line), ...typed }), this.open.decimals());
    this.put(changed);
    this.typed.update((all) => new Map(all).set(line.key, typed));
    if (changed.qty > line.qty) this.askAbout(line.product);
  }

  /** Nothing is asked about half a figure. */
  typeQuantity(line: DocumentLine, qty: number | null): void {
    this.typing ??= Promise.withResolvers();
    clearTimeout(this.pausing);
    this.pausing = setTimeout(() => this.endTyping(), pause);
    this.enter(line, { qty });
  }

  endTyping(): void {
    clearTimeout(this.pausing);
    this.typing?.resolve();
    this.typing = null;
  }

  longIn = ({ key }: DocumentLine): LongFigure | undefined =>
    longFigure({ ...this.typed().get(key), discount: null, taxes: [] }, this.open.decimals());

  /** From what there is by now: quick fingers are ahead of what is drawn. */
  step({ key }: DocumentLine, by: number): void {
    const line = this.open.form().lines.find((other) => other.key === key);
    if (!line) return;
    const qty = this.typed().get(key)?.qty ?? line.qty;
    this.enter(line, { qty: Math.max(0, quantity(qty + by)) });
  }

  async edit(line: DocumentLine): Promise<void> {
    const draft = draftOf(line);
    const answer = await this.askAboutLine(draft);
    // More of it may have been scanned meanwhile.
    const present = this.open.form().lines.find(({ key }) => key === line.key);
    if (!answer || answer.draft === draft || !present) return;
    const changes = entered(answer.draft);
    const qty = changes.qty === line.qty ? present.qty : changes.qty;
    this.put(changedLine(present, { ...changes, qty }, this.open.decimals()));
  }

  remove(line: DocumentLine): void {
    this.allowed.delete(line.product);
    this.open.form.update((form) => withoutLine(form, line.key));
    this.follow();
  }

  change(changes: Partial<DocumentForm>): void {
    this.open.change(changes);
    this.follow();
  }

  /** Takes nothing off the lines any more, nor off those to come. */
  removeDiscounts(): void {
    this.open.offEach.set(null);
    this.change(withDiscountOn(this.open.form(), 0, this.open.decimals()));
  }

  setCharge(account: string, amount: number | null): void {
    this.change({ charges: withCharge(this.open.form().charges, account, amount) });
  }

  /** Shipping is booked where other charges are; whoever never asked for one gets an account for it. */
  async addShipping(): Promise<void> {
    const account = this.chargeAccount() ?? (await (this.chargeAccountMade ??= this.makeChargeAccount()));
    this.chargeAccountMade = null;
    if (!account) return;
    this.change({
      charges: [{ account: account.uniqueKeyOfAccount, name: shipping, amount: 0, amountAdded: false }],
    });
  }

  paidInto = (account: string): number => paidInto(this.open.form().paidNow, account);

  /** What had come by an account when the sale was stored. */
  storedInto = (account: string): number => paidInto(this.open.start!.paidNow, account);

  /** What can be paid into an account beside what the others take. */
  mostInto = (account: string): number => round2(this.open.settlement().balance + this.paidInto(account));

  /** The same for a note, which may pay for all that another was to take. */
  mostOf = (note: Given): number => (this.isInstead(note) ? this.due() : this.mostInto(note.account));

  /** What the customer gets back when all is paid, and so much was handed over for it. */
  goingBack = (handed: Given | null): number => {
    const agreed = handed && this.isInstead(handed) ? [] : this.payments().agreed;
    return goingBack(this.open.start!.paidNow, agreed, this.due(), handed);
  };

  /** Whether it takes the place of the only payment, which was meant to come another way and has not come yet. */
  isInstead({ account, amount, isLate }: Given): boolean {
    const { paidNow } = this.open.form();
    const isOther = !this.open.isStored && paidNow.length === 1 && paidNow[0].account !== account;
    return isOther && (isLate || !this.open.settlement().balance) && amount >= this.due();
  }

  beginPayment(): void {
    this.isPaying.set(true);
    const { lines, discount } = this.open.form();
    for (const long of [...lines.map(this.longIn), longFigure({ discount, taxes: [] }, this.open.decimals())]) {
      // Quick hands have not read it in the cart.
      if (long) this.notices.warn('FIGURE_TOO_LONG', true, longFigureTexts(long, this.open.settings()));
    }
    // Who only looks at a sale changes nothing.
    if (this.open.isTouched()) this.follow();
  }

  /** An account takes all that is still to be paid. When that is nothing, it takes the place of the only other one. */
  take(account: string, isInstead = false): void {
    const { paidNow } = this.open.form();
    const rest = this.open.settlement().balance;
    if (rest > 0 && !isInstead) this.pay(account, this.mostInto(account));
    else if (paidNow.length === 1) {
      this.setPaid({ agreed: [], kept: [] });
      this.pay(account, this.open.settlement().balance);
    }
  }

  pay(account: string, amount: number): void {
    const { paidNow: before, party } = this.open.start!;
    // What is put back after it was taken off is the same payment, but for another customer; and what takes its place came
    // on the same day.
    const isSameParty = party === this.open.form().party;
    const known = isSameParty ? before.find((payment) => payment.account === account) : undefined;
    const date = unreplaced(before, this.payments().agreed)[0]?.date ?? this.open.paidOn();
    const begun = known ?? { key: generateUUID('PaymentEntity'), date, note: '', account };
    const paid: MoneyPaid = { ...begun, amount: round2(amount) };
    this.setPaid(paidAnew(this.payments(), paid, this.accounts()));
  }

  /** Somebody has said how the sale is paid. */
  agree(isRestMeant = this.open.settlement().balance > 0): void {
    this.isRestMeant.set(isRestMeant);
  }

  /**
   * What was taken off a stored sale had been a mistake, or the customer has paid so much ahead. Answers whether it is
   * kept; null when that is left open. Where payments are not linked to sales they count for nothing else.
   */
  async keepsTakenOff(): Promise<boolean | null> {
    const { open, texts } = this;
    const payments = this.takenOff();
    if (!payments.length) return false;
    const list = payments.map(({ account, amount, number }) =>
      [number, this.lookups.nameOf(open.office().account(account)), open.money(amount, true)].join(' · '),
    );
    const keeps = await this.dialogs.ask<boolean>({
      title: texts.translate('PAYMENT_TAKEN_OFF'),
      body: [
        { list },
        texts.translate<string>('PAYMENT_TAKEN_OFF_TXT'),
        ...(isWalkIn(open.party()) ? [texts.translate<string>('NAMELESS_AHEAD')] : []),
      ],
      buttons: [
        { text: texts.translate('KEEP_AS_ADVANCE'), result: true },
        { text: texts.translate('DELETE_PAYMENT'), result: false, main: 'danger' },
      ],
    });
    return keeps ?? null;
  }

  /** As it is stored: payments that nobody touched stay as they are, with everything that others know of them. */
  forms(keepsTakenOff: boolean): { form: DocumentForm; opened: DocumentForm | undefined } {
    const { open } = this;
    const { createDate, ...form } = open.form();
    if (!open.isStored) {
      const paidNow = form.paidNow.map((payment) => ({ ...payment, date: open.paidOn() }));
      return { form: { ...form, createDate, paidNow }, opened: undefined };
    }
    // What was paid on the day of the sale goes along when that is put right.
    const paid = form.paidNow.map((payment) => redated(payment, open.start!.createDate, this.paidBy(createDate)));
    const { paidNow, gone } = changedPaid(open.start!.paidNow, paid);
    const kept = keepsTakenOff ? this.takenOff().map(({ key }) => key!) : [];
    const links = open.office().linksOf([form.key]).of(form.key);
    const takenOff = {
      withdrawn: gone.filter((key) => !kept.includes(key)),
      unlinked: links.filter((link) => kept.includes(link.uniqueKeyFKPaymentEntity)).map((link) => link.uniqueKeyLink),
    };
    return { form: { ...form, ...takenOff, createDate, paidNow }, opened: { ...open.start!, paidNow: [] } };
  }

  /** Nobody has paid on a day that is still to come. */
  private paidBy = (day: number): number => Math.min(day, firstDate(this.open.office()));

  private takenOff(): MoneyPaid[] {
    const { office, start } = this.open;
    return office().linksPayments ? unreplaced(start!.paidNow, this.payments().agreed) : [];
  }

  /**
   * Whoever buys without a name cannot be asked for the rest later. What is scanned meanwhile is not given away, and who
   * has taken a payment off is asked about that alone.
   */
  async mayOwe(): Promise<boolean> {
    const { open, texts } = this;
    const rest = open.settlement().balance;
    if (!isWalkIn(open.party()) || rest <= 0 || this.takenOff().length) return true;
    const agrees = await this.dialogs.ask<boolean>({
      title: texts.translate('NOT_ALL_PAID'),
      body: [texts.translate<string>('NOT_ALL_PAID_TXT', { amount: open.money(rest, true) })],
      buttons: [
        { text: texts.translate('GO_ON_UNPAID'), result: true },
        { text: texts.translate('TAKE_PAYMENT'), result: false, main: true },
      ],
    });
    return !!agrees && open.settlement().balance === rest;
  }

  private chargeAccount(): Account | undefined {
    const { accountType, defaultAccount } = this.open.kind.charges;
    const isFitting = (row: Account) => row.accountType === accountType && row.defaultAccount === defaultAccount;
    return this.open
      .office()
      .rows('account')
      .find((row) => isFitting(row) && !row.systemAccountKey && !row.enable);
  }

  private async makeChargeAccount(): Promise<Account | undefined> {
    const { accountType, otherExpenseCharge } = this.open.kind.charges;
    const form = { accountName: shipping, accountType, otherExpenseCharge, narration: '', openingBalance: null };
    const saved = await this.records.save('account', { ...form, balanceType: credit });
    if (saved.status === 200) return saved.data['accountList'][0] as unknown as Account;
    this.notices.error('SOMETHING_WENT_WRONG', true);
    return undefined;
  }

  private put(line: DocumentLine): void {
    this.typed.update((all) => new Map([...all].filter(([key]) => key !== line.key)));
    this.open.form.update((form) => withLine(form, line));
    this.follow();
  }

  /** Whatever makes the sale cheaper lowers what is paid for it. */
  private follow(): void {
    if (!this.isPaying()) return;
    // What has come since by other ways takes the place of what was given up, too.
    const { writtenOff, spare } = this.open.settlement();
    const payments = keptOf(this.payments(), this.due(), writtenOff - spare);
    if (!same(payments, this.payments())) this.setPaid(payments);
  }

  /** A payment of a stored sale that is taken off never came. */
  private setPaid({ agreed, kept: paidNow }: SalePayments): void {
    this.corrected.set(agreed);
    this.open.change({ paidNow, withdrawn: changedPaid(this.open.start!.paidNow, paidNow).gone });
    // Whoever pays another way has her note back.
    const handed = this.handed();
    if (handed && !this.paidInto(handed.account)) this.handed.set(null);
  }

  /**
   * One question after the other, each about what lies in the cart when it is its turn. By then a quantity is typed to
   * its end, and a scanner's first digit, which made one of 2 one of 24, has been taken back.
   */
  private askAbout(key: string): void {
    const product = this.open.office().row('product', key);
    if (!product) return;
    this.whenAllowed = Promise.all([this.whenAllowed, this.typing?.promise])
      .then(() => this.checkStock(product))
      .catch(console.error);
  }

  /**
   * Asked once for each product: whoever sees it on the counter knows better than the books. Whoever declines to sell
   * more than there is sells all of it.
   */
  private async checkStock(product: Product): Promise<void> {
    const key = product.uniqueKeyProduct;
    if (this.allowed.has(key)) return;
    const taken = () => this.counts().get(key) ?? 0;
    const wanted = taken();
    let inStock = Infinity;
    const stockOf = async () => {
      const left = await this.open.freshStockOf(product);
      return left === undefined ? undefined : (inStock = quantity(left + taken()));
    };
    // A code that comes haltingly stands in the field before it is known for one.
    const isEnough = this.counted.pipe(filter(() => taken() <= inStock));
    const settled = () => firstValueFrom(isEnough, { defaultValue: null });
    const mayTake = await this.lines.mayTake(product, wanted, stockOf, settled);
    if (!mayTake) this.lower(key, inStock);
    else if (inStock < wanted) this.allowed.add(key);
  }

  private lower(product: string, most: number): void {
    const line = this.open.form().lines.findLast((other) => other.product === product);
    const excess = (this.counts().get(product) ?? 0) - most;
    if (!line || excess <= 0) return;
    const qty = quantity(line.qty - excess);
    if (qty > 0) this.enter(line, { qty });
    else this.remove(line);
  }
}
