import { Component, computed, inject, input, model, signal, viewChild } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { AmountInput } from '../../../core/look/amount-input.ts';
import type { Unit } from '../../../core/look/typed-amount.ts';
import { DISPLAY_SETTINGS } from '../../../core/services/display-settings.ts';
import type { Discount } from '../../../../../books/records/documents/amounts.ts';

/** A discount in percent or as an amount, as a typed sign says. Emptied, there is none; a typed 0 is one of 0. */
@Component({
  selector: 'app-discount-input',
  imports: [AmountInput, TranslocoPipe],
  template: `
    <app-amount-input
      #amount
      class="growing"
      unit="either"
      [label]="'DIS_LABEL' | transloco"
      [value]="value()?.value ?? null"
      [decimals]="isFlat() ? 2 : 0"
      [disabled]="disabled()"
      [invalid]="isTooMuch() && 'NEGATIVE_BALANCE_VALIDATION_1'"
      (unitTyped)="typeUnit($event)"
      (touch)="typed.set(null)"
      (keydown.enter)="typed.set(null)"
      (valueChange)="value.set($event === null ? null : { flat: isFlat(), value: $event })"
    />
    <button
      type="button"
      class="btn bare"
      [disabled]="disabled()"
      [attr.aria-label]="other() | transloco"
      [title]="other() | transloco"
      (click)="value.set({ flat: !isFlat(), value: value()?.value ?? 0 }); amount.focus()"
    >
      <span [class.off]="isFlat()">%</span> <span [class.off]="!isFlat()">{{ settings().currencySymbol }}</span>
    </button>
  `,
  styles: `
    :host {
      display: flex;
      align-items: center;
      gap: 2px;
    }
    app-amount-input {
      min-width: 64px;
    }
    .btn {
      height: calc(var(--control) - 8px);
      padding: 0 6px;
      gap: 6px;
      /* The sign behind the rate of a tax is only read; this one can be changed. */
      border: 1px solid var(--line-strong);
      font-weight: 700;
      color: var(--ink);
    }
    .off {
      font-weight: 400;
      color: var(--ink-faint);
    }
  `,
})
export class DiscountInput {
  readonly value = model<Discount | null>(null);
  /** The amount that it is taken from. */
  readonly from = input(0);
  readonly disabled = input(false);

  protected readonly settings = inject(DISPLAY_SETTINGS);
  /** What is being typed, and what stood there before: a field that is emptied on the way stays what it was. */
  protected readonly typed = signal<{ isFlat: boolean; wasFlat: boolean } | null>(null);
  protected readonly isFlat = computed(() => this.typed()?.isFlat ?? !!this.value()?.flat);
  protected readonly other = computed(() => (this.isFlat() ? 'DISCOUNT_IN_PERCENT' : 'DISCOUNT_AS_AMOUNT'));
  protected readonly isTooMuch = computed(() => (this.value()?.value ?? 0) > (this.isFlat() ? this.from() : 100));
  private readonly amount = viewChild.required<AmountInput>('amount');

  /** Without a sign it is what it was when typing began. */
  protected typeUnit(unit: Unit | null): void {
    const wasFlat = this.typed()?.wasFlat ?? this.isFlat();
    this.typed.set({ isFlat: unit ? unit === 'money' : wasFlat, wasFlat });
  }

  focus(): void {
    this.amount().focus();
  }

  clear(): void {
    this.amount().clear();
    this.typed.set(null);
  }
}
