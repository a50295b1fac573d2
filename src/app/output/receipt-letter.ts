import { entityOfStore } from '../../../protocol/entities.ts';
import { round2 } from '../../../books/core/money/rounding.ts';
import { payerOf } from '../../../books/lists/payments.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import { goesBack, returnedOf } from '../../../books/records/documents/document-payments.ts';
import type { Office } from '../../../books/records/office.ts';
import { settledStores } from '../../../books/records/money/open-items.ts';
import type { Payment, PaymentLink, Receipt, RecordStore } from '../../../books/records/record-types.ts';
import type { PaperWords } from './paper-words.ts';

/** Asked about a receipt whose payment is gone: it can only go, too. */
export const receiptLeftBehind = 'PAYMENT_OF_THIS_RECEIPT_IS_NOT_PRESENT_DO_YOU_WANT_TO_DELETE';

/** A letter follows its payment until somebody has put it in other words. */
export const isInOwnWords = ({ description, proposal }: Pick<Receipt, 'description' | 'proposal'>): boolean =>
  description !== proposal;

/** Who has paid, as it is called now. */
export const payerName = (payment: Payment | undefined, office: Office, words: PaperWords): string =>
  payerOf(payment, office)
    .named.map((key) => words.name(office.account(key)?.nameOfAccount ?? ''))
    .join(', ');

/** What the receipt of a payment says: thanks, what was paid for, and what stays to the customer's credit. */
export function receiptLetter(payment: Payment, office: Office, words: PaperWords): string {
  // What is a part of another record, such as a refund of taxes, pays for nothing else and leaves nothing.
  const isPart = !!payment.transactionType;
  const links = isPart ? [] : office.linksOf([payment.uniqueKeyPayment]).of(payment.uniqueKeyPayment);
  const nameOf = ({ uniqueKeyLinkWithAccountEntity: key }: PaymentLink): string => {
    for (const store of settledStores) {
      const record = office.row(store as RecordStore, key) as Record<string, unknown> | undefined;
      if (record) return String(record[entityOfStore(store)!.number!]);
    }
    return words.text('OPENING_BALANCE');
  };
  const paid = links.filter(({ amount }) => amount).map((link) => `${nameOf(link)}: ${words.money(link.amount)}`);
  const left = round2(payment.amount - sumOf(links, ({ amount }) => amount) - returnedOf(payment, office));
  const inWords = words.amountInWords(payment.amount);
  const party = office.accountOfClient(payment.uniqueKeyClient);
  const isAdvance = !isPart && office.linksPayments && left > 0 && !(party && goesBack(party, payment.crDrType));
  return [
    words.text('RECEIPT_THANKS'),
    paid.length ? `${words.text('RECEIPT_PAYS')}\n${paid.join('\n')}` : '',
    isAdvance ? `${words.text('RECEIPT_ADVANCE')} ${words.money(left)}` : '',
    inWords && `${words.text('AMT_IN_WORDS')}: ${inWords}`,
  ]
    .filter(Boolean)
    .join('\n\n');
}
