import { computed, inject, Injectable } from '@angular/core';
import { dayOf, type Day } from '../../core/days.ts';
import { reconcileRecord, type CountForm } from '../product-records.ts';
import { stockOfAll, stockStores, type Stock, type StockRows } from '../stock.ts';
import { RecordDesk } from './record-desk.ts';

const none: Stock = { qty: 0, amount: 0 };

@Injectable({ providedIn: 'root' })
export class InventoryService {
  private readonly desk = inject(RecordDesk);
  private readonly rows = computed(() => {
    const office = this.desk.office();
    return Object.fromEntries(stockStores.map((store) => [store, office.rows(store)])) as unknown as StockRows;
  });
  private readonly stocks = computed(() => stockOfAll(this.rows()));

  /** Quantity and value of what is there now. */
  getClosingStockData = (product: string): Stock => this.stocks().get(product) ?? none;
  /** Before the books begin there is what they begin with. */
  getRemainingQtyByProduct = (product: string, day: Day): number => {
    const firstDay = dayOf(this.desk.office().settings.bookKeepingStartDate);
    return stockOfAll(this.rows(), day < firstDay ? firstDay : day).get(product)?.qty ?? 0;
  };

  /** What was counted on the shelf or, with reasons, what was lost. */
  saveCounts = (forms: readonly CountForm[]) =>
    this.desk.save((office) => ({
      lists: () => ({ reconcileList: forms.map((form) => reconcileRecord(form, office)) }),
      remove: {},
    }));
}
