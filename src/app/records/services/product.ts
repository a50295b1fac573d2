/*
 * Turns the forms of products and categories into records and leaves storing them to RecordDesk.
 * Products are deleted on demand by their keys, while a category's deletion is a save of whatever
 * categoryDeletion works out.
 */
import { inject, Injectable } from '@angular/core';
import {
  categoryDeletion,
  categoryRecord,
  changeKeysForEcomProductApi,
  productRecord,
  type CategoryForm,
  type ProductForm,
} from '../product-records.ts';
import type { Product } from '../record-types.ts';
import { RecordDesk } from './record-desk.ts';

@Injectable({ providedIn: 'root' })
export class ProductService {
  private readonly desk = inject(RecordDesk);

  /**
   * Needs no office, so the function is passed on as it is.
   */
  changeKeysForEcomProductApi = changeKeysForEcomProductApi;
  changeKeysForProductApi = (form: ProductForm): Product => productRecord(form, this.desk.office());
  save = (form: ProductForm) =>
    this.desk.save((office) => ({ lists: () => ({ productList: [productRecord(form, office)] }), remove: {} }));
  deleteProduct = (keys: readonly string[]) => this.desk.deleteOnDemand('product', keys);

  saveCategory = (form: CategoryForm) =>
    this.desk.save((office) => ({
      // Built only when the desk calls lists, not when the form is handed in.
      lists: () => ({ productCategoryList: [categoryRecord(form, office)] }),
      remove: {},
    }));
  deleteCategory = (key: string) => this.desk.save((office) => categoryDeletion(key, office));
}
