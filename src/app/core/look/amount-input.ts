import {
  booleanAttribute,
  Component,
  computed,
  type ElementRef,
  inject,
  input,
  model,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { numberText } from '../../../../books/core/money-text.ts';
import { DISPLAY_SETTINGS } from '../services/display-settings.ts';
import { amountFromText } from './typed-amount.ts';
import { WholeText } from './whole-text.ts';

/** The currency formats that write decimals after a point. */
const withPoint = [0, 1];

/** A field for money, rates and quantities, in the organisation's number layout. What is no number is not taken. */
@Component({
  selector: 'app-amount-input',
  imports: [WholeText],
  template: `
    <input
      #field
      wholeText
      class="input num"
      inputmode="decimal"
      autocomplete="off"
      [attr.aria-label]="label() || null"
      [attr.aria-invalid]="invalid() || null"
      [placeholder]="placeholder()"
      [disabled]="disabled()"
      [value]="text()"
      (input)="type(field)"
      (keydown.enter)="finish()"
      (blur)="finish(); touch.emit()"
    />
  `,
  styles: `
    :host {
      display: block;
      min-width: 0;
    }
  `,
})
export class AmountInput {
  readonly value = model<number | null>(null);
  /** Decimals that are always shown; more only when they were typed. */
  readonly decimals = input(2);
  readonly placeholder = input('');
  /** For fields without a visible label, as in tables. */
  readonly label = input('');
  /** Takes less than nothing, too, as on an overdrawn account. */
  readonly signed = input(false, { transform: booleanAttribute });
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly invalid = input(false, { transform: booleanAttribute });
  readonly touch = output<void>();

  private readonly settings = inject(DISPLAY_SETTINGS);
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private readonly typed = signal<string | null>(null);
  protected readonly text = computed(() => this.typed() ?? this.shown());

  private readonly shown = computed(() => {
    const value = this.value();
    return value === null ? '' : numberText(value, this.settings(), this.decimals());
  });

  focus(): void {
    this.field().nativeElement.focus();
  }

  /** Totals follow while someone types. */
  protected type(field: HTMLInputElement): void {
    if (!this.signed()) field.value = field.value.replace(/[-−]/g, '');
    this.typed.set(field.value);
    const amount = amountFromText(field.value, withPoint.includes(this.settings().currencyFormat) ? '.' : ',');
    if (amount !== undefined) this.value.set(amount);
  }

  protected finish(): void {
    this.typed.set(null);
  }
}
