import { inject, Injectable } from '@angular/core';
import { ownerOf } from '../../../books/lists/ledger.ts';
import { CommonService } from '../core/services/common.ts';
import { RecordDesk } from '../forms/services/record-desk.ts';
import type { RowAction } from './list-screen.ts';
import { VoucherDialog, type VoucherDialogData } from './voucher-dialog.ts';

/** Vouchers as ledgers and books show them, whatever record bears them. */
@Injectable({ providedIn: 'root' })
export class Vouchers {
  private readonly common = inject(CommonService);
  private readonly desk = inject(RecordDesk);

  /** Shows one with all its lines; from there it can be changed and deleted. */
  async open(data: VoucherDialogData): Promise<void> {
    const wish = await this.common.showDialog<'delete'>(VoucherDialog, data, { width: '640px' }).result;
    if (wish === 'delete') await this.delete([data.key], false);
  }

  /** For lists of records that bear vouchers. */
  showing<Row>(dataOf: (row: Row) => VoucherDialogData): RowAction<Row> {
    return { titleKey: 'SHOW_VOUCHER', icon: 'menu_book', keys: 'Ctrl+L', run: (row) => void this.open(dataOf(row)) };
  }

  /**
   * Answers whether they are gone, with the records that bore them. Whoever ticks lines of a ledger means these: what a
   * supplier was paid for an expense is a voucher of its own.
   */
  delete(keys: readonly string[], areAlone = true): Promise<boolean> {
    const records = Map.groupBy(keys.map(ownerOf), ([store]) => store);
    return this.desk.deleteRecords(
      [...records].map(([store, owners]) => [store, owners.map(([, key]) => key), areAlone]),
      'TRANSACTION_NOT_DELETED',
    );
  }
}
