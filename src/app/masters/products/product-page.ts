import { afterNextRender, Component, computed, inject, input, type OnInit, untracked, viewChild } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { joinedProduct } from '../../../../books/records/stock/product-records.ts';
import type { Product } from '../../../../books/records/record-types.ts';
import { Icon } from '../../core/look/icon.ts';
import { Records } from '../../forms/services/records.ts';
import { FormPage } from '../../forms/form-page.ts';
import { OtherValues } from '../other-values.ts';
import { OpenProduct } from './open-product.ts';
import { ProductFields } from './product-fields.ts';
import { ProductPicture } from './product-picture.ts';

const writtenFields = [
  { name: 'productCode', labelKey: 'PRODUCT_SERVICES_CODE' },
  { name: 'rate', labelKey: 'SALE_RATE' },
  { name: 'purchaseRate', labelKey: 'PURCHASE_RATE' },
  { name: 'unit', labelKey: 'MEASUREMENT_UNIT' },
  { name: 'description', labelKey: 'DESCRIPTION' },
];

/** Makes products and services, and changes those that exist. */
@Component({
  selector: 'app-product-add-edit',
  imports: [FormPage, Icon, OtherValues, ProductFields, RouterLink, TranslocoPipe],
  providers: [OpenProduct, ProductPicture],
  template: `
    <app-form-page
      [heading]="(open.joined() ? 'MERGE_PRODUCTS' : stored() ? 'EDIT_PRODUCT' : 'ADD_PRODUCT') | transloco"
      [saveText]="(open.joined() ? 'MERGE_SAVE' : 'SAVE_PRODUCT') | transloco"
      [hint]="open.joined() ? ('MERGE_PRODUCTS_HINT' | transloco: { name: duplicate()?.productName }) : ''"
      [isSaving]="open.isSaving()"
      (save)="leave(open.save())"
      (leave)="goBack()"
    >
      @if (duplicate(); as duplicate) {
        <app-other-values
          [fields]="writtenFields"
          [kept]="$any(stored())"
          [duplicate]="$any(duplicate)"
          [form]="$any(open.form())"
          (take)="open.change($event)"
        />
      }
      @if (isCounted()) {
        <a
          head
          class="btn bare"
          routerLink="/inventory/inventory-status"
          [queryParams]="{ product: stored()!.uniqueKeyProduct }"
        >
          <app-icon name="inventory_2" /> {{ 'IN_STOCK_BOUGHT_SOLD' | transloco }}
        </a>
      }
      <app-product-fields (bringBack)="leave(open.bringBack())" />
    </app-form-page>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class ProductAddEditComponent implements OnInit {
  /** The product that is changed; without one a new product is made. */
  readonly productId = input<string>();
  /** Another one for the same thing, which it takes in. */
  readonly accountKey = input<string>();
  /** The address of the till, when that has sent us here. */
  readonly posUrl = input<string>();
  /** The page of names that stand twice leads here and has itself named. */
  readonly formType = input<string>();

  protected readonly writtenFields = writtenFields;
  protected readonly open = inject(OpenProduct);
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  private readonly fields = viewChild.required(ProductFields);
  /** As it was when the page opened: it stays the page of this product, whatever becomes of that. */
  protected readonly stored = computed(() => {
    const key = this.productId();
    return untracked(() => this.records.office().row('product', key));
  });
  protected readonly isCounted = computed(
    () => !this.duplicate() && !!this.stored()?.enableInvoice && this.records.office().settings.inventoryEnable,
  );
  protected readonly duplicate = computed(() => this.records.office().row('product', this.accountKey()));

  constructor() {
    afterNextRender(() => this.fields().focus());
  }

  /** What comes from other devices later leaves the form as it is. */
  ngOnInit(): void {
    const [stored, duplicate] = [this.stored(), this.duplicate()];
    this.open.begin(stored && duplicate ? joinedProduct(stored, duplicate) : stored);
    if (duplicate) this.open.joined.set(duplicate.uniqueKeyProduct);
  }

  protected async leave(saving: Promise<Product | null>): Promise<void> {
    if ((await saving) && !this.router.currentNavigation()) this.goBack();
  }

  protected goBack(): void {
    const list = this.formType() === 'merge-account' ? '/settings/merge-account/2' : '/products';
    void this.router.navigateByUrl(this.posUrl() ?? list);
  }
}
