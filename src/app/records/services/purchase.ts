/*
 * Ties the functions shared with sales to the kind 'purchase', for building, saving, returns and
 * previews. Reading methods use the desk's current office, whereas save builds from the office
 * that the desk passes in.
 */
import { inject, Injectable } from '@angular/core';
import type { DocumentForm } from '../document-form.ts';
import { invoiceRecords } from '../invoice-records.ts';
import { previewForm } from '../preview-form.ts';
import type { Purchase } from '../record-types.ts';
import { returnedQuantities } from '../returned-lines.ts';
import { RecordDesk } from './record-desk.ts';

@Injectable({ providedIn: 'root' })
export class PurchaseService {
  private readonly desk = inject(RecordDesk);

  /**
   * Gives the records without storing them; save runs the same builder.
   */
  changeKeysForInvoiceApi = (form: DocumentForm) => invoiceRecords('purchase', form, this.desk.office());
  save = (form: DocumentForm) => this.desk.save((office) => invoiceRecords('purchase', form, office));

  /** Purchases and purchase returns. What was paid for them stays, as an advance. */
  deleteInvoice = (keys: readonly string[]) => this.desk.deleteOnDemand('purchase', keys);

  getPurchaseReturnProducts = (purchase: string) => returnedQuantities('purchase', purchase, this.desk.office());

  /**
   * The account comes from the key that the purchase carries, looked up at the time of the call.
   */
  preparePurchaseForm = (purchase: Purchase) =>
    previewForm('purchase', purchase, this.desk.office().account(purchase.uniqueKeyFKAccount));
}
