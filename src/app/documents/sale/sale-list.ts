import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { NotificationService } from '../../core/services/notification.ts';
import type { InvoiceRow } from '../../../../books/lists/invoices.ts';
import { ListFrame } from '../../lists/list-frame.ts';
import type { ListScreen } from '../../lists/list-screen.ts';
import { PaperService } from '../../output/paper-service.ts';
import type { PaperAction } from '../../output/preview.ts';
import { RecordDesk } from '../../forms/services/record-desk.ts';

/** Invoices and sale returns, the newest first. */
@Component({
  selector: 'app-sale-list',
  imports: [ListFrame],
  template: '<app-list [screen]="screen" />',
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class SaleListComponent {
  private readonly router = inject(Router);
  private readonly desk = inject(RecordDesk);
  private readonly paper = inject(PaperService);
  private readonly notices = inject(NotificationService);

  protected readonly screen: ListScreen<'sales'> = {
    list: 'sales',
    titleKey: 'INVOICES',
    searchKey: 'SEARCH_INVOICES',
    controls: { showDurationList: true, showClientList: true, showPaymentStatusList: true },
    sorts: ['day', 'grandTotal', 'partyName', 'balance'],
    create: { address: '/sales/add', titleKey: 'CREATE_NEW_SALE' },
    emptyTitleKey: 'NO_SALE_TXT',
    emptyTextKey: 'CREATE_YOUR_FIRST_SALE_AND_GET_PAID',
    open: (row) => this.show(row),
    actions: [
      { titleKey: 'EDIT', icon: 'edit', keys: 'Ctrl+E', fits: isEditable, run: (row) => this.edit(row) },
      { titleKey: 'PREVIEW_PDF', icon: 'picture_as_pdf', keys: 'Ctrl+V', run: (row) => this.show(row, 'PREVIEW_PDF') },
      { titleKey: 'PRINT', icon: 'print', keys: 'Ctrl+P', run: (row) => this.show(row, 'PRINT') },
      { titleKey: 'DOWNLOAD', icon: 'download', keys: 'Ctrl+D', run: (row) => this.show(row, 'DOWNLOAD') },
      {
        titleKey: 'CREATE_DUPLICATE',
        icon: 'content_copy',
        keys: 'Ctrl+Shift+D',
        fits: isEditable,
        run: (row) => void this.router.navigate(['/sales', row.key, 'add']),
      },
    ],
    remove: (rows) => this.remove(rows),
    report: {
      titleKey: 'SALE_LIST',
      name: 'Sale List Report',
      fields: ['day', 'number', 'partyName', 'balance', 'grandTotal', 'notes'],
    },
    print: (table) => void this.paper.printTable(table),
    notesKey: 'sale-invoice',
  };

  private edit({ key }: InvoiceRow): void {
    void this.router.navigate(['/sales', key, 'editInvoice']);
  }

  private show({ key, isReturn }: InvoiceRow, action?: PaperAction): void {
    void this.paper.preview({ exportType: isReturn ? 'SALE_RETURN' : 'INVOICE', key }, action);
  }

  /** An invoice cannot go before the returns that were made against it. */
  private async remove(rows: readonly InvoiceRow[]): Promise<boolean> {
    if (rows.every((row) => row.isDeletable))
      return this.desk.deleteOnDemand(
        'sale',
        rows.map(({ key }) => key),
      );
    this.notices.error('NOTIFICATION_TXT_ONE', true);
    return false;
  }
}

/** Returns, and sales from the till, have editors of their own. */
const isEditable = ({ isReturn, isFromPOSMode }: InvoiceRow) => !isReturn && !isFromPOSMode;
