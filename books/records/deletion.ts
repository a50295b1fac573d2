import type { RecordKeys } from '../../protocol/books.ts';
import { entityOfStore, type EntityStore } from '../../protocol/entities.ts';
import type { KeyLists, Row } from '../../protocol/rows.ts';
import { isPaidBy } from './facts.ts';
import { isOnlyFor } from './money/settlement.ts';
import { linksPayments, type Office, type ReadableBooks, type Saving } from './office.ts';
import { rowsWith } from './references.ts';

/** Whose payments are parts of them. */
export const ownersOfPayments: readonly EntityStore[] = [
  'capitalTransaction',
  'otherIncome',
  'taxTransaction',
  'expense',
];

type Books = Pick<ReadableBooks, 'row' | 'naming' | 'singleton'>;

/** Whether a payment that belongs to another record takes it along. */
type TakesOwner = (owner: Row, payment: Row) => boolean;

function ownerOf(key: string, books: Books, takesOwner: TakesOwner): [EntityStore, string[]][] {
  const payment = books.row('payment', key);
  if (!payment?.['transactionType']) return [];
  return ownersOfPayments.map((store) => {
    const owner = books.row(store, payment['otherUniqueKeyFK']);
    return [store, owner && takesOwner(owner, payment) ? [payment['otherUniqueKeyFK']] : []];
  });
}

/** Of some payments those that pay for a document alone: what pays something else as well has to stay. */
function onlyFor(document: string, payments: readonly Row[], books: Books): string[] {
  const isTracked = linksPayments(books);
  return payments
    .filter((row) => isOnlyFor(document, row, books.naming('paymentLink', row['uniqueKeyPayment']), isTracked))
    .map((row) => row['uniqueKeyPayment']);
}

/** What the supplier was paid for an expense. A payment that somebody else has got since has nothing to do with it. */
function paidFor(expense: string, books: Books): string[] {
  const supplier = books.row('expense', expense)?.['uniqueKeyClientEntity'];
  const payments = books.naming('payment', expense).filter((payment) => payment['otherUniqueKeyFK'] === expense);
  return onlyFor(
    expense,
    payments.filter((row) => row['uniqueKeyClient'] === supplier),
    books,
  );
}

/** What goes with payments that were made for a document and never came. Something else may need them meanwhile. */
export function withdrawal(document: string, withdrawn: readonly string[] = [], { books }: Office): KeyLists {
  const payments = withdrawn.flatMap((key) => books.row('payment', key) ?? []);
  // What is a part of the document is saved with it.
  const ofParties = payments.filter((payment) => !payment['transactionType']);
  return deletionOf([['payment', onlyFor(document, ofParties, books)]], books);
}

/** The records with everything that only exists because of them, as one deletion. */
export function deletionOf(records: RecordKeys, books: Books, takesOwner: TakesOwner = isPaidBy): KeyLists {
  const gone = new Map<EntityStore, Set<string>>();
  const waiting = [...records];
  for (const [from, named, isAlone] of waiting) {
    const known = gone.get(from) ?? new Set();
    const fresh = [...new Set(named)].filter((key) => !known.has(key));
    if (!fresh.length) continue;
    gone.set(from, new Set([...known, ...fresh]));
    for (const key of fresh) {
      for (const [other, rows] of rowsWith(key, (store, named) => books.naming(store, named))) {
        waiting.push([other, rows.map((row) => row[entityOfStore(other)!.key])]);
      }
      if (from === 'expense' && !isAlone) waiting.push(['payment', paidFor(key, books)]);
      if (from === 'payment') waiting.push(...ownerOf(key, books, takesOwner));
    }
  }
  return Object.fromEntries([...gone].map(([from, all]) => [entityOfStore(from)!.entityId, [...all]]));
}

/** A product or an account that was made for a line which its document does not have in the end. */
export interface Stray {
  key: string;
  device_modified_on: number;
}

/** Nobody meant to make them: they go, unless somebody has changed them since or anything names them. */
export function strayDeletion(strays: readonly Stray[], office: Office): Saving {
  const goneFrom = (store: 'product' | 'account') =>
    strays
      .filter((made) => office.row(store, made.key)?.device_modified_on === made.device_modified_on)
      .map(({ key }) => key)
      .filter((key) => !office.holding(key, 1).length);
  return { lists: () => ({}), remove: { productIdList: goneFrom('product'), accountIdList: goneFrom('account') } };
}
