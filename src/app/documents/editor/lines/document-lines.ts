import {
  afterNextRender,
  Component,
  computed,
  effect,
  ElementRef,
  inject,
  Injector,
  output,
  viewChild,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { AmountInput } from '../../../core/look/amount-input.ts';
import { inPortions } from '../../../core/look/in-portions.ts';
import { RowKeys } from '../../../core/look/row-keys.ts';
import { Notices } from '../../../core/services/notices.ts';
import type { DocumentLine } from '../../../../../books/records/documents/document-form.ts';
import type { Product } from '../../../../../books/records/record-types.ts';
import { Lookups } from '../../../forms/lookups.ts';
import { changedLine, withLine, withoutLine } from '../changes.ts';
import { draftOf, entered } from './line-draft.ts';
import type { LineFigure } from './line-dialog.ts';
import { LineEntry } from './line-entry.ts';
import { LineQuestions } from './line-questions.ts';
import { askingAboutLines } from './asking-about-lines.ts';
import { OpenDocument } from '../open-document.ts';
import { WrittenLine } from './written-line.ts';

/** What is sold or bought, line by line; or one amount for all of it. */
@Component({
  selector: 'app-document-lines',
  imports: [AmountInput, LineEntry, RowKeys, TranslocoPipe, WrittenLine],
  templateUrl: './document-lines.html',
  styleUrl: './document-lines.css',
})
export class DocumentLines {
  /** The last line stands: Enter leads on to the payment. */
  readonly done = output<void>();

  protected readonly open = inject(OpenDocument);
  private readonly askAbout = askingAboutLines();
  private readonly lookups = inject(Lookups);
  private readonly notices = inject(Notices);
  private readonly questions = inject(LineQuestions);
  private readonly entry = viewChild(LineEntry);
  private readonly amount = viewChild<AmountInput>('amount');
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);

  protected readonly lines = inPortions(() => this.open.form().lines);
  protected readonly labels = computed(() => this.open.settings().customFields);
  protected readonly isAmountOnly = computed(() => this.open.form().typedAmount !== null);
  /** The taxes that lines would have had, and a typed amount has not. */
  protected readonly lacking = computed(() =>
    this.open.taxes
      .usualOnLines()
      .map(({ account }) => this.lookups.nameOf(this.open.office().account(account)))
      .join(', '),
  );
  /** Whether its lines are goods, and not amounts on accounts. */
  protected readonly isGoods = !this.open.kind.lineAccounts;

  constructor() {
    // Whoever writes the next line sees it, while those before it are still being drawn.
    let wasPart = false;
    effect(() => {
      const isPart = this.lines().length < this.open.form().lines.length;
      if (isPart || wasPart) this.afterwards(() => this.showFocus());
      wasPart = isPart;
    });
  }

  private showFocus(): void {
    if (this.host.contains(document.activeElement)) document.activeElement!.scrollIntoView({ block: 'nearest' });
  }

  focus(): void {
    (this.entry() ?? this.amount())?.focus();
  }

  /** Taxes or the place of discounts may have changed: the line that is being written follows. */
  follow = (): void => this.entry()?.follow();

  finish = async (): Promise<boolean> => ((await this.entry()?.finish()) ?? true) && (await this.arePriced());

  /** Who looks at the paper has not seen that a price is missing. */
  private async arePriced(): Promise<boolean> {
    const unpriced = this.open.form().lines.filter(this.open.isUnpriced);
    if (!unpriced.length) return true;
    const areFree = await this.questions.areFree(unpriced);
    if (areFree === undefined) return false;
    for (const line of unpriced) {
      if (areFree) this.open.form.update((form) => withLine(form, { ...line, rateAdded: true }));
      else {
        const changed = await this.edit(line, 'rate');
        // Whoever steps back, or goes to another screen, is not asked for the next one.
        if (!changed || this.open.isUnpriced(changed)) return false;
      }
    }
    return true;
  }

  /** Returns whether the document takes scanned products: a locked one, or one with only an amount, doesn't. */
  scan(product: Product): boolean {
    this.entry()?.scan(product);
    return !!this.entry();
  }

  writeOn = (event: KeyboardEvent, field?: { focus(): void }): void => this.entry()?.writeOn(event, field);

  /** Answers the line as it stands now; nothing when the user left it as it was. */
  protected async edit(line: DocumentLine, figure?: LineFigure): Promise<DocumentLine | undefined> {
    const draft = draftOf(line);
    const answer = await this.askAbout(draft, { figure });
    // More of it may have been scanned meanwhile.
    const present = this.open.form().lines.find(({ key }) => key === line.key);
    if (!answer || answer.draft === draft || !present) return undefined;
    const own = entered(answer.draft);
    const qty = own.qty === line.qty ? present.qty : own.qty;
    const changed = changedLine(present, { ...own, qty }, this.open.decimals());
    this.notices.endRemarks();
    if (!changed.rate && !this.open.isRateOpen(changed))
      this.notices.remark('WARN_ADDING_PRODUCT_WITH_ZERO_AMT', { name: changed.productName });
    this.open.form.update((form) => withLine(form, changed));
    return changed;
  }

  /** Whoever removes several lines stays where they stood. */
  protected remove(line: DocumentLine, place: number): void {
    this.open.form.update((form) => withoutLine(form, line.key));
    this.afterwards(() => (this.host.querySelectorAll<HTMLElement>('.remove')[place] ?? this).focus());
  }

  protected switchToAmount(isAmountOnly: boolean): void {
    this.open.change({ typedAmount: isAmountOnly ? 0 : null });
    this.afterwards(() => this.focus());
  }

  private afterwards = (act: () => void) => afterNextRender(act, { injector: this.injector });
}
