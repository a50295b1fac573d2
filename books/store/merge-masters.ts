import { setImmediate as breathe } from 'node:timers/promises';
import type { BooksRequests } from '../../protocol/books.ts';
import { entityOfStore, type EntityStore } from '../../protocol/entities.ts';
import type { Asked } from '../../protocol/line.ts';
import { openingSideOf } from '../records/money/settlement.ts';
import { Office, type HeldRecord } from '../records/office.ts';
import { accountSuccessors, succeeded, type AccountMerge, type Successor } from '../records/people/merging.ts';
import { productSuccessors, type ProductMerge } from '../records/stock/product-records.ts';
import { Refused } from '../records/money/voucher.ts';
import { savings } from '../records/savings.ts';
import type { StoredBooks } from './stored-books.ts';

/** About so many records are renamed at once: nobody notices that a save waits for them. */
const portion = 50;

/** They follow the documents that they settle. */
const settling: readonly EntityStore[] = ['payment', 'writeOff', 'receipt', 'paymentLink'];

function successorsOf(kind: string, form: unknown, office: Office): readonly Successor[] {
  try {
    if (kind === 'mergedAccounts') return accountSuccessors(form as AccountMerge, office);
    if (kind === 'mergedProducts') return productSuccessors(form as ProductMerge, office);
  } catch (error) {
    // The save itself says so.
    if (!(error instanceof Refused)) throw error;
  }
  return [];
}

/** The merges that are renaming records at the moment, each with all keys that it concerns. */
const running = new Set<readonly string[]>();

/**
 * Before two accounts or products are merged, the records that refer to the duplicate are renamed in portions, so that
 * others can save between them. The merge itself renames the rest. Returns nothing if there is little to rename.
 *
 * Until the merge is complete it stands in the store `merges`: both count as one, nothing is sent, and nothing is
 * repaired. If the program ends before, `finishMerges` completes it.
 */
export function renameAhead(
  books: StoredBooks,
  { id, kind, form }: Pick<Asked<BooksRequests, 'save'>, 'id' | 'kind' | 'form'>,
  hear: (share: number) => void,
): Promise<void> | undefined {
  const successors = successorsOf(kind, form, new Office(books));
  const keys = successors.flat();
  if (isRunning()) return afterOthers();
  const places = successors.flatMap(([key]) => books.facts.links.placesOf(key));
  if (places.length <= portion) return undefined;
  const [pair] = successors;
  const noted = books.attempt((draft) => {
    draft.put('merges', { key: pair[0], pair, id, kind, form });
    return { status: 200 };
  });
  // The save itself reports why nothing can be stored.
  if (noted.status !== 200) return undefined;
  running.add(keys);
  return rename(books, successors, places, hear).finally(() => running.delete(keys));

  function isRunning(): boolean {
    return [...running].some((others) => others.some((key) => keys.includes(key)));
  }

  /** Merges that share an account run one after the other, so that nothing refers to one that was just merged. */
  async function afterOthers(): Promise<void> {
    while (isRunning()) await breathe();
    await renameAhead(books, { id, kind, form }, hear);
  }
}

/** Completes the merges that were interrupted when the program ended. Called whenever books are opened. */
export async function finishMerges(books: StoredBooks, hear: (share: number) => void): Promise<void> {
  for (const { id, kind, form } of books.rows('merges')) {
    await renameAhead(books, { id, kind, form }, hear);
    try {
      const { lists, remove } = savings[kind as 'mergedAccounts'](form, new Office(books));
      // A window that still waits for the merge finds the answer under its id.
      const saved = books.storeMultipleDataToDB(lists, remove, id);
      // On a full disk, for example. The next opening tries again.
      if (saved.status !== 200) console.error(saved.error);
    } catch (error) {
      // Whatever the reason is, the books must open.
      if (!(error instanceof Refused)) console.error(error);
      giveUpMerge(books, id);
    }
  }
}

/**
 * Called if a merge can't be saved, for example because one of the two was deleted meanwhile. Both are separate again,
 * and changes are sent again.
 */
export function giveUpMerge(books: StoredBooks, id: string): void {
  const begun = books.rows('merges').filter((merge) => merge['id'] === id);
  if (!begun.length) return;
  const dropped = books.attempt((draft) => {
    for (const { key } of begun) draft.drop('merges', key);
    return { status: 200 };
  });
  if (dropped.status === 200) books.facts.makeAnew();
}

async function rename(
  books: StoredBooks,
  successors: readonly Successor[],
  places: readonly (readonly [EntityStore, number])[],
  hear: (share: number) => void,
): Promise<void> {
  const { links } = books.facts;
  const known = new Set<string>();
  const rank = (store: EntityStore) => settling.indexOf(store);
  const inOrder = places.toSorted(([one], [other]) => rank(one) - rank(other));

  const keyOf = ({ store, row }: HeldRecord) => row[entityOfStore(store)!.key] as string;
  const settlesOpening = (link: HeldRecord) => link.store === 'paymentLink' && !!openingSideOf(link.row['linkType']);
  /** Links that settle an opening balance are renamed by the merge itself, together with the balance. */
  const waits = (held: HeldRecord) =>
    settlesOpening(held) || (settling.includes(held.store) && links.around(keyOf(held)).some(settlesOpening));
  /** Records that belong together are renamed together. Otherwise one customer would seem to pay for another. */
  const withOthers = (held: HeldRecord): HeldRecord[] =>
    [held, ...[keyOf(held), held.row['ledgerEntity']?.uniqueKeyLedger ?? ''].flatMap(links.around)].filter((each) => {
      const isNew = !known.has(keyOf(each));
      known.add(keyOf(each));
      return isNew && !waits(each);
    });

  let waiting: HeldRecord[] = [];
  for (const [at, [store, uuid]] of inOrder.entries()) {
    const held = links.recordAt(store, uuid);
    if (held && !known.has(keyOf(held))) waiting.push(...withOthers(held));
    const isLast = at === inOrder.length - 1;
    // Lets others save after many records without any to rename, too.
    if (waiting.length < portion && (at + 1) % (10 * portion) && !isLast) continue;
    // Products of the online store are independent copies.
    const { ecommProductList, ...lists } = succeeded(successors, waiting);
    if (books.storeMultipleDataToDB(lists).status !== 200) return;
    waiting = [];
    hear(at / inOrder.length);
    await breathe();
  }
}
