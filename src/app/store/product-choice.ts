import { booleanAttribute, Component, computed, inject, input, signal, viewChild } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { fold } from '../../../books/core/tables/choices.ts';
import type { Column } from '../../../books/core/tables/table.ts';
import { searchFor } from '../../../books/lists/row-texts.ts';
import { products } from '../../../books/lists/products.ts';
import type { ListedProduct, Product } from '../../../books/records/record-types.ts';
import { isListed } from '../../../books/core/settings/online-store.ts';
import { unlistedProducts } from '../../../books/records/stock/store-products.ts';
import { byName } from '../core/by-name.ts';
import { Empty } from '../core/look/empty.ts';
import { SearchField } from '../core/look/search-field.ts';
import { placeNamed } from '../core/places.ts';
import { pressedKeys } from '../core/pressed-keys.ts';
import { Notices } from '../core/services/notices.ts';
import { Records } from '../forms/services/records.ts';
import { UnsavedEntries } from '../forms/unsaved-entries.ts';
import { Questions } from '../lists/questions.ts';
import { TableView } from '../lists/table-view.ts';
import { FewTicks } from './few-ticks.ts';

/** So many are put into the store, or taken out of it, at once. */
const most = 100;
const longestDescription = 75;

const rowOf = (key: string, product: Product | (ListedProduct & { purchaseRate?: number })) => {
  const { productName: name, productCode: code, unit, description, rate, purchaseRate = 0 } = product;
  const isLong = description.length > longestDescription;
  return {
    key,
    name,
    code,
    unit,
    rate,
    isDeletable: true,
    description: isLong ? `${description.slice(0, longestDescription)}...` : description,
    text: fold([name, code, unit, purchaseRate.toFixed(2), rate.toFixed(2)].join('\n')),
  };
};
type ChoiceRow = ReturnType<typeof rowOf>;

/** Products to tick: those that are not in the online store yet or, to be taken out again, those that are. */
@Component({
  selector: 'app-product-choice',
  imports: [Empty, SearchField, TableView, TranslocoPipe],
  templateUrl: './product-choice.html',
  styleUrl: './product-choice.css',
  host: { '(keydown)': 'press($event)' },
})
export class ProductChoice {
  readonly takesOut = input(false, { transform: booleanAttribute });
  /** Shows codes and units, too. */
  readonly isWide = input(false, { transform: booleanAttribute });

  private readonly notices = inject(Notices);
  private readonly questions = inject(Questions);
  private readonly records = inject(Records);
  private readonly table = viewChild<TableView<ChoiceRow>>(TableView);

  /** How an empty list is begun; in front of another screen nothing leads away. */
  protected readonly making = placeNamed('NEW_PRODUCT');
  protected readonly filling = { address: '/ecomm-products', titleKey: 'ADD_MORE_PRODUCTS' };

  protected readonly columns = computed(() => {
    const fields = ['name', 'description', ...(this.isWide() && !this.takesOut() ? ['code', 'unit'] : []), 'rate'];
    const columns = products.columns as readonly unknown[] as readonly Column<ChoiceRow>[];
    return fields.map((field): Column<ChoiceRow> => {
      const column = columns.find((other) => other.field === field)!;
      return field === 'description' ? { ...column, weight: 'soft' } : { ...column, zero: '–' };
    });
  });
  protected readonly rows = computed(() => {
    const office = this.records.office();
    return byName<ChoiceRow>(
      this.takesOut()
        ? office
            .rows('ecommProduct')
            .filter(isListed)
            .map((listed) => rowOf(listed.uniqueKeyEcomProduct, listed))
        : unlistedProducts(office).map((product) => rowOf(product.uniqueKeyProduct, product)),
    );
  });
  private readonly term = signal('');
  protected readonly found = computed(() => {
    const isWanted = searchFor(this.term(), this.questions.wording());
    return this.rows().filter(({ text }) => isWanted(text));
  });

  protected readonly ticks = new FewTicks(most, () => this.notices.remark('MAXIMUM_100_PRODUCTS_SELECTION_LIMIT', {}));
  /** What has meanwhile gone from the list, because somebody else was faster, is not chosen any more. */
  readonly chosen = computed(() => {
    const ticked = this.ticks.keys();
    return this.rows().flatMap(({ key }) => (ticked.has(key) ? [key] : []));
  });
  private readonly entries = inject(UnsavedEntries).watch(() => this.chosen().length > 0);
  readonly isSaving = this.entries.isSaving;

  protected readonly count = this.questions.count;

  protected find(term: string): void {
    this.term.set(term);
    this.table()?.begin();
  }

  protected tickAll(isTicked: boolean): void {
    this.ticks.setAll(isTicked ? this.found().map(({ key }) => key) : []);
  }

  protected tick({ key }: ChoiceRow): void {
    this.ticks.set(key, !this.ticks.has(key));
  }

  protected press(event: KeyboardEvent): void {
    const keys = pressedKeys(event);
    const target = event.target as HTMLElement;
    if (target.matches('input') && keys !== 'ArrowDown' && keys !== 'ArrowUp') return;
    if (this.table()?.press(keys)) event.preventDefault();
  }

  /** Stores all that is chosen; answers what has become of it, null when nothing has. */
  save = (): Promise<readonly ListedProduct[] | null> =>
    this.entries.save(async () => {
      const keys = this.chosen();
      const saved = await this.records.save(this.takesOut() ? 'noStoreProducts' : 'storeProducts', keys);
      const key = this.takesOut() ? 'TAKEN_OUT_OF_STORE' : 'PUT_INTO_STORE';
      return this.notices.outcome(saved, { key, of: { count: keys.length } }) && saved.status === 200
        ? (saved.data['ecommProductList'] as readonly object[] as readonly ListedProduct[])
        : null;
    });
}
