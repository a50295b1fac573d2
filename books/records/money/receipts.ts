import type { NumberTaker } from '../../core/settings/numbering.ts';
import { round2 } from '../../core/money/rounding.ts';
import { changed, envelope, type Office, type Saving } from '../office.ts';
import type { Payment, Receipt } from '../record-types.ts';
import { Refused } from './voucher.ts';

export interface ReceiptForm {
  /** Its own key; one that is stored is changed. */
  key: string;
  number: string | null;
  /** The key of the payment that it acknowledges, whose day and amount it tells. */
  payment: string;
  clientName: string;
  /** What it calls who has paid by itself. */
  payer?: string;
  description: string;
  /** What the letter says by itself. */
  proposal: string;
}

/** A receipt follows the name of who has paid, as long as there is one, until somebody has written another one. */
export const namedPayer = ({ clientName, payer }: Pick<Receipt, 'clientName' | 'payer'>, now: string): string =>
  (clientName !== payer && clientName) || now || clientName;

/** What a receipt tells of its payment; its words are those of whoever wrote it. */
const toldOf = (payment: Payment) => ({
  createDate: payment.dateOfPayment,
  total: round2(payment.amount),
  uniqueKeyFKAccount: payment.uniqueKeyFKAccount,
  uniqueKeyFKClient: payment.uniqueKeyClient,
});

/** The receipts of a payment that changes. */
export const receiptsOf = (payment: Payment, office: Office): Receipt[] =>
  office.naming('receipt', payment.uniqueKeyPayment).map((receipt) => changed(receipt, toldOf(payment)));

/** The acknowledgement of a payment. It moves no money, so it has no voucher. */
export function receiptRecords(form: ReceiptForm, office: Office): Saving {
  const stored = office.row('receipt', form.key);
  const payment = office.row('payment', form.payment);
  if (!payment) throw new Refused('PAYMENT_GONE');
  const recordOf = (numbers: NumberTaker) => ({
    uniqueKeyReceipt: form.key,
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
    payer: form.payer,
    description: form.description,
    proposal: form.proposal,
    uniqueKeyFKPayment: payment.uniqueKeyPayment,
    ...toldOf(payment),
  });
  return { lists: (numbers) => ({ receiptList: [recordOf(numbers)] }), remove: {} };
}
