import { Component, computed, inject, signal, viewChild } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { AmountInput } from '../../../core/look/amount-input.ts';
import { FormDialog } from '../../../core/look/form-dialog.ts';
import type { Choice } from '../../../../../books/core/tables/choices.ts';
import { Picker } from '../../../core/look/picker.ts';
import { moneyText, numberText } from '../../../../../books/core/money/money-text.ts';
import type { Decimals, Tax } from '../../../../../books/records/documents/amounts.ts';
import { asAgreed } from '../../../../../books/records/documents/shares.ts';
import type { Product } from '../../../../../books/records/record-types.ts';
import { quantity } from '../../../../../books/records/stock/stock.ts';
import { Records } from '../../../forms/services/records.ts';
import { StockQuestions, type StockAnswers } from '../../../forms/stock-questions.ts';
import { askingAboutStart } from '../../../forms/asking-about-start.ts';
import { isReckoned } from '../changes.ts';
import { DiscountInput } from '../totals/discount-input.ts';
import { LineQuestions } from './line-questions.ts';
import { choicesWith, chosenIn, draftAmounts, lineProblem, newProduct, type LineDraft } from './line-draft.ts';
import { LineFields } from './line-fields.ts';
import { longFigure } from './long-figure.ts';
import { LongFigureNote } from './long-figure-note.ts';
import { stockNote } from './stock.ts';
import { TaxTicks } from '../totals/tax-ticks.ts';
import type { OfferedTax } from '../../../forms/taxes/offered-taxes.ts';

export interface LineQuestion {
  draft: LineDraft;
  decimals: Decimals;
  /** What it can be booked on instead, when it is no goods but an amount. */
  accounts?: readonly Choice[];
  /** Makes the account that it names, unless there is one. */
  book: (draft: LineDraft) => Promise<LineDraft | null>;
  /** Whether discounts stand on the lines. */
  hasDiscount: boolean;
  taxesFor: (carried: readonly Tax[]) => readonly OfferedTax[];
  /** How much there is of a tracked product without the line; without a product, one is made on the way. */
  product?: Product;
  inStock?: number;
  /** What one more piece does to that. */
  pieceMoves: number;
  movesStock?: 1 | -1;
  /** What one of so many pieces of a new product has cost, as far as the line's price says it; else 0. */
  costOf: (draft: LineDraft, qty: number) => number;
  /** Of a line that comes back: no more than this can. */
  most?: Readonly<Record<'qty' | 'rate', number>>;
}

/** Where its dialog can begin instead of at the first figure. */
export type LineFigure = 'rate' | 'discount';

export interface LineAnswer {
  draft: LineDraft;
  stock: Partial<StockAnswers>;
}

const tooMuch = [
  { field: 'qty', textKey: 'YOU_ARE_RETURNING_MORE_QTY' },
  { field: 'rate', textKey: 'RATE_MUST_LESS_THAN_OR_EQUAL' },
] as const;

/** All that there is to say about one line; about a new product also how much of it there is. */
@Component({
  selector: 'app-edit-item',
  imports: [
    AmountInput,
    FormDialog,
    DiscountInput,
    LineFields,
    LongFigureNote,
    Picker,
    StockQuestions,
    TaxTicks,
    TranslocoPipe,
  ],
  templateUrl: './line-dialog.html',
  styleUrl: './line-dialog.css',
})
export class LineDialog {
  protected readonly question = inject<LineQuestion>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, LineAnswer>>(MatDialogRef);
  private readonly lines = inject(LineQuestions);
  private readonly records = inject(Records);
  private readonly askAboutStart = askingAboutStart();
  protected readonly settings = computed(() => this.records.office().settings);

  protected readonly accounts = this.question.accounts;
  protected readonly isNewProduct = !this.question.draft.product;
  protected readonly draft = signal(this.question.draft);
  protected readonly choices = computed(() => choicesWith(this.draft(), this.accounts ?? []));
  protected readonly chosen = computed(() => chosenIn(this.draft()));
  /** A line that is left as it was keeps its figures, whatever is rounded otherwise by now. */
  private readonly isTouched = computed(() => isReckoned(this.question.draft, this.draft()));
  protected readonly figures = computed(() =>
    draftAmounts(this.draft(), this.isTouched() || this.isNewProduct ? this.question.decimals : asAgreed),
  );
  protected readonly total = computed(() => moneyText(this.figures().total, this.settings()));
  protected readonly long = computed(() =>
    this.isTouched() ? longFigure(this.draft(), this.question.decimals) : undefined,
  );
  protected readonly taxes = computed(() => this.question.taxesFor(this.draft().taxes));
  private readonly answers = signal<StockAnswers>({ inventoryEnable: true, openingStockQty: 0, minStockQty: 0 });
  /** As long as nobody says otherwise, what was there has cost what the line says. */
  protected readonly stock = computed((): StockAnswers => {
    const answers = this.answers();
    const cost = () => this.question.costOf(this.draft(), answers.openingStockQty ?? 0);
    return { ...answers, openingStockRate: answers.openingStockRate ?? cost() };
  });
  protected readonly problem = signal<string | null>(null);
  protected readonly isBooking = signal(false);
  private readonly qty = viewChild<AmountInput>('qty');
  private readonly spentOn = viewChild(Picker);

  /** What stays on the shelf after the document. */
  protected readonly left = computed(() => {
    const { inStock, pieceMoves, product } = this.question;
    if (inStock === undefined) return null;
    const note = stockNote(quantity(inStock + pieceMoves * this.figures().qty), product?.minStockQty ?? 0);
    return { ...note, stock: numberText(note.amount, this.settings()) };
  });

  protected change(changes: Partial<LineDraft>): void {
    this.draft.update((draft) => ({ ...draft, ...changes }));
    this.problem.set(null);
  }

  protected answer(changes: StockAnswers): void {
    this.answers.update((answers) => ({ ...answers, ...changes }));
  }

  protected choose(account: string | null): void {
    if (account === newProduct) return;
    const productName = this.accounts!.find(({ key }) => key === account)?.name ?? '';
    this.change({ product: account ?? '', productName });
  }

  protected readonly create = (productName: string): boolean => {
    // An amount that was meant for its own field.
    const isFigure = /^[\d.,\s]+$/.test(productName);
    if (!isFigure) this.change({ product: '', productName });
    this.problem.set(isFigure ? 'WHAT_FOR_IS_MISSING' : null);
    return !isFigure;
  };

  /** The most that is possible takes the place of what was typed, to be agreed to. */
  private exceeds(): boolean {
    const { most } = this.question;
    const wrong = most && tooMuch.find(({ field }) => this.figures()[field] > most[field]);
    if (!wrong) return false;
    this.change({ [wrong.field]: most![wrong.field] });
    this.problem.set(wrong.textKey);
    return true;
  }

  protected async submit(): Promise<void> {
    // What was refused as a name still stands there.
    if (this.problem() && this.spentOn()?.isTypedIn()) return;
    const figures = this.figures();
    this.problem.set(lineProblem(this.draft(), figures, !this.accounts));
    // Enter has led on from there.
    if (this.problem()?.includes('QUANTITY')) this.qty()?.focus();
    if (this.problem() || this.exceeds()) return;
    const { inventoryEnable, openingStockQty, openingStockRate } = this.stock();
    const isWorthless = inventoryEnable && openingStockQty && !openingStockRate;
    if (isWorthless && !(await this.askAboutStart(1))) return;
    const { product, inStock, movesStock } = this.question;
    const mayTake = movesStock !== -1 || (await this.lines.mayTake(product, figures.qty, async () => inStock));
    if (!mayTake) return this.qty()?.focus();
    this.isBooking.set(true);
    const draft = this.accounts ? await this.question.book(this.draft()) : this.draft();
    this.isBooking.set(false);
    if (draft) this.dialog.close({ draft, stock: this.stock() });
  }
}
