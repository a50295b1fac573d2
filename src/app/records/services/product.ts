import { inject, Injectable } from '@angular/core';
import { productRecord, updatedProductList, type ProductForm } from '../product-records.ts';
import type { Product } from '../record-types.ts';
import { RecordDesk } from './record-desk.ts';

@Injectable({ providedIn: 'root' })
export class ProductService {
  private readonly desk = inject(RecordDesk);

  changeKeysForProductApi = (form: ProductForm): Product => productRecord(form, this.desk.office());
  save = (form: ProductForm) => this.saveAll(() => [this.changeKeysForProductApi(form)]);

  /** A deleted category leaves its products behind. */
  clearCategory = (products: readonly Product[]) => this.saveAll(() => updatedProductList(products));

  deleteProduct = (keys: readonly string[]) => this.desk.deleteOnDemand('product', keys);

  private saveAll = (make: () => readonly Product[]) =>
    this.desk.save(() => {
      const productList = make();
      return { lists: () => ({ productList }), remove: {} };
    });
}
