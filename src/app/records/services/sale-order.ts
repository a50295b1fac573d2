/*
 * Builds, saves and deletes sale orders, changes their status and prepares them for forms. Writing
 * goes through RecordDesk, which passes the office to each callback; reading takes the desk's
 * current office.
 */
import { inject, Injectable } from '@angular/core';
import type { DocumentForm } from '../document-form.ts';
import { changed } from '../office.ts';
import { orderRecords } from '../order-records.ts';
import { prepareEcommSaleOrderObj, prepareSaleOrderForm } from '../preview-form.ts';
import type { SaleOrder } from '../record-types.ts';
import { Refused } from '../voucher.ts';
import { RecordDesk } from './record-desk.ts';

@Injectable({ providedIn: 'root' })
export class SaleOrderService {
  private readonly desk = inject(RecordDesk);

  changeKeysForInvoiceApi = (form: DocumentForm) => orderRecords('saleOrder', form, this.desk.office());
  save = (form: DocumentForm) => this.desk.save((office) => orderRecords('saleOrder', form, office));

  /** 1 pending again, 4 completed by hand, 5 cancelled; what is delivered follows from the invoices. */
  changeSaleOrderStatus = (key: string, orderStatus: 1 | 4 | 5) =>
    this.desk.save((office) => {
      // Looked up inside the callback, so that the new status goes onto the order as the desk's
      // office has it, not onto a copy held by a screen.
      const order = office.row('saleOrder', key);
      // An unknown key ends here, before there are any lists to store.
      if (!order) throw new Refused('SOMETHING_WENT_WRONG');
      return { lists: () => ({ saleOrderList: [changed(order, { orderStatus })] }), remove: {} };
    });

  deleteSaleOrderData = (keys: readonly string[]) => this.desk.deleteOnDemand('saleOrder', keys);

  prepareEcommSaleOrderObj = prepareEcommSaleOrderObj;

  prepareSaleOrderForm(order: SaleOrder) {
    const office = this.desk.office();
    // The order names its client by the key in uniqueKeyFKOtherTable, not by the account's own
    // key, hence the search through the accounts.
    const client = office.rows('account').find((account) => account.uniqueKeyFKOtherTable === order.uniqueFKClient);
    // An order whose client has no account is still prepared, with null in its place.
    return prepareSaleOrderForm(order, client ?? null, office.rows('product'));
  }
}
