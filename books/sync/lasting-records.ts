/**
 * Accounts and products live as long as any record names them: money would stand on nothing without them. A device that
 * deletes one, or makes it one with another, cannot know what others are making with it.
 */
import {
  entities,
  entityOfList,
  entityOfStore,
  type Entity,
  type EntityStore,
  type StoreName,
} from '../../protocol/entities.ts';
import { isUnsent, type RecordLists, type Row } from '../../protocol/rows.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { round2 } from '../core/money/rounding.ts';
import { isOthers } from '../records/facts.ts';
import { readable } from '../records/row-shapes.ts';
import { balanceOf, signed } from '../records/money/balances.ts';
import { changed, Office } from '../records/office.ts';
import { canMerge, renamed, type Successor } from '../records/people/merging.ts';
import { accountsNamed, productNamed } from '../records/people/names.ts';
import { credit, debit } from '../records/record-types.ts';
import { quantity } from '../records/stock/stock.ts';
import type { StoredBooks } from '../store/stored-books.ts';
import type { Draft } from '../store/draft.ts';

const lasting: readonly EntityStore[] = ['account', 'product'];

export const isLasting = (store: string): boolean => lasting.includes(store as EntityStore);

/** What the online store offers is a copy that goes its own way. */
const naming = entities.map(({ store }) => store).filter((store) => !isLasting(store) && store !== 'ecommProduct');

/** Whether it is named by its own key, or by that of the customer or supplier that is nobody else's. */
function isHeld(books: StoredBooks, { key }: Entity, row: Row, isNamed: (name: string) => boolean): boolean {
  if (isNamed(row[key])) return true;
  const client = row['uniqueKeyFKOtherTable'];
  const isOthers = (account: Row) => account[key] !== row[key] && account['uniqueKeyFKOtherTable'] === client;
  return !!client && isNamed(client) && !books.rows('account').some(isOthers);
}

/** The keys of those accounts or products that any record names. */
export const findNamed = (books: StoredBooks, entity: Entity, rows: readonly Row[]): Set<string> => {
  const isNamed = (name: string) => books.facts.links.isHeldBy(name, naming);
  return new Set(rows.filter((row) => isHeld(books, entity, row, isNamed)).map((row) => row[entity.key]));
};

/**
 * What there was of it when the books began, as far as whoever deleted it did not know: all else is deleted with it, or
 * counts with what has taken its place.
 */
function openingSince(known: Row, row: Row): { amount: number; fields: Row } {
  if ('uniqueKeyProduct' in row) {
    const openingStockQty = quantity((row['openingStockQty'] || 0) - (known['openingStockQty'] || 0));
    return { amount: openingStockQty, fields: { openingStockQty } };
  }
  const [before, now] = [known, row].map((account) => signed(balanceOf(account as unknown as Account)));
  const amount = round2(now - before);
  const openingBalanceAmount = Math.abs(amount);
  const side = { openingBalance: openingBalanceAmount, crDrType: amount > 0 ? debit : credit };
  const { clientEntity } = row;
  const fields = {
    accountOpeningBalance: amount
      ? { ...known['accountOpeningBalance'], ...row['accountOpeningBalance'], ...side }
      : null,
    clientEntity: clientEntity && { ...clientEntity, openingBalanceAmount },
  };
  return { amount, fields };
}

/**
 * Keeps a record that somebody has deleted as it was `known` there, if it is named or more has come to it since. Answers
 * whether it stays.
 */
export function keepUsed(
  books: StoredBooks,
  draft: Draft,
  entity: Entity,
  row: Row,
  known: Row,
  isNamed: boolean,
): boolean {
  const { store, key } = entity;
  const [before, now] = [known, row].map((version) => readable(store, version));
  const { amount, fields } = openingSince(before, now);
  if (!isNamed && !amount) return false;
  // The server has it as it is, or nothing more of it. That deletion may be heard of again when a run breaks off.
  const base = draft.find(store, row[key]) ? { ...before, ...openingSince(before, before).fields } : row;
  draft.rebase(store, changed(row, fields), base);
  // Whatever was settled with it is open again, and nothing of it was given up.
  const links = books.naming('paymentLink', row[key]);
  const keysOf = (field: string) => links.map((link) => link[field]);
  draft.remove(entityOfStore('paymentLink')!, keysOf('uniqueKeyLink'), true);
  draft.remove(entityOfStore('writeOff')!, keysOf('uniqueKeyFKPaymentEntity'), true);
  return true;
}

/**
 * Write-offs whose documents are another customer's by now, while these were on their way. Where their own customer is
 * gone, who was made one with that other, they go along; else nobody owes any more what they gave up. Answers the keys of
 * all of them.
 */
export function followDocuments(
  books: StoredBooks,
  draft: Draft,
  writeOffs: readonly Row[],
  gone: readonly string[] = [],
): string[] {
  return writeOffs.flatMap((writeOff) => {
    const { uniqueKeyWriteOff: key, uniqueKeyOtherFK: named, uniqueKeyClientAccountEntity: customer } = writeOff;
    const [document] = named && customer ? entities.flatMap(({ store }) => draft.find(store, named) ?? []) : [];
    const successor = document?.['uniqueKeyFKAccount'] || document?.['uniqueKeyAccountTwo'];
    const isMerged = gone.includes(customer) || !books.row('account', customer);
    // A document that still has to be sent may become somebody else's once more.
    if (!successor || !isOthers(document, customer) || (!isMerged && isUnsent(document))) return [];
    const links = books.naming('paymentLink', key).map((link) => link['uniqueKeyLink'] as string);
    const places: [EntityStore, string[]][] = [
      ['writeOff', [key]],
      ['paymentLink', links],
    ];
    for (const [store, keys] of places) {
      if (!isMerged) draft.remove(entityOfStore(store)!, keys, true);
      for (const text of keys.flatMap((one) => draft.textOf(store, one) ?? [])) {
        draft.put(store, changed(renamed(JSON.parse(text), [customer, successor])));
      }
    }
    return [key];
  });
}

/** What names an account or a product has something posted on it. Links only say what belongs together. */
const posting: readonly StoreName[] = naming.filter((store) => store !== 'paymentLink');

type SavedRows = readonly (readonly [StoreName, readonly Row[]])[];

/** The notes of what was deleted here and is booked on all the same. */
function goneIn(books: StoredBooks, saved: SavedRows, isSavedHere: boolean): Row[] {
  const records = saved.flatMap(([store, rows]) => (posting.includes(store) ? rows : []));
  if (!records.length) return [];
  const notes = books.rows('deleteRecord').filter((note) => isLasting(note['entityType']));
  // What others use is taken back from the server as long as that has it.
  const gone = notes.filter((note) => isSavedHere || !isUnsent(note));
  if (!gone.length) return [];
  const named = new Set(JSON.stringify(records).match(/[^"\\]+/g));
  return gone.filter(({ entityType, record }) =>
    isHeld(books, entityOfStore(entityType)!, record, (name) => named.has(name)),
  );
}

/** What has been made under the name of something that was deleted here, and is the same to whoever reads it. */
function namesakeOf({ entityType, record }: Row, office: Office): string | undefined {
  if (entityType === 'product') {
    const named = productNamed(office.rows('product'), record.productName);
    return named?.enable ? undefined : named?.uniqueKeyProduct;
  }
  // Nothing new is booked on customers and suppliers that are gone.
  if (record.clientEntity) return undefined;
  const { nameOfAccount: accountName, accountType } = record;
  const named = accountsNamed({ accountName, accountType }, office.rows('account'));
  return named.find((row) => !row.enable && canMerge(row, record))?.uniqueKeyOfAccount;
}

/**
 * Records as they are saved here. A form that is open in another window may name what was deleted, and made anew under the
 * same name since: that is meant, and the first one does not come back beside it.
 */
export function onNamesakes(books: StoredBooks, lists: RecordLists): RecordLists {
  const saved = Object.entries(lists).map(
    ([list, rows = []]) => [entityOfList(list)?.store as StoreName, rows] as const,
  );
  const successors = goneIn(books, saved, true).flatMap((note): Successor[] => {
    const { entityType, uniqueKeyEntity: key } = note;
    // Another device may have kept it, and sent it back.
    const namesake = books.row(entityType, key) ? undefined : namesakeOf(note, new Office(books));
    return namesake ? [[key, namesake]] : [];
  });
  if (!successors.length) return lists;
  return Object.fromEntries(
    Object.entries(lists).map(([list, rows]) => [list, rows?.map((row) => successors.reduce(renamed, row))]),
  );
}

/**
 * Brings back what was deleted here when somebody books on it afterwards: neither a phone nor a form that is open in
 * another window looks whether it is still there.
 */
export function bringBack(books: StoredBooks, draft: Draft, saved: SavedRows, isSavedHere = false): void {
  for (const { entityType, uniqueKeyEntity: key, record } of goneIn(books, saved, isSavedHere)) {
    const entity = entityOfStore(entityType)!;
    if (!draft.find(entity.store, key)) keepUsed(books, draft, entity, record, record, true);
    draft.drop('deleteRecord', key);
  }
}
