import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import type { ReceiptRow } from '../../../books/lists/payments.ts';
import { placeNamed } from '../core/places.ts';
import { Records } from '../forms/services/records.ts';
import { ListFrame } from '../lists/list-frame.ts';
import type { ListScreen } from '../lists/list-screen.ts';
import { PaperService } from '../output/paper-service.ts';
import { receiptLeftBehind } from '../output/receipt-letter.ts';

/** What was written to customers about the money that they have paid. */
@Component({
  selector: 'app-receipt-list',
  imports: [ListFrame],
  template: '<app-list [screen]="screen" />',
  styles: ':host { display: contents }',
})
export class ReceiptList {
  private readonly router = inject(Router);
  private readonly paper = inject(PaperService);
  private readonly records = inject(Records);

  protected readonly screen: ListScreen<'receipts'> = {
    list: 'receipts',
    titleKey: 'RECEIPTS',
    searchKey: 'SEARCH_RECEIPTS',
    controls: { showDurationList: true, showClientList: true },
    emptyTitleKey: 'NO_RECEIPTS_YET',
    emptyTextKey: 'RECEIPTS_COME_WITH_PAYMENTS',
    source: placeNamed('NEW_PAYMENT'),
    open: ({ key }) => void this.paper.previewReceipt(key),
    actions: [
      {
        titleKey: 'EDIT',
        icon: 'edit',
        keys: 'Ctrl+E',
        run: ({ key, isLeftBehind }: ReceiptRow) =>
          isLeftBehind
            ? void this.records.deleteOnDemand(['receipt'], [key], receiptLeftBehind)
            : void this.router.navigate(['/receipts', key, 'editReceipt']),
      },
      {
        titleKey: 'PRINT',
        icon: 'print',
        keys: 'Ctrl+P',
        run: ({ key }) => void this.paper.previewReceipt(key, 'PRINT'),
      },
      {
        titleKey: 'DOWNLOAD',
        icon: 'download',
        keys: 'Ctrl+D',
        run: ({ key }) => void this.paper.previewReceipt(key, 'DOWNLOAD'),
      },
    ],
    deletes: { stores: ['receipt'] },
    report: { titleKey: 'RECEIPTS', name: 'Receipt List Report' },
  };
}
