import type { Dossier, DossierQuestion } from '../../protocol/books.ts';
import type { StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { dayNumber } from '../core/days/days.ts';
import type { Series } from '../core/settings/numbering.ts';
import { deliveryIn } from '../records/documents/deliveries.ts';
import { openDocument } from '../records/documents/document-form.ts';
import { documentKind, returnNames } from '../records/documents/document-kinds.ts';
import { returnedDocuments } from '../records/documents/returned-bill.ts';
import { Office } from '../records/office.ts';
import { balanceOf, signed } from '../records/money/balances.ts';
import { settledStores } from '../records/money/open-items.ts';
import { nothingMoved } from '../records/source.ts';
import type { StoredBooks } from './stored-books.ts';
import { keyOf } from './file.ts';

/** Where money comes from or goes to that a link names. */
const settling: readonly StoreName[] = ['payment', 'writeOff', ...settledStores];

/** Gathers rows from all over the books, each of them once. */
class Folder {
  readonly stores = new Map<StoreName, Map<string, Row>>();
  private readonly books: StoredBooks;

  constructor(books: StoredBooks) {
    this.books = books;
  }

  has = (store: StoreName, key: string): boolean => !!this.stores.get(store)?.has(key);

  put(store: StoreName, row: Row): void {
    const rows = this.stores.get(store) ?? new Map<string, Row>();
    this.stores.set(store, rows.set(keyOf(store, row), row));
  }

  /** A document with all that names it, and what stands at the other end of its links. */
  document(store: StoreName, key: string): void {
    const record = this.books.row(store, key);
    if (record) this.put(store, record);
    for (const { store: other, row } of this.books.facts.links.around(key)) {
      this.put(other, row);
      if (other === 'payment') this.linksOf(keyOf(other, row));
      if (other === 'paymentLink') this.ends(row, key);
      // What other documents took of an order's amounts is missing in the next one.
      const delivery = deliveryIn(other, row);
      const delivered = delivery && this.books.row(delivery.store, delivery.key);
      if (delivered) this.put(delivery.store, delivered);
    }
  }

  linksOf(key: string): void {
    for (const link of this.books.naming('paymentLink', key)) this.put('paymentLink', link);
  }

  private ends(link: Row, known: string): void {
    for (const key of [link['uniqueKeyFKPaymentEntity'], link['uniqueKeyLinkWithAccountEntity']]) {
      if (!key || key === known) continue;
      const store = settling.find((candidate) => this.has(candidate, key) || this.books.row(candidate, key));
      if (!store || this.has(store, key)) continue;
      this.put(store, this.books.row(store, key)!);
      // What the user takes off may be used again, as far as nothing else uses it.
      this.linksOf(key);
    }
  }
}

/** Who has hundreds of open documents wants to know what is open of them, not what was sold. */
const withoutLines = (row: Row): Row =>
  Object.fromEntries(Object.entries(row).filter(([field, value]) => field !== 'ledgerEntity' && !Array.isArray(value)));

/** All that a form needs to know, in one answer. */
export function dossier(
  books: StoredBooks,
  { records, party, withOpen, account: posted, balances, products = [], numbers = {} }: DossierQuestion,
): Dossier {
  const folder = new Folder(books);
  const office = new Office(books);
  for (const [store, key] of records) {
    folder.document(store, key);
    const name = returnNames.find((returns) => returns === store);
    const returned = name && books.row(name, key);
    if (!returned) continue;
    // A refund goes back the way that these were paid.
    const { kind } = documentKind(name).returns!;
    for (const document of returnedDocuments(openDocument(name, returned, office))) folder.document(kind, document);
  }
  for (const { store, record } of posted ? books.postedOn(posted) : []) folder.put(store, books.row(store, record)!);
  const account = office.account(party);
  const firstDay = dayNumber(office.settings.bookKeepingStartDate);
  if (account) {
    folder.linksOf(account.uniqueKeyOfAccount);
    const client = account.clientEntity?.uniqueKeyClient;
    // Where payments are not linked to documents, all of them would count as free.
    for (const payment of client && office.linksPayments ? books.unsettled('payment', client) : []) {
      folder.put('payment', payment);
      folder.linksOf(keyOf('payment', payment));
    }
    for (const writeOff of office.linksPayments ? books.unsettled('writeOff', account.uniqueKeyOfAccount) : []) {
      folder.put('writeOff', writeOff);
      folder.linksOf(keyOf('writeOff', writeOff));
    }
    // The same goes for what they have paid. What came back and was not refunded can pay like an advance.
    if (office.linksPayments) {
      for (const store of withOpen ? settledStores : returnNames) {
        for (const owner of [client, account.uniqueKeyOfAccount]) {
          for (const row of owner ? books.unsettled(store, owner) : []) {
            if (!folder.has(store, keyOf(store, row))) folder.put(store, withoutLines(row));
            folder.linksOf(keyOf(store, row));
          }
        }
      }
    }
  }
  const until = balances?.until && dayNumber(balances.until);
  const balanced = balances?.of.flatMap((key) => office.account(key) ?? []) ?? [];
  return {
    rows: Object.fromEntries([...folder.stores].map(([store, rows]) => [store, [...rows.values()]])),
    moved: account ? books.facts.sums.sumsOf(account.uniqueKeyOfAccount, firstDay) : nothingMoved,
    balances: Object.fromEntries(
      balanced.map((one) => {
        const { uniqueKeyOfAccount: key } = one;
        return [key, signed(balanceOf(one, books.facts.sums.sumsOf(key, firstDay, until)))];
      }),
    ),
    stock: Object.fromEntries(products.map((product) => [product, books.facts.sums.stockOf(product, firstDay)])),
    countedOn: Object.fromEntries(products.map((product) => [product, books.facts.sums.countedOn(product, firstDay)])),
    numbers: Object.fromEntries(
      Object.entries(numbers).map(([series, count]) => [series, books.nextNumbers(series as Series, count)]),
    ),
  };
}
