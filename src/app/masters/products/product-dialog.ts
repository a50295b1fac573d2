import { Component, inject } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { DialogFrame } from '../../core/look/dialog-frame.ts';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import type { Product } from '../../../../books/records/record-types.ts';
import { OpenProduct } from './open-product.ts';
import { ProductFields } from './product-fields.ts';
import { ProductPicture } from './product-picture.ts';

/** Makes or changes a product on the way; answers it as it is stored. */
@Component({
  selector: 'app-product-dialog',
  imports: [DialogFrame, LoadingBtn, ProductFields, TranslocoPipe],
  providers: [OpenProduct, ProductPicture],
  template: `
    <form novalidate (submit)="$event.preventDefault(); close(open.save())">
      <app-dialog [heading]="(data.edit ? 'EDIT_PRODUCT' : 'ADD_PRODUCT') | transloco">
        <app-product-fields (bringBack)="close(open.bringBack())" />
        <ng-container foot>
          @if (!data.edit) {
            <span class="note grow">{{ 'CHOSEN_WHEN_SAVED' | transloco }}</span>
          }
          <button type="button" class="btn" (click)="dialog.close()">{{ 'CANCEL' | transloco }} <kbd>Esc</kbd></button>
          <button type="submit" class="btn main" [loadingBtn]="open.isSaving()" [loadingText]="'SAVING' | transloco">
            {{ 'SAVE_PRODUCT' | transloco }} <kbd>Enter</kbd>
          </button>
        </ng-container>
      </app-dialog>
    </form>
  `,
})
export class ProductDialog {
  protected readonly data = inject<{ name?: string; edit?: Product }>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, Product>>(MatDialogRef);
  protected readonly open = inject(OpenProduct);

  constructor() {
    this.open.begin(this.data.edit, this.data.name);
  }

  protected async close(saving: Promise<Product | null>): Promise<void> {
    const product = await saving;
    if (product) this.dialog.close(product);
  }
}
