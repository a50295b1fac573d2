import {
  afterRenderEffect,
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { fold } from '../../../books/core/tables/choices.ts';
import { same } from '../../../books/core/json-text.ts';
import { isListed } from '../../../books/core/settings/online-store.ts';
import type { Column } from '../../../books/core/tables/table.ts';
import {
  storeProductFormOf,
  storeProductProblem,
  withImages,
  type StoreProductForm,
} from '../../../books/records/stock/store-products.ts';
import { byName } from '../core/by-name.ts';
import { closeFields } from '../core/look/closed-fields.ts';
import { Icon } from '../core/look/icon.ts';
import { SearchField } from '../core/look/search-field.ts';
import { PictureSlot } from '../core/pictures/picture-slot.ts';
import { pressedKeys } from '../core/pressed-keys.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { SyncStatus } from '../core/sync/sync-status.ts';
import { FormPage } from '../forms/form-page.ts';
import { NameField } from '../forms/name-field.ts';
import { ProductDetails } from '../forms/product-details.ts';
import { Records } from '../forms/services/records.ts';
import { UnsavedEntries } from '../forms/unsaved-entries.ts';
import { TableView } from '../lists/table-view.ts';
import { ChoiceDialog } from './choice-dialog.ts';
import { PictureDialog } from './picture-dialog.ts';
import { StorePictures, type ShownPicture } from './store-pictures.ts';

interface OfferRow {
  key: string;
  name: string;
  code: string;
}

/** What the online store offers, and what it says of one of these products: that is a copy, and goes its own way. */
@Component({
  selector: 'app-store-product',
  imports: [FormPage, Icon, NameField, PictureSlot, ProductDetails, SearchField, TableView, TranslocoPipe],
  providers: [StorePictures],
  templateUrl: './store-product.html',
  styleUrl: './store-product.css',
})
export class StoreProductPage {
  readonly uniqueKeyEcomProduct = input('');

  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  private readonly unsaved = inject(UnsavedEntries);
  protected readonly pictures = inject(StorePictures);
  private readonly table = viewChild<TableView<OfferRow>>(TableView);

  protected readonly columns: readonly Column<OfferRow>[] = [
    { field: 'name', titleKey: 'PRODUCT_SERVICES_NAME', kind: 'text' },
  ];
  private readonly copies = computed(() => this.records.office().rows('ecommProduct'));
  private readonly offers = computed(() =>
    byName<OfferRow>(
      this.copies()
        .filter(isListed)
        .map(({ uniqueKeyEcomProduct: key, productName: name, productCode: code }) => ({ key, name, code })),
    ),
  );
  protected readonly term = signal('');
  protected readonly found = computed(() => {
    const term = fold(this.term().trim());
    return this.offers().filter(({ name, code }) => fold(`${name}\n${code}`).includes(term));
  });

  private readonly stored = computed(() => {
    const stored = this.copies().find((copy) => copy.uniqueKeyEcomProduct === this.uniqueKeyEcomProduct());
    return stored && storeProductFormOf(stored);
  });
  /** Until something is typed the form follows the books. */
  private readonly edit = linkedSignal<string, { opened: StoreProductForm; now: StoreProductForm } | null>({
    source: this.uniqueKeyEcomProduct,
    computation: () => null,
  });
  protected readonly form = computed(() => this.edit()?.now ?? this.stored());
  protected readonly problem = linkedSignal<unknown, string | null>({ source: this.form, computation: () => null });
  protected readonly isRateWrong = computed(() => this.problem() === 'PRODUCT_RATE_VALDATION');
  /** The organisation's own words for products. */
  protected readonly words = computed(() => this.records.office().settings.customFields);
  private readonly images = computed(() => this.stored()?.imageAttachments ?? []);
  protected readonly shown = computed(() => this.pictures.shown(this.images()));
  private readonly isChanged = computed(() => {
    const edit = this.edit();
    return this.pictures.isChanged() || (!!edit && !same(edit.now, edit.opened));
  });
  protected readonly entries = this.unsaved.watch(() => this.isChanged());

  constructor() {
    const { levelAt } = inject(SyncStatus);
    effect(() => {
      levelAt();
      this.pictures.open(this.uniqueKeyEcomProduct());
    });
    // The product that somebody has come for may stand far below.
    const showing = afterRenderEffect(() => {
      const table = this.table();
      if (!table) return;
      untracked(() => table.show(this.offers().findIndex(({ key }) => key === this.uniqueKeyEcomProduct())));
      showing.destroy();
    });
    // Who has changed nothing goes on with what is still there.
    effect(() => {
      const isHere = this.offers().some(({ key }) => key === this.uniqueKeyEcomProduct());
      if (!isHere && !untracked(this.isChanged)) void this.router.navigateByUrl('/ecom-list', { replaceUrl: true });
    });
  }

  protected change(changes: Partial<StoreProductForm>): void {
    const now = this.form()!;
    this.edit.update((edit) => ({ opened: edit?.opened ?? now, now: { ...now, ...changes } }));
  }

  protected open({ key }: OfferRow): void {
    if (key !== this.uniqueKeyEcomProduct()) void this.router.navigate(['/ecom-list', key]);
  }

  protected press(event: KeyboardEvent): void {
    const keys = pressedKeys(event);
    const target = event.target as HTMLElement;
    if (target.matches('button') || (target.matches('input') && keys !== 'ArrowDown')) return;
    if (this.table()?.press(keys)) event.preventDefault();
  }

  protected choose = (takesOut: boolean) => this.dialogs.open(ChoiceDialog, { takesOut }, { width: '720px' });

  protected show = (picture: ShownPicture) => this.dialogs.open(PictureDialog, picture, { width: '720px' });

  protected addPicture(file: File): void {
    this.notices.endRemarks();
    if (this.shown().some(({ name }) => name === file.name)) this.notices.remark('SAME_IMAGE_UPLOADED', {}, 'error');
    else void this.pictures.add(file);
  }

  protected async leave(): Promise<void> {
    if (!this.isChanged()) return void this.router.navigateByUrl('/settings/enable-store');
    if (!(await this.unsaved.mayLeave())) return;
    this.edit.set(null);
    this.pictures.giveUp();
  }

  protected readonly store = async (): Promise<void> => {
    const form = this.form()!;
    this.problem.set(storeProductProblem(form, this.copies()));
    // Sending pictures takes a while.
    if (!this.problem()) await this.send(form).finally(closeFields());
  };

  private async send(form: StoreProductForm): Promise<void> {
    // The pictures lie on the server: without it nothing changes.
    if (!(await this.pictures.look())) return this.notices.error('NO_INTERNET', true);
    const sent = await this.pictures.send();
    // Others may have added some meanwhile.
    const imageAttachments = this.images();
    const saved = await this.records.save(
      'storeProduct',
      { ...form, imageAttachments: withImages(imageAttachments, sent.removed, sent.added) },
      { ...(this.edit()?.opened ?? form), imageAttachments },
    );
    if (saved.status !== 200) return void this.notices.outcome(saved);
    this.edit.set(null);
    await this.pictures.settle(sent);
    const names = [...new Set(sent.failed)].join(', ');
    if (names) this.notices.error('STORE_PICTURES_NOT_SENT', true, { names });
    else this.notices.success('SAVED_NAMED', true, { name: form.productName });
  }
}
