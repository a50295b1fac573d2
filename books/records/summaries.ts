import type { PaidFor, RecordKeys, RecordSummary } from '../../protocol/books.ts';
import { entityOfStore, type EntityStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { isWalkIn } from '../core/accounts/default-accounts.ts';
import { round2 } from '../core/money/rounding.ts';
import { deletionOf } from './deletion.ts';
import { sumOf } from './documents/amounts.ts';
import { sourcesOf } from './documents/deliveries.ts';
import { kindOfStore } from './documents/document-kinds.ts';
import { goesBack, lossesOf, returnedOf } from './documents/document-payments.ts';
import { entriesOf } from './facts.ts';
import { settledStores } from './money/open-items.ts';
import { isOnlyFor } from './money/settlement.ts';
import { linksPayments, Office, type ReadableBooks } from './office.ts';
import type { Payment } from './record-types.ts';

const nameOf = (store: EntityStore, row: Row | undefined): string =>
  row?.[entityOfStore(store)!.number ?? 'productName'] ?? row?.['ledgerEntity']?.transactionNo ?? '';

/** What a record has settled, a part of it at least; an opening balance has no key. */
function namesOfSettled(key: string, books: ReadableBooks): string[] {
  // A payment that is part of another record takes that along.
  if (books.row('payment', key)?.transactionType) return [];
  return books.naming('paymentLink', key).flatMap((link) => {
    const { uniqueKeyFKPaymentEntity: payer, uniqueKeyLinkWithAccountEntity: settled } = link;
    // A return names the invoice that it pays for on the other end.
    return payer === key ? settled : payer || [];
  });
}

/** The payments of customers and suppliers for a record; those that are a part of it are not worth a word. */
function paymentsFor(key: string, books: ReadableBooks): Row[] {
  const linked = books.naming('paymentLink', key).filter(({ amount }) => amount !== 0);
  const entered = books.naming('payment', key).filter((payment) => {
    const links = books.naming('paymentLink', payment['uniqueKeyPayment']);
    return isOnlyFor(key, payment, links, linksPayments(books));
  });
  const payments = [
    ...linked.flatMap((link) => books.row('payment', link['uniqueKeyFKPaymentEntity']) ?? []),
    ...entered,
  ];
  const byKey = new Map(payments.map((payment) => [payment['uniqueKeyPayment'], payment]));
  return [...byKey.values()].filter((payment) => !payment['transactionType']);
}

/** What is said of records in the question whether they shall go. */
export function summariesOf(records: RecordKeys, books: ReadableBooks): RecordSummary[] {
  const going = new Set(records.flatMap(([, keys]) => keys));
  const gone = new Set(deletionOf(records, books)['paymentIdList']);
  const office = new Office(books);
  const documentName = (key: string) =>
    key ? settledStores.flatMap((store) => nameOf(store, books.row(store, key)) || []) : '';
  const paidFor = (payment: Row): PaidFor => {
    const key: string = payment['uniqueKeyPayment'];
    const others = books.naming('paymentLink', key).flatMap((link) => {
      const other: string = link['uniqueKeyLinkWithAccountEntity'];
      return going.has(other) || !link['amount']
        ? []
        : { name: [documentName(other)].flat().join(), amount: link['amount'] };
    });
    const party = entriesOf(payment)
      .map(({ account }) => books.row('account', account) as Account | undefined)
      .find((account) => account?.clientEntity);
    const isUnnamed = isWalkIn(party) && !others.length;
    const returned = returnedOf(payment as unknown as Payment, office);
    const isAhead = !party || !goesBack(party, payment['crDrType']);
    return {
      key,
      name: nameOf('payment', payment),
      amount: payment['amount'],
      others,
      ahead: isAhead ? round2(payment['amount'] - sumOf(others, ({ amount }) => amount) - returned) : 0,
      becomes: gone.has(key) ? 'gone' : isUnnamed ? 'nobodys' : 'stays',
    };
  };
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
        // What came back is no longer taken off what was sold.
        amount: row!['amount'] && kindOfStore(store)?.returns ? -row!['amount'] : (row!['amount'] ?? null),
        opens: [...opens.flatMap(documentName), ...sourceNames],
        receipts,
        paid: paymentsFor(key, books)
          .filter((payment) => !going.has(payment['uniqueKeyPayment']))
          .map(paidFor),
        givenUp: [
          ...books.naming('writeOff', key).map((writeOff) => ({ writeOff, amount: writeOff['amount'] })),
          ...lossesOf([key], office),
        ].map(({ writeOff, amount }) => ({ name: nameOf('writeOff', writeOff), amount })),
      };
    }),
  );
}
