import {
  booleanAttribute,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { currencySigns } from '../../../../books/core/settings/countries.ts';
import { decimalMarkOf, numberText } from '../../../../books/core/money/money-text.ts';
import { DISPLAY_SETTINGS } from '../services/display-settings.ts';
import { UnreadAmounts } from '../services/unread-amounts.ts';
import { amountFromText, typedUnit, type Unit } from './typed-amount.ts';
import { WholeText } from './whole-text.ts';
import { Wrong } from './wrong.ts';

/**
 * A field for money, rates and quantities, in the organisation's number layout. What is no number is marked, and says so
 * as soon as the field is left: below it in a form, at the top of the window among figures, where there is no room.
 */
@Component({
  selector: 'app-amount-input',
  imports: [TranslocoPipe, WholeText, Wrong],
  template: `
    <input
      #field
      wholeText
      class="input num"
      inputmode="decimal"
      autocomplete="off"
      [attr.aria-label]="label() || null"
      [wrong]="refused() || invalid() || null | transloco: (refused() ? { text: text() } : invalidOf())"
      [placeholder]="hint()"
      [disabled]="disabled()"
      [attr.tabindex]="isPassed() ? -1 : null"
      [value]="text()"
      (input)="type(field)"
      (keydown.enter)="goOn($event)"
      (focus)="tell()"
      (blur)="finish(); tell(); touch.emit()"
    />
    @if (isInForm && refused(); as key) {
      <p class="error" role="alert">{{ key | transloco: { text: text() } }}</p>
    }
  `,
  styles: `
    :host {
      display: block;
      min-width: 0;
    }
    /* Its first line has its place between two rows of a form, and moves nothing. It stands where the figures end. */
    .error {
      margin: 0 0 -14px;
      font: 400 var(--text-s) / 14px var(--font);
      text-align: right;
    }
  `,
})
export class AmountInput {
  /** What counts: the field shows it whenever nobody is typing. */
  readonly value = input<number | null>(null);
  readonly valueChange = output<number | null>();
  /** What it counts: another one's sign is a mistake, unless the field takes `either`. */
  readonly unit = input<Unit | 'either'>('money');
  /** Tells, ahead of each value that is typed, what the sign beside it says. */
  readonly unitTyped = output<Unit | null>();
  /** What was typed and is no number, where a row remembers it for as long as its field is out of sight. */
  readonly kept = input<string | null>(null);
  readonly keptChange = output<string | null>();
  /** Decimals that are always shown; more only when they were typed. */
  readonly decimals = input(2);
  /** Shown while it is empty; a nought as the organisation writes its figures. */
  readonly placeholder = input('');
  /** For fields without a visible label, as in tables. */
  readonly label = input('');
  /** Takes less than nothing, too, as on an overdrawn account. */
  readonly signed = input(false, { transform: booleanAttribute });
  /** Only whole pieces. */
  readonly whole = input(false, { transform: booleanAttribute });
  readonly disabled = input(false, { transform: booleanAttribute });
  /** Why what it holds cannot stay, as the key of a text, and what the text names. */
  readonly invalid = input<string | false | null>();
  readonly invalidOf = input<object>();
  /** What it holds is agreed already: Tab leads past it, either way. */
  readonly isPassed = input(false, { transform: booleanAttribute });
  readonly touch = output<void>();

  private readonly amounts = inject(UnreadAmounts);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly settings = inject(DISPLAY_SETTINGS);
  private readonly currency = computed(() => currencySigns(this.settings()));
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private readonly wholeText = viewChild.required(WholeText);
  private readonly typed = signal<string | null>(null);
  /** What was there when typing began. */
  private before: number | null = null;
  /** What was typed and is no number; another value takes its place. */
  protected readonly unread = linkedSignal<{ value: number | null; kept: string | null }, string | null>({
    source: () => ({ value: this.value(), kept: this.kept() }),
    computation: ({ kept }) => kept,
  });
  protected readonly text = computed(() => this.typed() ?? this.unread() ?? this.shown());

  protected readonly isInForm = !!this.host.closest('.field');
  /** Why what was typed does not count. */
  protected readonly refused = computed(() => (this.unread() === null ? null : this.refusalOf(this.text())));
  private readonly watched = {
    host: this.host,
    // Whoever leaves by a key is still in the field.
    unread: (): string | null => {
      const typed = this.typed();
      return typed !== null && this.read(typed) === undefined ? typed : this.unread();
    },
    refusalKey: (): string => this.refusalOf(this.watched.unread()!),
    isTold: this.isInForm,
    focus: () => this.focusAnew(),
  };

  private readonly shown = computed(() => {
    const value = this.value();
    return value === null ? '' : this.shownAs(value);
  });
  private readonly shownAs = (value: number): string => numberText(value, this.settings(), this.decimals());
  protected readonly hint = computed(() => (/^[0.]+$/.test(this.placeholder()) ? this.shownAs(0) : this.placeholder()));

  constructor() {
    inject(DestroyRef).onDestroy(this.amounts.watch(this.watched));
    effect(() => {
      if (!this.whole()) untracked(() => this.readAgain());
    });
  }

  focus(): void {
    this.field().nativeElement.focus();
  }

  /**
   * A figure that was refused is replaced by the next one, also one with a letter in it. A word was meant for another
   * field, and so is the figure after it: neither takes the place of an amount before somebody has looked.
   */
  private focusAnew(): void {
    this.finish();
    this.focus();
    if (/^\P{N}*\p{L}[\p{L}\p{M}]/u.test(this.text())) this.wholeText().goOn();
    else this.field().nativeElement.select();
  }

  /** A part that was refused counts once parts are sold, whoever has said so. */
  private readAgain(): void {
    const text = this.typed() ?? this.unread();
    const amount = text === null ? undefined : this.read(text);
    if (amount === undefined) return;
    this.valueChange.emit(amount);
    this.keep(null);
  }

  /** Forgets what cannot be read. */
  clear(): void {
    this.typed.set(null);
    this.keep(null);
  }

  private keep(text: string | null): void {
    if (text === this.unread()) return;
    this.unread.set(text);
    this.keptChange.emit(text);
  }

  /** Totals follow while someone types; what cannot be read changes nothing. */
  protected type(field: HTMLInputElement): void {
    if (this.typed() === null) this.before = this.value();
    this.typed.set(field.value);
    const amount = this.read(field.value);
    this.unitTyped.emit(amount === undefined ? null : this.unitOf(field.value));
    this.valueChange.emit(amount === undefined ? this.before : amount);
    if (amount !== undefined) this.keep(null);
  }

  protected finish(): void {
    const typed = this.typed();
    if (typed === null) return;
    this.typed.set(null);
    this.keep(this.read(typed) === undefined ? typed : null);
    // Quick fingers are done before what they typed was ever drawn: then Angular sees nothing to put back.
    this.field().nativeElement.value = this.text();
  }

  /** Whoever comes back to a field reads what is wrong in this one. */
  protected tell(): void {
    this.amounts.tell(this.watched);
  }

  /** Enter leads nowhere from what cannot be read. */
  protected goOn(event: Event): void {
    this.finish();
    if (!this.amounts.hold(this.host)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  private refusalOf(text: string): string {
    const amount = this.amountOf(text);
    if (this.isOther(text)) return this.unit() === 'percent' ? 'A_PERCENTAGE_HERE' : 'NO_PERCENTAGE_HERE';
    if (amount && amount < 0 && !this.signed()) return 'NO_MINUS_HERE';
    return amount && this.whole() ? 'NOT_WHOLE' : 'NOT_AN_AMOUNT';
  }

  /** Whether the sign says something else than what is asked. */
  private isOther(text: string): boolean {
    const typed = this.unitOf(text);
    return !!typed && ![typed, 'either'].includes(this.unit());
  }

  private unitOf = (text: string): Unit | null => typedUnit(text, this.currency());

  private amountOf(text: string): number | null | undefined {
    const mark = decimalMarkOf(this.settings());
    return amountFromText(text, mark, this.unitOf(text) === 'percent' ? ['%'] : this.currency());
  }

  /** A minus where none can be, and a part of what is only sold whole, say something else than the amount without them. */
  private read(text: string): number | null | undefined {
    if (this.isOther(text)) return undefined;
    const amount = this.amountOf(text);
    if (!amount) return amount;
    return (amount < 0 && !this.signed()) || (this.whole() && !Number.isInteger(amount)) ? undefined : amount;
  }
}
