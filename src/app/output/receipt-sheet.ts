import { namedPayer } from '../../../books/records/money/receipts.ts';
import { Office, type ReadableBooks } from '../../../books/records/office.ts';
import { logo, organisation, signature } from './document-blocks.ts';
import { markup } from './markup.ts';
import { themeColour } from './paper-colours.ts';
import type { PaperWords } from './paper-words.ts';
import { letterheadOf } from './prepared-document.ts';
import { isInOwnWords, payerName, receiptLetter } from './receipt-letter.ts';
import type { Sheet } from './sheet.ts';

/** A receipt as it is printed: a letter with what was received at its top. */
export function receiptSheet(key: string, books: ReadableBooks, words: PaperWords): Sheet {
  const office = new Office(books);
  const receipt = office.row('receipt', key);
  if (!receipt) throw new Error(`There is no receipt ${key}.`);
  const payment = office.row('payment', receipt.uniqueKeyFKPayment);
  const letter = payment && !isInOwnWords(receipt) ? receiptLetter(payment, office, words) : receipt.description;
  const payer = namedPayer(receipt, payerName(payment, office, words));
  const head = letterheadOf(books);
  const title = words.label('receipt');
  return {
    name: `${title} ${receipt.receiptNo}`,
    file: `RECEIPT_${receipt.receiptNo}_${head.organisation.name}`,
    look: 'document receipt',
    colour: themeColour(head.theme),
    body: markup`
      <section class="head">
        <div>${logo(head, words)}${organisation(head, words)}</div>
        <div>
          <h1>${title}</h1>
          <h3>${receipt.receiptNo}</h3>
          <p>${words.day(receipt.createDate)}</p>
          ${payment && markup`<p>${words.text('PAYMENT')} ${payment.paymentNo}</p>`}
        </div>
      </section>
      <section class="parties">
        <div><small>${words.text('RECEIVED_FROM')}</small><h3>${payer}</h3></div>
        <div><dl><div class="strong"><dd>${words.money(receipt.total)}</dd></div></dl></div>
      </section>
      <section class="end"><div><p>${letter}</p></div><div>${signature(head, words)}</div></section>`,
  };
}
