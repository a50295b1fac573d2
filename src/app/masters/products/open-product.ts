import { computed, inject, Injectable, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoService } from '@jsverse/transloco';
import { same } from '../../../../books/core/json-text.ts';
import { numberText } from '../../../../books/core/money/money-text.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { productFormOf } from '../../../../books/records/opened-forms.ts';
import type { ProductForm } from '../../../../books/records/stock/product-records.ts';
import type { Product } from '../../../../books/records/record-types.ts';
import { Records } from '../../forms/services/records.ts';
import { askingAboutStart } from '../../forms/asking-about-start.ts';
import { UnsavedEntries } from '../../forms/unsaved-entries.ts';
import { Questions } from '../../lists/questions.ts';
import {
  begunForm,
  emptyProductForm,
  productBroughtBack,
  productNameProblem,
  withCost,
  type ProductNameProblem,
} from './product-form.ts';
import { ProductPicture } from './product-picture.ts';

/** The product that someone is entering, in a dialog or on a page. Nothing but the user changes it. */
@Injectable()
export class OpenProduct {
  private readonly records = inject(Records);
  private readonly questions = inject(Questions);
  private readonly picture = inject(ProductPicture);
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);
  private readonly askAboutStart = askingAboutStart();

  private readonly start = signal<ProductForm>({ productName: '' });
  private readonly entered = signal<ProductForm>(this.start());
  readonly form = computed(() => withCost(this.entered(), this.records.office()));
  readonly problem = signal<ProductNameProblem | null>(null);
  /** The key of a product that this one takes in. */
  readonly joined = signal<string | null>(null);

  private readonly entries = inject(UnsavedEntries).watch(
    () => !same(this.form(), this.start()) || this.picture.isChanged(),
  );
  readonly isSaving = this.entries.isSaving;

  begin(edit?: Product, name?: string): void {
    const form = edit ? productFormOf(edit) : emptyProductForm(this.records.office().settings, name);
    this.entered.set(begunForm(form));
    this.start.set(this.form());
    this.problem.set(null);
    void this.picture.begin(form);
  }

  change(changes: Partial<ProductForm>): void {
    this.entered.update((form) => ({ ...form, ...changes }));
    this.problem.set(null);
  }

  /** The product as it is stored now; null when something is wrong, which the user has been told. */
  save = (): Promise<Product | null> =>
    this.entries.save(async () => {
      // Both have the same name until one of them is gone.
      const others = this.joined() ? [] : this.records.office().rows('product');
      this.problem.set(productNameProblem(this.form(), others));
      const isMeant = !this.problem() && (await this.hasStock()) && (await this.mayChangeStock());
      return isMeant ? this.store(this.form(), this.start()) : null;
    });

  /** The same for the deleted product that has the name. */
  bringBack = (): Promise<Product | null> => {
    // A category that is made on the way changes the form, and with it what is said of the name.
    const { deleted } = this.problem()!;
    return this.entries.save(() => this.store(productBroughtBack(deleted!, this.form())));
  };

  /** To where the one that has the name takes this one in. A name that was typed alone is no loss. */
  joinBearer(): void {
    const { uniqueKeyProduct: accountKey, productName } = this.start();
    const { bearer } = this.problem()!;
    if (same({ ...this.form(), productName }, this.start()) && !this.picture.isChanged()) {
      this.entered.set(this.start());
      this.dialogs.closeWithScreen();
    }
    void this.router.navigate(['/products', bearer!.uniqueKeyProduct, 'merge'], { queryParams: { accountKey } });
  }

  private async hasStock(): Promise<boolean> {
    const { inventoryEnable, openingStockQty, openingStockRate } = this.form();
    const isTracked = inventoryEnable && this.records.office().settings.inventoryEnable;
    return !isTracked || !!(openingStockQty && openingStockRate) || this.askAboutStart(1);
  }

  /** A count of one of two products that are merged counts for both, and may not know of the other's stock. */
  private async mayChangeStock(): Promise<boolean> {
    const [duplicate, { settings }] = [this.joined(), this.records.office()];
    if (!duplicate || !settings.inventoryEnable) return true;
    const { before, after } = await this.questions.ask('mergedStock', { kept: this.form(), duplicate });
    if (before === after) return true;
    const say = (key: string, of?: object) => this.texts.translate<string>(key, of);
    const figures = { before: numberText(before, settings), after: numberText(after, settings) };
    return this.dialogs.confirm({
      title: say('MERGE_CHANGES_STOCK'),
      text: say('MERGED_STOCK', figures),
      confirmButtonText: say('MERGE_SAVE'),
    });
  }

  private async store(form: ProductForm, opened?: ProductForm): Promise<Product | null> {
    const duplicate = this.joined();
    let saved = await (duplicate
      ? this.records.save('mergedProducts', { kept: form, duplicate }, opened && { kept: opened, duplicate })
      : this.records.saveWritten('product', form, opened));
    if (saved.status === 200) {
      const { uniqueKeyProduct, productName } = productIn(saved.data);
      const imagePath = await this.picture.store(uniqueKeyProduct).catch(() => {
        this.notices.error('PICTURE_NOT_SENT', true);
        return undefined;
      });
      if (imagePath !== undefined)
        saved = await this.records.save('product', { uniqueKeyProduct, productName, imagePath });
    }
    const done = { key: duplicate ? 'MERGED_NAMED' : 'SAVED_NAMED', of: { name: form.productName } };
    return this.notices.outcome(saved, done) && saved.status === 200 ? productIn(saved.data) : null;
  }
}

const productIn = (data: Record<string, unknown[]>): Product => data['productList'][0] as Product;
