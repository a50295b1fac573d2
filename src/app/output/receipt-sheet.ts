import type { ReadableBooks } from '../../../books/records/office.ts';
import { logo, organisation, signature } from './document-blocks.ts';
import { markup } from './markup.ts';
import type { PaperWords } from './paper-words.ts';
import { letterheadOf } from './prepared-document.ts';
import { themeColour, type Sheet } from './sheet.ts';

/** A receipt as it is printed: a letter with what was received at its top. */
export function receiptSheet(key: string, books: ReadableBooks, words: PaperWords): Sheet {
  const receipt = books.row('receipt', key);
  if (!receipt) throw new Error(`There is no receipt ${key}.`);
  const payment = books.row('payment', receipt['uniqueKeyFKPayment']);
  const head = letterheadOf(books);
  const title = words.label('receipt');
  return {
    name: `${title} ${receipt['receiptNo']}`,
    file: `RECEIPT_${receipt['receiptNo']}_${head.organisation.name}`,
    look: 'document',
    colour: themeColour(head.theme),
    body: markup`
      <section class="head">
        ${head.logo && markup`<div>${logo(head, words)}</div>`}
        <div>${organisation(head, words)}</div>
        <div>
          <h1>${title}</h1>
          <p><b>${receipt['receiptNo']}</b></p>
          <p>${words.day(receipt['createDate'])}</p>
          ${payment && markup`<p>${words.text('PAYMENT')} ${payment['paymentNo']}</p>`}
        </div>
      </section>
      <section class="parties">
        <div><small>${words.text('RECEIVED_FROM')}</small><p><b>${receipt['clientName']}</b></p></div>
        <div class="figure"><p class="grand">${words.money(receipt['total'])}</p></div>
      </section>
      <section class="message"><div><p>${receipt['description']}</p></div></section>
      <section class="foot"><div>${signature(head, words)}</div></section>`,
  };
}
