import { computed, effect, inject, Injectable, signal, untracked } from '@angular/core';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { discountPlace } from '../../../../books/core/settings/settings.ts';
import type { DocumentLine } from '../../../../books/records/documents/document-form.ts';
import { credit, type Product } from '../../../../books/records/record-types.ts';
import { quantity } from '../../../../books/records/stock/stock.ts';
import { Notices } from '../../core/services/notices.ts';
import { Records } from '../../forms/services/records.ts';
import { changedLine, lineFrom, withCharge, withDiscountOn, withLine, withoutLine } from '../editor/changes.ts';
import { draftOf, entered, type LineDraft, ofProduct } from '../editor/lines/line-draft.ts';
import { askingAboutLines } from '../editor/lines/asking-about-lines.ts';
import { LineQuestions } from '../editor/lines/line-questions.ts';
import { type LongFigure, longFigure, longFigureTexts } from '../editor/lines/long-figure.ts';
import { OpenDocument } from '../editor/open-document.ts';

const shipping = 'Shipping Charges';

function countsOf(lines: readonly DocumentLine[]): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  for (const { product, qty } of lines) counts.set(product, quantity((counts.get(product) ?? 0) + qty));
  return counts;
}

type TypedFigures = Partial<Pick<LineDraft, 'qty' | 'rate'>>;

/** The goods in the cart, and the charges and discounts on them. */
@Injectable()
export class TillSale {
  private readonly open = inject(OpenDocument);
  private readonly askAboutLine = askingAboutLines();
  private readonly lines = inject(LineQuestions);
  private readonly records = inject(Records);
  private readonly notices = inject(Notices);
  /** Products of which the user sells more than the books have in stock. */
  private readonly allowed = new Set<string>();
  /** Resolves when all questions about the stock have been answered. */
  whenAllowed: Promise<void> = Promise.resolve();
  /** The account for shipping while it is being created, so that a second press doesn't create another one. */
  private chargeAccountMade: Promise<Account | undefined> | null = null;
  /** The line that was changed last by a tap or a scan. */
  readonly newest = signal<{ key: string } | null>(null);
  /** Typed quantities and prices by line, with all decimals. The settings may allow fewer. */
  private readonly typed = signal<ReadonlyMap<string, TypedFigures>>(new Map());

  readonly isLocked = this.open.isLocked;

  /** Whether only this sale has its discount on the lines. If the settings say so, each line has its own field. */
  readonly isDiscountMoved = computed(
    () => !!this.open.form().discountOnFlag && !discountPlace(this.open.settings(), false),
  );

  /** Quantities in the cart by product. */
  readonly counts = computed(() => countsOf(this.open.form().lines));
  /** What a stored sale has taken from the stock already. */
  private readonly taken = countsOf(this.open.isStored ? (this.open.start?.lines ?? []) : []);

  constructor() {
    // Applies decimals that were typed before the settings allowed them.
    effect(() => {
      this.open.decimals();
      untracked(() => {
        for (const line of this.open.form().lines) if (this.typed().has(line.key)) this.enter(line, {});
      });
    });
  }

  /** Adds a product, or one more of it. */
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

  /** Takes over a quantity or price while it is being typed. */
  enter(line: DocumentLine, figures: TypedFigures): void {
    const typed = { ...this.typed().get(line.key), ...figures };
    this.put(changedLine(line, entered({ ...draftOf(line), ...typed }), this.open.decimals()));
    this.typed.update((all) => new Map(all).set(line.key, typed));
  }

  longIn = ({ key }: DocumentLine): LongFigure | undefined =>
    longFigure({ ...this.typed().get(key), discount: null, taxes: [] }, this.open.decimals());

  /** Changes the current quantity, which may not be rendered yet. */
  step({ key }: DocumentLine, by: number): void {
    const line = this.open.form().lines.find((other) => other.key === key);
    if (!line) return;
    const qty = this.typed().get(key)?.qty ?? line.qty;
    this.enter(line, { qty: Math.max(0, quantity(qty + by)) });
    if (by > 0) this.askAbout(line.product);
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
  }

  /** Removes the discounts of all lines, including later ones. */
  removeDiscounts(): void {
    this.open.offEach.set(null);
    this.open.change(withDiscountOn(this.open.form(), 0, this.open.decimals()));
  }

  setCharge(account: string, amount: number | null): void {
    this.open.change({ charges: withCharge(this.open.form().charges, account, amount) });
  }

  /** Adds a charge for shipping. Creates an account for it if there is none. */
  async addShipping(): Promise<void> {
    const account = this.chargeAccount() ?? (await (this.chargeAccountMade ??= this.makeChargeAccount()));
    this.chargeAccountMade = null;
    if (!account) return;
    this.open.change({
      charges: [{ account: account.uniqueKeyOfAccount, name: shipping, amount: 0, amountAdded: false }],
    });
  }

  /** Repeats the warnings of the cart, which may not have been read there. */
  warnAboutLongFigures(): void {
    const { lines, discount } = this.open.form();
    for (const long of [...lines.map(this.longIn), longFigure({ discount, taxes: [] }, this.open.decimals())]) {
      if (long) this.notices.warn('FIGURE_TOO_LONG', true, longFigureTexts(long, this.open.settings()));
    }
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
  }

  /** Asks one question after the other if the cart holds more of a product than there is in stock. */
  askAbout(key: string): void {
    const product = this.open.office().row('product', key);
    if (product) this.whenAllowed = this.whenAllowed.then(() => this.checkStock(product)).catch(console.error);
  }

  /** Asks once for each product, because the stock in the books may be wrong. If the user declines, all of it is sold. */
  private async checkStock(product: Product): Promise<void> {
    const key = product.uniqueKeyProduct;
    const taken = this.taken.get(key) ?? 0;
    const wanted = this.counts().get(key) ?? 0;
    if (this.allowed.has(key) || wanted <= taken) return;
    let inStock = Infinity;
    const stockOf = async () => {
      const left = await this.open.freshStockOf(product);
      return left === undefined ? undefined : (inStock = quantity(left + (this.counts().get(key) ?? 0)));
    };
    const mayTake = await this.lines.mayTake(product, wanted, stockOf);
    if (!mayTake) this.lower(key, Math.max(inStock, taken));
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
