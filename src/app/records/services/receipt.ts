/*
 * Builds, saves and deletes receipts, whose descriptions are reduced to plain text before the
 * records are made.
 */
import { inject, Injectable } from '@angular/core';
import { receiptRecords, type ReceiptForm } from '../receipts.ts';
import { RecordDesk } from './record-desk.ts';

@Injectable({ providedIn: 'root' })
export class ReceiptService {
  private readonly desk = inject(RecordDesk);

  changeKeysForReceiptApi = (form: ReceiptForm) =>
    receiptRecords({ ...form, description: this.strip(form.description) }, this.desk.office());
  /**
   * Goes through the builder above, so that the description loses its markup here too: a bold
   * "Paid" is stored as the bare word.
   */
  save = (form: ReceiptForm) => this.desk.save(() => this.changeKeysForReceiptApi(form));

  deleteReceipt = (keys: readonly string[]) => this.desk.deleteOnDemand('receipt', keys);

  /** The words of a text that may contain markup. */
  strip = (text: string): string => new DOMParser().parseFromString(text, 'text/html').body.textContent;
}
