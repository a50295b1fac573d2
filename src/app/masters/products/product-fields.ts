import { afterNextRender, Component, computed, EnvironmentInjector, inject, output, viewChild } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { AmountInput } from '../../core/look/amount-input.ts';
import { Picker } from '../../core/look/picker.ts';
import { typingElsewhere } from '../../core/pressed-keys.ts';
import { PictureSlot } from '../../core/pictures/picture-slot.ts';
import { atButton, Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { countStock, isUncounted } from '../../../../books/core/settings/setting-changes.ts';
import type { ProductCategory } from '../../../../books/records/record-types.ts';
import { NameField } from '../../forms/name-field.ts';
import { ProductDetails } from '../../forms/product-details.ts';
import { TillMode } from '../../forms/services/till-mode.ts';
import { SettingService } from '../../forms/services/setting.ts';
import { Records } from '../../forms/services/records.ts';
import { StockQuestions } from '../../forms/stock-questions.ts';
import { AddEditProductCategoryComponent, type CategoryDialogData } from './category-dialog.ts';
import { OpenProduct } from './open-product.ts';
import { inCategory } from './product-form.ts';
import { ProductPicture } from './product-picture.ts';

/** What is asked about a product or a service, in a dialog as on a page. Only the name is needed. */
@Component({
  selector: 'app-product-fields',
  imports: [AmountInput, NameField, Picker, PictureSlot, ProductDetails, StockQuestions, TranslocoPipe],
  templateUrl: './product-fields.html',
  styleUrls: ['../fields.css', './product-fields.css'],
})
export class ProductFields {
  readonly bringBack = output<void>();

  protected readonly open = inject(OpenProduct);
  protected readonly picture = inject(ProductPicture);
  private readonly records = inject(Records);
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly service = inject(SettingService);
  private readonly injector = inject(EnvironmentInjector);
  private readonly name = viewChild.required(NameField);
  private readonly stock = viewChild(StockQuestions);

  protected readonly form = this.open.form;
  protected readonly isPosMode = inject(TillMode).isPosModeEnabled;
  protected readonly settings = computed(() => this.records.office().settings);
  /** The organisation's own words for products and their codes. */
  protected readonly words = computed(() => this.settings().customFields);

  private readonly categories = computed(() => this.records.office().rows('productCategory'));
  protected readonly categoryChoices = computed(() =>
    this.categories()
      .map((row) => ({ key: row.uniqueKeyProductCategory, name: row.productCategoryName, note: row.unit }))
      .sort((a, b) => a.name.localeCompare(b.name)),
  );

  focus(): void {
    this.name().focus();
  }

  /** Whoever looks for the opening stock of a product goes on with that. */
  protected async countStock(): Promise<void> {
    const isElsewhere = typingElsewhere();
    const isOn = await this.service.changeSettings(countStock(true));
    if (!this.notices.outcome({ status: isOn ? 200 : 0 }, { key: 'SETTINGS_SAVED' })) return;
    this.open.change({ inventoryEnable: true });
    const own = this.open.form().uniqueKeyProduct;
    const uncounted = this.records.office().rows('product').filter(isUncounted);
    const others = uncounted.filter(({ uniqueKeyProduct }) => uniqueKeyProduct !== own);
    const way = { address: '/inventory/manage-inventory', titleKey: 'ENABLE_INVENTORY_FOR_MORE_PRODUCTS' };
    if (others.length) this.notices.warn('OTHERS_NOT_COUNTED', true, { count: others.length }, [way]);
    afterNextRender(() => isElsewhere() || this.stock()?.focus(), { injector: this.injector });
  }

  protected choose(key: string | null): void {
    this.open.change(inCategory(this.categories().find((row) => row.uniqueKeyProductCategory === key)));
  }

  protected readonly addProductCategory = async (name: string): Promise<boolean> => {
    const data: CategoryDialogData = { name };
    const how = { width: '440px', ...(name ? atButton : {}) };
    const dialog = this.dialogs.open<ProductCategory>(AddEditProductCategoryComponent, data, how);
    const category = await dialog.result;
    if (category) this.open.change(inCategory(category));
    return !!category;
  };
}
