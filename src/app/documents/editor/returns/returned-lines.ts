import { NgTemplateOutlet } from '@angular/common';
import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  Injector,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { roundToEven } from '../../../../../books/core/money/rounding.ts';
import { tagTones } from '../../../../../books/core/tables/table.ts';
import type { DocumentLine } from '../../../../../books/records/documents/document-form.ts';
import { AmountInput } from '../../../core/look/amount-input.ts';
import { RowKeys } from '../../../core/look/row-keys.ts';
import { Icon } from '../../../core/look/icon.ts';
import { IconButton } from '../../../core/look/icon-button.ts';
import { pressedKeys, typingElsewhere } from '../../../core/pressed-keys.ts';
import { Dialogs } from '../../../core/services/dialogs.ts';
import { Notices } from '../../../core/services/notices.ts';
import { UnreadAmounts } from '../../../core/services/unread-amounts.ts';
import { Lookups } from '../../../forms/lookups.ts';
import { changedLine, type EnteredLine } from '../changes.ts';
import { entered } from '../lines/line-draft.ts';
import { askingAboutLines } from '../lines/asking-about-lines.ts';
import { OpenDocument } from '../open-document.ts';
import type { DeliveredQuestion } from './delivered-dialog.ts';
import { withReturnedLine } from './returned-form.ts';
import { Returning, type ReturnableLine } from './returning.ts';

interface Excess {
  key: string;
  field: 'qty' | 'rate';
  value: number;
  textKey: string;
}

/** What comes back, chosen out of what was delivered: line by line, or as an amount. */
@Component({
  selector: 'app-returned-lines',
  providers: [Returning],
  host: { '(focusout)': 'leaveField($event)' },
  imports: [AmountInput, Icon, IconButton, NgTemplateOutlet, RowKeys, TranslocoPipe],
  templateUrl: './returned-lines.html',
  styleUrl: './returned-lines.css',
})
export class ReturnedLines {
  /** All is chosen: Enter leads on to the refund. */
  readonly done = output<void>();

  protected readonly open = inject(OpenDocument);
  private readonly askAbout = askingAboutLines();
  protected readonly returning = inject(Returning);
  private readonly dialogs = inject(Dialogs);
  private readonly lookups = inject(Lookups);
  private readonly notices = inject(Notices);
  private readonly injector = inject(Injector);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly amount = viewChild<AmountInput>('amount');

  protected readonly tones = tagTones;
  protected readonly labels = computed(() => this.open.settings().customFields);
  /** What could come back and what does: no column moves when a line is chosen. */
  private readonly all = computed(() => [
    ...this.open.form().lines,
    ...this.returning.lines().flatMap(({ lines }) => lines.map(({ sold }) => sold)),
  ]);
  protected readonly hasTaxes = computed(() => this.all().some(({ taxes }) => taxes.length));
  protected readonly hasDiscounts = computed(
    () => this.open.form().discountOnFlag > 0 || this.all().some(({ discount }) => discount),
  );
  protected readonly columns = computed(() => 8 + Number(this.hasDiscounts()) + Number(this.hasTaxes()));
  protected readonly isAll = computed(() => this.returning.lines().every(({ lines }) => lines.every(({ now }) => now)));
  /** What was typed and cannot be: it stands in its field until that is left. */
  protected readonly excess = signal<Excess | null>(null);
  private takeBack = (): void => undefined;

  constructor() {
    const { host, excess } = this;
    const unread = () => (excess() ? String(excess()!.value) : null);
    const refusalKey = () => excess()!.textKey;
    const focus = () => host.querySelector<HTMLElement>('[aria-invalid=true]')?.focus();
    inject(DestroyRef).onDestroy(inject(UnreadAmounts).watch({ host, unread, refusalKey, focus }));
  }

  /** Goes on where something is to be chosen: a document, or how much of its first line comes back. */
  focus(): void {
    // Somebody else may have been chosen just now, whose documents are others.
    const goOn = () => {
      const { party, delivered, form } = this.open;
      const isEmpty = !delivered().length && !form().lines.length && form().typedAmount === null;
      if (party() && isEmpty) void this.choose();
      else (this.amount() ?? this.host.querySelector<HTMLElement>('td.now input, .way'))?.focus();
    };
    afterNextRender(goOn, { injector: this.injector });
  }

  /** There is no line that is still being written. */
  follow(): void {}
  finish = async (): Promise<boolean> => true;

  /** The longest that a cell says, which keeps that room. */
  protected most = (amount: number, percent?: number): string =>
    `${this.open.money(amount)}${percent ? `\n${this.open.percent(percent)}` : ''}`;

  protected mostTaxes = ({ taxes }: DocumentLine, included: string): string =>
    taxes.map(({ amount, rate, inclusive }) => `${this.most(amount, rate)} ${inclusive ? included : ''}`).join('\n');

  protected isTooMuch = ({ sold }: ReturnableLine, field: 'qty' | 'rate'): boolean =>
    this.excess()?.key === sold.key && this.excess()!.field === field;

  protected shown(line: ReturnableLine, field: 'qty' | 'rate'): number {
    return this.isTooMuch(line, field) ? this.excess()!.value : (line.now?.[field] ?? 0);
  }

  protected setQty(line: ReturnableLine, typed: number): void {
    const { quantityRoundOff } = this.open.settings();
    const qty = Math.min(line.left, Math.max(0, roundToEven(typed, quantityRoundOff)));
    const textKey = 'YOU_ARE_RETURNING_MORE_QTY';
    this.tell(typed > line.left, { key: line.sold.key, field: 'qty', value: typed, textKey });
    this.returning.set(line, typed === line.left ? line.left : qty);
  }

  protected setRate(line: ReturnableLine, typed: number): void {
    const rate = Math.min(line.sold.rate, roundToEven(typed, this.open.settings().rateRoundOff));
    const textKey = 'RATE_MUST_LESS_THAN_OR_EQUAL';
    this.tell(typed > line.sold.rate, { key: line.sold.key, field: 'rate', value: typed, textKey });
    this.returning.set(line, line.now!.qty, typed === line.sold.rate ? typed : rate);
  }

  protected setAmount(typed: number): void {
    const left = this.returning.amountLeft() ?? this.open.start?.typedAmount ?? 0;
    const textKey = 'ENTERED_AMOUNT_IS_GREATER_THAN_RETURN_VALUE';
    this.tell(typed > left, { key: '', field: 'qty', value: typed, textKey });
    this.returning.setAmount(Math.min(left, typed));
  }

  /** Enter leads down the column, and from its end to the refund. */
  protected goOn(event: Event): void {
    if (event.defaultPrevented) return;
    event.preventDefault();
    const fields = [...this.host.querySelectorAll<HTMLInputElement>('td.now input')];
    const next = fields[fields.indexOf(event.target as HTMLInputElement) + 1];
    if (next) next.focus();
    else this.done.emit();
  }

  /** No key leads on from more than can come back: what can stands there instead, to be agreed to. */
  protected hold(event: KeyboardEvent): void {
    if (!this.excess() || !/^(Enter|(Shift\+)?Tab|Arrow(Up|Down))$/.test(pressedKeys(event))) return;
    event.preventDefault();
    const field = event.target as HTMLElement;
    // What was typed is forgotten when the field is left.
    field.blur();
    field.focus();
  }

  protected async edit(line: ReturnableLine): Promise<void> {
    const now = line.now!;
    const answer = await this.askAbout(now, { most: { qty: line.left, rate: line.sold.rate } });
    if (!answer || answer.draft === now) return;
    const own = entered(answer.draft);
    if (!own.rate) this.notices.remark('WARN_ADDING_PRODUCT_WITH_ZERO_AMT', { name: own.productName });
    this.returning.set(line, own.qty, own.rate);
    this.open.form.update((form) => {
      const fresh = form.lines.find(({ key }) => key === now.key)!;
      // Its discount and taxes have followed by themselves, where nothing else was said.
      const [discount, taxes] = (['discount', 'taxes'] as const).map(
        (part) => (own[part] === now[part] ? fresh : own)[part],
      );
      const decimals = this.open.decimals();
      return withReturnedLine(form, changedLine(fresh, { ...own, discount, taxes } as EnteredLine, decimals), decimals);
    });
  }

  protected async choose(): Promise<void> {
    const dialog = import('./delivered-dialog.ts').then((file) => file.DeliveredDialog);
    const { kind, delivered, party } = this.open;
    const { uniqueKeyOfAccount } = party()!;
    const question: DeliveredQuestion = {
      kind,
      party: uniqueKeyOfAccount,
      chosen: delivered(),
      partyName: this.lookups.nameOf(party()),
    };
    const options = { width: '720px', growsDown: true };
    const chosen = await this.dialogs.open<readonly string[]>(dialog, question, options).result;
    if (!chosen?.length) return;
    this.returning.look(chosen);
    // Their lines come with the next answer of the books.
    const isElsewhere = typingElsewhere();
    await this.open.whenKnown();
    const begin = () => isElsewhere() || this.host.querySelector<HTMLElement>('td.now input, .only input')?.focus();
    afterNextRender(begin, { injector: this.injector });
  }

  protected leave(document: string): void {
    this.returning.leave(document);
    afterNextRender(() => this.host.querySelector<HTMLElement>('.way')?.focus(), { injector: this.injector });
  }

  /** Who saves straight from the field has not seen yet what would count instead: it stays, and nothing is saved. */
  protected leaveField({ relatedTarget }: FocusEvent): void {
    if (!(relatedTarget as Element | null)?.matches('[type=submit]')) this.excess.set(null);
  }

  /** Says once what cannot be, however much longer the figure gets. */
  private tell(isTooMuch: boolean, excess: Excess): void {
    if (!isTooMuch) {
      this.takeBack();
      this.takeBack = () => undefined;
    } else if (!this.excess()) {
      this.takeBack = this.notices.errorsFromNow();
      this.notices.error(excess.textKey, true);
    }
    this.excess.set(isTooMuch ? excess : null);
  }
}
