/*
 * Ties the functions shared with purchases to the kind 'sale', and adds write-offs and unused
 * advances. Building and reading use the desk's current office; saving and deleting are left to
 * the desk.
 */
import { inject, Injectable } from '@angular/core';
import { mapAdvances, type UnusedAdvances } from '../client-payments.ts';
import type { DocumentForm } from '../document-form.ts';
import { invoiceRecords } from '../invoice-records.ts';
import { previewForm } from '../preview-form.ts';
import type { Sale } from '../record-types.ts';
import { returnedQuantities } from '../returned-lines.ts';
import { RecordDesk } from './record-desk.ts';

@Injectable({ providedIn: 'root' })
export class SaleService {
  private readonly desk = inject(RecordDesk);

  changeKeysForInvoiceApi = (form: DocumentForm) => invoiceRecords('sale', form, this.desk.office());
  save = (form: DocumentForm) => this.desk.save((office) => invoiceRecords('sale', form, office));

  /** Invoices and sale returns. What was paid for them stays, as an advance. */
  deleteInvoice = (keys: readonly string[]) => this.desk.deleteOnDemand('sale', keys);
  /**
   * Takes the keys of the write-offs themselves, not those of the invoices.
   */
  deleteWriteOff = (keys: readonly string[]) => this.desk.deleteOnDemand('writeOff', keys);

  getSaleReturnProducts = (invoice: string) => returnedQuantities('sale', invoice, this.desk.office());
  /**
   * Only works out the links between advances and invoices; nothing is stored by this call.
   */
  changeKeysForInvoicePaymentlink = (groups: readonly UnusedAdvances[]) => mapAdvances(groups, this.desk.office());

  /**
   * The account is found through the key on the sale, in the office as it is now.
   */
  prepareInvoiceForm = (sale: Sale) => previewForm('sale', sale, this.desk.office().account(sale.uniqueKeyFKAccount));
}
