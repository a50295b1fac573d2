import { computed, inject, Injectable } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import type { DocumentForm, DocumentLine } from '../../../../books/records/documents/document-form.ts';
import type { MoneyPaid } from '../../../../books/records/money/payment-records.ts';
import { credit, type Product } from '../../../../books/records/record-types.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { Lookups } from '../../forms/lookups.ts';
import { Records } from '../../forms/services/records.ts';
import { changedLine, lineFrom, withLine, withoutLine } from '../editor/changes.ts';
import { entered, ofProduct } from '../editor/lines/line-draft.ts';
import { LineQuestions } from '../editor/lines/line-questions.ts';
import { OpenDocument } from '../editor/open-document.ts';
import { changedPaid, lowered, paidInto, withPaid } from './paid.ts';

const shipping = 'Shipping Charges';

/** What is done with the sale at the till. What is paid never exceeds what is due: nobody pays ahead at a counter. */
@Injectable()
export class TillSale {
  private readonly open = inject(OpenDocument);
  private readonly lines = inject(LineQuestions);
  private readonly lookups = inject(Lookups);
  private readonly records = inject(Records);
  private readonly notices = inject(Notices);
  private readonly dialogs = inject(Dialogs);
  private readonly texts = inject(TranslocoService);
  /** Products of which the user sells more than the books know of. */
  private readonly allowed = new Set<string>();

  /** How many of each product are in the cart. */
  readonly counts = computed(() => {
    const counts = new Map<string, number>();
    for (const { product, qty } of this.open.form().lines) counts.set(product, (counts.get(product) ?? 0) + qty);
    return counts;
  });

  /** The cash and bank accounts, the oldest first. */
  readonly accounts = computed(() => {
    const office = this.open.office();
    const madeOn = (key: string) => office.account(key)?.deviceCreateDate ?? 0;
    return this.lookups.cashAndBank().toSorted((a, b) => madeOn(a.key) - madeOn(b.key) || a.name.localeCompare(b.name));
  });

  /** Whoever has paid for a stored sale stays its customer, and whoever has returned something of it. */
  readonly isPartyLocked = computed(
    () => this.open.isLocked() || (this.open.isStored && !!this.open.form().paidNow.length),
  );

  /** Another tap on a product is one more of it. */
  async add(product: Product): Promise<void> {
    const { open } = this;
    if (open.isLocked() || !(await this.mayTake(product, 1))) return;
    const known = open.form().lines.find((line) => line.product === product.uniqueKeyProduct);
    if (known) return this.put(changedLine(known, { ...known, qty: round2(known.qty + 1) }, open.decimals()));
    this.put(lineFrom(entered({ ...open.emptyLine(), ...ofProduct(product, product.rate) }), open.decimals()));
  }

  /** Whoever declines to sell more than there is sells all of it. */
  async setQty(line: DocumentLine, qty: number): Promise<void> {
    const { open } = this;
    const product = open.office().row('product', line.product);
    if (qty > line.qty && product && !(await this.mayTake(product, qty - line.qty))) {
      qty = Math.max(0, round2(line.qty + ((await open.freshStockFor(product)) ?? 0)));
    }
    this.put(changedLine(line, { ...line, qty }, open.decimals()));
  }

  setRate = (line: DocumentLine, rate: number): void =>
    this.put(changedLine(line, { ...line, rate }, this.open.decimals()));

  async edit(line: DocumentLine): Promise<void> {
    const answer = await this.open.askAboutLine(line);
    if (answer && answer.draft !== line) this.put(changedLine(line, entered(answer.draft), this.open.decimals()));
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

  setCharge(account: string, amount: number): void {
    const { charges } = this.open.form();
    this.change({ charges: charges.map((charge) => (charge.account === account ? { ...charge, amount } : charge)) });
  }

  /** Shipping is booked where other charges are; whoever never asked for one gets an account for it. */
  async addShipping(): Promise<void> {
    const account = this.chargeAccount() ?? (await this.makeChargeAccount());
    if (account) this.change({ charges: [{ account: account.uniqueKeyOfAccount, name: shipping, amount: 0 }] });
  }

  paidInto = (account: string): number => paidInto(this.open.form().paidNow, account);

  /** What can be paid into an account beside what the others take. */
  mostInto = (account: string): number => round2(this.open.settlement().balance + this.paidInto(account));

  /** An account takes all that is still to be paid. When that is nothing, it takes the place of the only other one. */
  take(account: string): void {
    const { paidNow } = this.open.form();
    const rest = this.open.settlement().balance;
    if (rest > 0) this.pay(account, rest);
    else if (paidNow.length === 1) {
      this.setPaid([]);
      this.pay(account, this.open.settlement().balance);
    }
  }

  pay(account: string, amount: number): void {
    const { paidNow, createDate } = this.open.form();
    const paid: MoneyPaid = { date: createDate, note: '', account, amount: round2(amount) };
    this.setPaid(withPaid(paidNow, paid, this.accounts()));
    this.follow();
  }

  /**
   * What was taken off a stored sale had been a mistake, or the customer has paid so much ahead. Answers whether it is
   * kept; null when that is left open. Where payments are not linked to sales they count for nothing else.
   */
  async keepsTakenOff(): Promise<boolean | null> {
    const { open, texts } = this;
    const { withdrawn = [] } = open.form();
    if (!withdrawn.length || !open.office().linksPayments) return false;
    const payments = open.start!.paidNow.filter(({ key }) => withdrawn.includes(key!));
    const list = payments.map(({ account, amount, number }) =>
      [number, this.lookups.nameOf(open.office().account(account)), open.money(amount, true)].join(' · '),
    );
    const keeps = await this.dialogs.ask<boolean>({
      title: texts.translate('PAYMENT_TAKEN_OFF'),
      body: [{ list }, texts.translate<string>('PAYMENT_TAKEN_OFF_TXT')],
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
      // The money comes on the day of the sale.
      const paidNow = form.paidNow.map((payment) => ({ ...payment, date: createDate }));
      return { form: { ...form, createDate, paidNow }, opened: undefined };
    }
    const { paidNow, gone } = changedPaid(open.start!.paidNow, form.paidNow);
    const links = open.office().linksOf([form.key]).of(form.key);
    const left = links.filter((link) => gone.includes(link.uniqueKeyFKPaymentEntity));
    const takenOff = keepsTakenOff ? { withdrawn: [], unlinked: left.map((link) => link.uniqueKeyLink) } : {};
    return { form: { ...form, ...takenOff, createDate, paidNow }, opened: { ...open.start!, paidNow: [] } };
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
    this.open.form.update((form) => withLine(form, line));
    this.follow();
  }

  /** Whatever makes the sale cheaper lowers what is paid for it; it never rises by itself. */
  private follow(): void {
    const { carriedForward } = this.open.settlement();
    if (carriedForward > 0) this.setPaid(lowered(this.open.form().paidNow, carriedForward));
  }

  /** A payment of a stored sale that is taken off never came. */
  private setPaid(paidNow: readonly MoneyPaid[]): void {
    this.open.change({ paidNow, withdrawn: changedPaid(this.open.start!.paidNow, paidNow).gone });
  }

  /** Asked once for each product: whoever sees it on the counter knows better than the books. */
  private async mayTake(product: Product, qty: number): Promise<boolean> {
    const key = product.uniqueKeyProduct;
    if (this.allowed.has(key)) return true;
    let isShort = false;
    const stockOf = async () => {
      const inStock = await this.open.freshStockFor(product);
      isShort = inStock !== undefined && inStock < qty;
      return inStock;
    };
    const mayTake = await this.lines.mayTake(product, qty, stockOf);
    if (mayTake && isShort) this.allowed.add(key);
    return mayTake;
  }
}
