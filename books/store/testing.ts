import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { entities } from '../../protocol/entities.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { round2 } from '../core/money/rounding.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { balanceOf, signed } from '../records/money/balances.ts';
import { openItems } from '../records/money/open-items.ts';
import { checkIsValidLedger } from '../records/money/voucher.ts';
import { Office } from '../records/office.ts';
import { credit, debit, type Side } from '../records/record-types.ts';
import { keysNamedBy } from '../records/references.ts';
import { Reader } from './reader.ts';
import { StoredBooks } from './stored-books.ts';

/** Books in a file, for the tests of what is read from it. */
export function booksOnDisk() {
  const folder = mkdtempSync(join(tmpdir(), 'quirewell-books-'));
  const books = new StoredBooks(join(folder, '1.db'), 1);
  const readers: Reader[] = [];
  const read = (): Reader => {
    const reader = new Reader(books.path);
    readers.push(reader);
    return reader;
  };
  const close = (): void => {
    for (const file of [...readers, books]) file.close();
    rmSync(folder, { recursive: true });
  };
  return { books, read, close };
}

/**
 * What is open of a customer or supplier, less what they have paid ahead and what was given up without a document, is the
 * balance of their ledger. Answers of whom it is not.
 */
export function unbalanced(books: StoredBooks): string[] {
  const office = new Office(books);
  const openOf = (party: Account, side: Side) => {
    const payments = office.unsettled('payment', party.clientEntity!.uniqueKeyClient);
    const givenUp = side === debit ? office.unsettled('writeOff', party.uniqueKeyOfAccount) : [];
    const ahead = [
      ...payments.filter((payment) => payment.crDrType === side).map((row) => row.uniqueKeyPayment),
      ...givenUp.map((row) => row.uniqueKeyWriteOff),
    ];
    return (
      sumOf(openItems(party, side, office), ({ open }) => open) - sumOf(ahead, (key) => books.facts.links.restOf(key))
    );
  };
  const parties = office.rows('account').filter(({ clientEntity }) => clientEntity);
  return parties.flatMap((party) => {
    const key = party.uniqueKeyOfAccount;
    const balance = signed(balanceOf(party, books.facts.sums.sumsOf(key)));
    const open = round2(openOf(party, debit) - openOf(party, credit));
    return open === balance ? [] : [`${key} owes ${balance}, and ${open} is open`];
  });
}

/** What is wrong with records by themselves. */
export function wrongRecords(books: StoredBooks): string[] {
  const { links } = books.facts;
  return entities.flatMap(({ store, key }) =>
    books.rows(store).flatMap((row) => {
      const { ledgerEntity } = row;
      const gone = store === 'paymentLink' ? keysNamedBy(store, row).filter((other) => !links.isThere(other)) : [];
      const faults: [boolean, string][] = [
        [!!ledgerEntity && !checkIsValidLedger(ledgerEntity.ledgerDetailList), 'has a voucher that does not balance'],
        [links.restOf(row[key]) < 0, 'is settled with more than it is worth'],
        [gone.length > 0, `outlives what it names: ${gone}`],
      ];
      return faults.filter(([isWrong]) => isWrong).map(([, fault]) => `${store} ${row[key]} ${fault}`);
    }),
  );
}
