import { Component, input, output, viewChildren } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { AmountInput } from '../core/look/amount-input.ts';
import type { ProductForm } from '../../../books/records/stock/product-records.ts';
import { openingDay } from './services/opening-day.ts';

export type StockAnswers = Pick<
  ProductForm,
  'inventoryEnable' | 'openingStockQty' | 'openingStockRate' | 'minStockQty'
>;

/** Whether a product's stock is counted, and what there was of it when the books began. */
@Component({
  selector: 'app-stock-questions',
  imports: [AmountInput, TranslocoPipe],
  template: `
    <label>
      <input
        #tracked
        type="checkbox"
        [checked]="stock().inventoryEnable"
        (change)="set('inventoryEnable', tracked.checked)"
      />
      <span>
        {{ 'MANAGE_INVENTORY' | transloco }}
        <span class="note">{{ 'CANNOT_ENABLE_DISABLE_INVENTORY_TRACKING_TXT' | transloco }}</span>
      </span>
    </label>
    @if (stock().inventoryEnable) {
      <div class="fields">
        @for (field of fields; track field.name) {
          <div class="field">
            <span aria-hidden="true">{{ field.labelKey | transloco }}</span>
            <app-amount-input
              [label]="field.labelKey | transloco"
              [decimals]="field.decimals"
              [value]="stock()[field.name] ?? 0"
              (valueChange)="set(field.name, $event ?? 0)"
            />
          </div>
        }
      </div>
      @if (openedOn(); as date) {
        <p class="note">{{ 'OPENING_DATE' | transloco: { date } }}</p>
      }
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--s3);
      padding-top: var(--s4);
      border-top: 1px solid var(--line);
    }
    label {
      display: flex;
      align-items: flex-start;
      gap: var(--s2);
      cursor: pointer;
    }
    input {
      margin-top: 2px;
    }
    label .note {
      display: block;
    }
    .fields {
      display: grid;
      grid-template-columns: repeat(3, minmax(0, 1fr));
      gap: var(--s3);
    }
  `,
})
export class StockQuestions {
  readonly stock = input.required<StockAnswers>();
  /** Only what was answered just now: quick fingers are ahead of what is shown here. */
  readonly changed = output<StockAnswers>();

  private readonly amounts = viewChildren(AmountInput);
  protected readonly openedOn = openingDay();
  protected readonly fields = [
    { name: 'openingStockQty', labelKey: 'OPENING_STOCK', decimals: 0 },
    { name: 'openingStockRate', labelKey: 'OPENING_STOCK_RATE', decimals: 2 },
    { name: 'minStockQty', labelKey: 'MINIMUM_STOCK', decimals: 0 },
  ] as const;

  /** What there was of it comes first. */
  focus(): void {
    this.amounts()[0]?.focus();
  }

  protected set<Field extends keyof StockAnswers>(field: Field, value: StockAnswers[Field]): void {
    this.changed.emit({ [field]: value });
  }
}
