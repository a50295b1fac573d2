import { inject, Injectable } from '@angular/core';
import { clientPaymentRecords, returnSetOffs, type ClientPaymentForm, type ReturnSetOff } from '../client-payments.ts';
import { writeOffRecords, type WriteOffForm } from '../payment-records.ts';
import { RecordDesk } from './record-desk.ts';

@Injectable({ providedIn: 'root' })
export class PaymentService {
  private readonly desk = inject(RecordDesk);

  changeKeysForPaymentApi = (form: ClientPaymentForm) => clientPaymentRecords(form, this.desk.office());
  save = (form: ClientPaymentForm) => this.desk.save((office) => clientPaymentRecords(form, office));

  /** The links of a return that pays for invoices; they are saved together with the return. */
  changeKeysForAdjustPaymentApi = (form: ReturnSetOff) => returnSetOffs(form, this.desk.office());

  writeOff = (form: WriteOffForm) =>
    this.desk.save((office) => ({ lists: (numbers) => writeOffRecords(form, office, numbers), remove: {} }));

  /** A payment that is part of another record, such as a loan, takes that record with it. */
  deletePayment = (keys: readonly string[]) => this.desk.deleteOnDemand('payment', keys);
}
