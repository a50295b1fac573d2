import type { NumberTaker } from '../core/numbering.ts';
import { round2 } from '../core/rounding.ts';
import { generateUUID } from '../core/keys.ts';
import { envelope, type Office, type Saving } from './office.ts';
import type { Payment } from './record-types.ts';

export interface ReceiptForm {
  /** The key of the receipt that is edited. */
  key?: string;
  number: string | null;
  payment: Payment;
  clientName: string;
  date: number;
  description: string;
  amount: number;
}

/** The acknowledgement of a payment. It moves no money, so it has no voucher. */
export function receiptRecords(form: ReceiptForm, office: Office): Saving {
  const stored = office.row('receipt', form.key);
  const recordOf = (numbers: NumberTaker) => ({
    uniqueKeyReceipt: generateUUID('ReceiptEntity'),
    deviceCreatedDate: Date.now(),
    ...stored,
    ...envelope(office, stored),
    processed_flag: 0,
    recordVersion: 0,
    localReceiptId: 0,
    date: 0,
    modifiedDate: 0,
    ledgerlist: null,
    enabled: 0,
    receiptNo: numbers.take('receipt', form.number),
    clientName: form.clientName,
    createDate: form.date,
    description: form.description,
    total: round2(form.amount),
    uniqueKeyFKPayment: form.payment.uniqueKeyPayment,
    uniqueKeyFKAccount: form.payment.uniqueKeyFKAccount,
    uniqueKeyFKClient: form.payment.uniqueKeyClient,
  });
  return { lists: (numbers) => ({ receiptList: [recordOf(numbers)] }), remove: {} };
}
