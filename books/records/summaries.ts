import type { RecordKeys, RecordSummary } from '../../protocol/books.ts';
import { entityOfStore, type EntityStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { sourcesOf } from './documents/deliveries.ts';
import { settledStores } from './money/open-items.ts';
import type { ReadableBooks } from './office.ts';

type Books = Pick<ReadableBooks, 'row' | 'naming'>;

const nameOf = (store: EntityStore, row: Row | undefined): string =>
  row?.[entityOfStore(store)!.number ?? 'productName'] ?? row?.['ledgerEntity']?.transactionNo ?? '';

/** What a record has settled, a part of it at least; an opening balance has no key. */
function namesOfSettled(key: string, books: Books): string[] {
  // A payment that is part of another record takes that along.
  if (books.row('payment', key)?.transactionType) return [];
  return books.naming('paymentLink', key).flatMap((link) => {
    const { uniqueKeyFKPaymentEntity: payer, uniqueKeyLinkWithAccountEntity: settled } = link;
    // A return names the invoice that it pays for on the other end.
    return payer === key ? settled : payer || [];
  });
}

/** What is said of records in the question whether they shall go. */
export function summariesOf(records: RecordKeys, books: Books): RecordSummary[] {
  const going = new Set(records.flatMap(([, keys]) => keys));
  const documentName = (key: string) =>
    key ? settledStores.flatMap((store) => nameOf(store, books.row(store, key)) || []) : '';
  return records.flatMap(([store, keys]) =>
    keys.flatMap((key) => {
      const row = books.row(store, key);
      const name = nameOf(store, row);
      if (!name) return [];
      const opens = namesOfSettled(key, books).filter((settled) => !going.has(settled));
      const sources = sourcesOf(key, (other, named) => books.naming(other, named)).filter((of) => !going.has(of.key));
      const sourceNames = new Set(sources.map((of) => nameOf(of.store, books.row(of.store, of.key))));
      const receipts = books.naming('receipt', key).map((receipt) => nameOf('receipt', receipt));
      return {
        name,
        amount: row!['amount'] ?? null,
        opens: [...opens.flatMap(documentName), ...sourceNames],
        receipts,
      };
    }),
  );
}
