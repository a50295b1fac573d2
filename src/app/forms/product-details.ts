import { Component, computed, inject, input, output } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { ListedProduct } from '../../../books/records/record-types.ts';
import type { ProductForm } from '../../../books/records/stock/product-records.ts';
import { AmountInput } from '../core/look/amount-input.ts';
import { Records } from './services/records.ts';

type Details = Pick<ListedProduct, 'rate' | 'unit' | 'productCode' | 'description'>;

/** What customers read of a product beside its name. What stands inside follows the price. */
@Component({
  selector: 'app-product-details',
  imports: [AmountInput, TranslocoPipe],
  template: `
    <div class="field">
      <span aria-hidden="true">{{ 'SALE_RATE' | transloco }}</span>
      <app-amount-input
        placeholder="0.00"
        [label]="'SALE_RATE' | transloco"
        [invalid]="isRateWrong() && 'PRODUCT_RATE_VALDATION'"
        [value]="$any(form().rate)"
        (valueChange)="changed.emit({ rate: $event ?? 0 })"
      />
    </div>
    <ng-content />
    <div>
      <label class="field">
        <span>{{ 'MEASUREMENT_UNIT' | transloco }}</span>
        <input
          #unit
          class="input"
          maxlength="10"
          autocomplete="off"
          [placeholder]="'UNIT' | transloco"
          [disabled]="isUnitFixed()"
          [value]="form().unit"
          (input)="changed.emit({ unit: unit.value })"
        />
      </label>
      @if (isUnitFixed()) {
        <p class="note">{{ 'UNIT_OF_CATEGORY' | transloco }}</p>
      }
    </div>
    <label class="field">
      <span>{{ codeName() || ('HSN_SAC_CODE' | transloco) }}</span>
      <input
        #code
        takesCodes
        class="input"
        maxlength="100"
        autocomplete="off"
        [placeholder]="'OPTIONAL' | transloco"
        [value]="form().productCode"
        (input)="changed.emit({ productCode: code.value })"
      />
    </label>
    <label class="field wide">
      <span>{{ 'DESCRIPTION' | transloco }}</span>
      <textarea
        #description
        class="input"
        rows="1"
        [placeholder]="hint()"
        [value]="form().description"
        (input)="changed.emit({ description: description.value })"
      ></textarea>
    </label>
  `,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(3, minmax(0, 1fr));
      gap: var(--s4) var(--s3);
    }
    .note {
      margin-top: var(--s1);
    }
    /* What is left of its row. */
    .wide {
      grid-column: span 2;
    }
    .wide:nth-child(4) {
      grid-column: span 3;
    }
  `,
})
export class ProductDetails {
  readonly form = input.required<Pick<ProductForm, keyof Details>>();
  /** Where the description is read. */
  readonly hint = input('');
  readonly isRateWrong = input(false);
  readonly isUnitFixed = input(false);
  readonly changed = output<Partial<Details>>();

  private readonly records = inject(Records);
  /** The organisation's own word. */
  protected readonly codeName = computed(() => this.records.office().settings.customFields.productCode);
}
