import { entities, entityOfStore, storeNames, type EntityStore, type StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { bearsCopy, entriesOf, isOthers, linkedCents, movementOrder } from '../records/facts.ts';
import { openingSideOf } from '../records/money/settlement.ts';
import type { HeldRecord } from '../records/office.ts';
import { keysNamedBy } from '../records/references.ts';
import { codeOf, numberOf } from './fact-tables.ts';
import { keyOf, type BooksFile } from './file.ts';

const linkCode = codeOf('paymentLink');

/** Most that is looked for can be settled. */
const anyRecord = `SELECT 1 FROM open WHERE key = ?1 UNION ALL
  ${entities.map(({ store }) => `SELECT 1 FROM ${store} WHERE key = ?1`).join(' UNION ALL ')} LIMIT 1`;

/** Where an account, a customer, a supplier or a product is named. */
const places = `SELECT store, uuid FROM named WHERE thing = ?1
  UNION ALL SELECT store, uuid FROM entry WHERE account = ?1
  UNION ALL SELECT store, uuid FROM movement WHERE product = ?1 AND sort != ${movementOrder.opening}`;

/** Which record names which other one, what links settle, and what is left of a document or a payment. */
export class FactLinks {
  private merging: readonly (readonly string[])[] | null = null;
  private readonly file: BooksFile;

  constructor(file: BooksFile) {
    this.file = file;
  }

  /** Pairs of accounts or products whose merge isn't complete: what was posted on either belongs to both. */
  private get pairs(): readonly (readonly string[])[] {
    return (this.merging ??= this.file.rows('merges').map(({ pair }) => pair));
  }

  /** Called when a merge begins or is complete, and after a failed transaction. */
  forgetPairs(): void {
    this.merging = null;
  }

  /** The rows of a store that name a record. */
  naming = (store: StoreName, key: string): Row[] => this.counting(store, this.rowsNaming(store, key));

  private rowsNaming(store: StoreName, key: string): Row[] {
    const condition = '_uuid IN (SELECT uuid FROM mention WHERE key = ? AND store = ?)';
    return this.file.rowsBy(store, condition, key, codeOf(store));
  }

  /** All rows that name a record, whatever they are. */
  around = (key: string): HeldRecord[] => {
    const found = this.file.all('SELECT store, uuid FROM mention WHERE key = ?', key) as [number, number][];
    return found.flatMap(([code, uuid]) => {
      const store = storeNames[code];
      const rows = this.counting(store, this.file.rowsBy(store, '_uuid = ?', uuid));
      return rows.map((row) => ({ store: store as EntityStore, row }));
    });
  };

  /** All other records that name an account, a customer, a supplier or a product. */
  holding = (key: string, most?: number): HeldRecord[] =>
    this.placesOf(key, most).flatMap(([store, uuid]) => this.recordAt(store, uuid) ?? []);

  /** Of a damaged one there is only its key. */
  recordAt(store: EntityStore, uuid: number): HeldRecord | undefined {
    const [key] = this.file.one(`SELECT key FROM ${store} WHERE _uuid = ?`, uuid) ?? [];
    const found = this.file.find(store, key as string);
    return found && { store, row: found.row };
  }

  /** Where they stand in the file. */
  placesOf(key: string, most = -1): [EntityStore, number][] {
    const id = numberOf(this.file, key);
    if (id === undefined) return [];
    const found = Map.groupBy(this.file.all(`${places} LIMIT ?2`, id, most) as [number, number][], ([code]) => code);
    return [...found].flatMap(([code, all]) =>
      Array.from(
        new Set(all.map(([, uuid]) => uuid)),
        (uuid) => [storeNames[code] as EntityStore, uuid] as [EntityStore, number],
      ),
    );
  }

  /** Whether any record of some stores names an account, a customer, a supplier or a product. */
  isHeldBy(key: string, stores: readonly StoreName[]): boolean {
    const id = numberOf(this.file, key);
    if (id === undefined) return false;
    const sql = `SELECT 1 FROM (${places}) WHERE store IN (${stores.map(codeOf).join()}) LIMIT 1`;
    return this.file.one(sql, id) !== undefined;
  }

  isNamed(key: string, store: StoreName): boolean {
    return this.file.one('SELECT 1 FROM mention WHERE key = ? AND store = ?', key, codeOf(store)) !== undefined;
  }

  /** What no link has settled of a record. */
  restOf(key: string): number {
    return ((this.file.one('SELECT rest FROM open WHERE key = ?', key)?.[0] as number | undefined) ?? 0) / 100;
  }

  unsettled(store: StoreName, party: string): Row[] {
    const id = numberOf(this.file, party);
    if (id === undefined) return [];
    const open = 'SELECT key FROM open INDEXED BY open_of_party WHERE party = ? AND store = ? AND rest > 0';
    return this.file.rowsBy(store, `key IN (${open})`, id, codeOf(store));
  }

  /**
   * Links count nothing while their document or payment is missing or somebody else's, or the opening balance that they
   * settle is gone or stands on the other side.
   */
  releaseOthers(store: StoreName, before: Row | undefined, after: Row | undefined, touched: Set<string>): void {
    const whose = (row: Row | undefined) =>
      row && String([row['accountOpeningBalance']?.crDrType, ...entriesOf(row).map(({ account }) => account)]);
    const isEnd = store !== 'paymentLink' && entityOfStore(store) && whose(before) !== whose(after);
    const links = isEnd ? this.rowsNaming('paymentLink', keyOf(store, (after ?? before)!)) : [];
    for (const link of store === 'paymentLink' && after ? [after] : links) {
      const isCounted = !this.isMissing(link) && !this.isOfOthers(link);
      // One whose ends are all there at last, and one party's, counts again.
      if (isCounted && store === 'paymentLink') continue;
      const cut = 'INSERT OR REPLACE INTO cut SELECT _uuid, ? FROM paymentLink WHERE key = ?';
      const cents = linkedCents('paymentLink', link);
      if (!isCounted && cents) this.file.run(cut, cents, link['uniqueKeyLink']);
      for (const key of keysNamedBy('paymentLink', link)) touched.add(key);
    }
  }

  /** Whether anything that a link names is not there: deleted elsewhere, or yet to come. */
  private isMissing = (link: Row): boolean => keysNamedBy('paymentLink', link).some((key) => !this.isThere(key));

  /** Whether there is any record with this key. */
  isThere = (key: string): boolean => this.file.one(anyRecord, key) !== undefined;

  /** Whether it joins what was posted on others, or an opening balance that does not stand on its side any more. */
  private isOfOthers(link: Row): boolean {
    const party = link['uniqueKeyClientAccountEntity'];
    const parties = this.pairs.find((pair) => pair.includes(party)) ?? [party];
    // What a record paid by itself belongs to nobody.
    if (!party) return false;
    const side = openingSideOf(link['linkType']);
    const account = side && this.file.find('account', party)?.row;
    if (account && account['accountOpeningBalance']?.crDrType !== side) return true;
    return keysNamedBy('paymentLink', link).some((key) => {
      const code = this.file.one('SELECT store FROM open WHERE key = ?', key)?.[0] as number | undefined;
      // A write-off is open to nobody.
      const end = this.file.find(code === undefined ? 'writeOff' : storeNames[code], key);
      // What was paid at once, as somebody has changed it elsewhere, is nobody's to pay.
      return !end || parties.every((one) => isOthers(end.row, one));
    });
  }

  settle(touched: Set<string>): void {
    const hasCuts = this.hasCuts();
    const isUneven = [...touched].map((key) => this.reckon(key, hasCuts)).some((rest) => rest < 0);
    if (!isUneven && !hasCuts) return;
    this.cutLinks(touched);
    for (const key of touched) this.reckon(key, true);
  }

  private hasCuts = (): boolean => this.file.one('SELECT 1 FROM cut LIMIT 1') !== undefined;

  /** Notes what is left of a record. Answers less than nothing when links claim more than there is. */
  private reckon(key: string, hasCuts: boolean): number {
    const ofKey = `FROM mention WHERE key = ? AND store = ${linkCode}`;
    const [claimed] = this.file.one(`SELECT coalesce(sum(cents), 0) ${ofKey}`, key) as number[];
    const cut = `SELECT coalesce(sum(cents), 0) FROM cut WHERE uuid IN (SELECT uuid ${ofKey})`;
    const settled = claimed - (hasCuts ? (this.file.one(cut, key)![0] as number) : 0);
    const change = 'UPDATE open SET rest = cents - ?2 WHERE key = ?1 AND rest != cents - ?2 RETURNING rest';
    return (this.file.one(change, key, settled)?.[0] as number | undefined) ?? 0;
  }

  /**
   * Of links that claim more than there is those count that were made first, and of the next one what is left at both
   * its ends: every device comes to the same, whatever it heard of first. Adds the records that this concerns.
   */
  private cutLinks(touched: Set<string>): void {
    const { file } = this;
    const links = new Map<number, Row>();
    const left = new Map<string, number>();
    // The other ends are looked at, too: what a link loses here is free there again.
    for (const key of touched) {
      const worth = file.one('SELECT cents FROM open WHERE key = ?', key)?.[0] as number | undefined;
      if (worth !== undefined) left.set(key, worth);
      const named = file.all(
        `SELECT mention.uuid, mention.cents, cut.cents FROM mention LEFT JOIN cut ON cut.uuid = mention.uuid
         WHERE key = ? AND store = ${linkCode}`,
        key,
      ) as [number, number, number | null][];
      const isUneven = named.some(([, , cut]) => cut) || sumOf(named, ([, claimed]) => claimed) > (worth ?? Infinity);
      for (const [uuid] of isUneven ? named : []) {
        if (links.has(uuid)) continue;
        const row = this.linkAt(uuid);
        links.set(uuid, row);
        for (const end of keysNamedBy('paymentLink', row)) touched.add(end);
      }
    }
    const madeFirst = ([, a]: [number, Row], [, b]: [number, Row]) =>
      (a['deviceCreateDate'] ?? 0) - (b['deviceCreateDate'] ?? 0) || (a['uniqueKeyLink'] < b['uniqueKeyLink'] ? -1 : 1);
    for (const [uuid, row] of [...links].sort(madeFirst)) {
      const ends = keysNamedBy('paymentLink', row).filter((key) => left.has(key));
      const claimed = linkedCents('paymentLink', row);
      const most = this.isMissing(row) || this.isOfOthers(row) ? 0 : claimed;
      const counts = Math.max(0, Math.min(most, ...ends.map((key) => left.get(key)!)));
      for (const key of ends) left.set(key, left.get(key)! - counts);
      file.run('DELETE FROM cut WHERE uuid = ?', uuid);
      if (counts < claimed) file.run('INSERT INTO cut VALUES (?, ?)', uuid, claimed - counts);
    }
  }

  /** Of a damaged one what it settles is noted beside it. */
  private linkAt(uuid: number): Row {
    const [row] = this.file.rowsBy('paymentLink', '_uuid = ?', uuid);
    if (row) return row;
    const noted = this.file.all(`SELECT key, cents FROM mention WHERE store = ${linkCode} AND uuid = ?`, uuid);
    const [uniqueKeyLinkWithAccountEntity, uniqueKeyFKPaymentEntity] = noted.map(([key]) => key);
    return { uniqueKeyLinkWithAccountEntity, uniqueKeyFKPaymentEntity, amount: (noted[0][1] as number) / 100 };
  }

  /** Links as they count, which may be less than was written down. */
  private counting(store: StoreName, rows: Row[]): Row[] {
    if (store !== 'paymentLink' || !this.hasCuts()) return rows;
    const cut = 'SELECT cents FROM cut WHERE uuid = (SELECT _uuid FROM paymentLink WHERE key = ?)';
    return rows.map((row) => {
      const cents = this.file.one(cut, row['uniqueKeyLink'])?.[0] as number | undefined;
      return cents ? { ...row, amount: (linkedCents(store, row) - cents) / 100 } : row;
    });
  }

  /** Payments that the records they belong to know nothing of any more. */
  strayPayments(): Row[] {
    const nothing = 'SELECT key FROM open INDEXED BY open_for_nothing WHERE store = ? AND cents = 0';
    return this.file
      .rowsBy('payment', `key IN (${nothing})`, codeOf('payment'))
      .filter((row) => row['amount'] && bearsCopy('payment', row));
  }

  /** The links that count for less than was written down, as they count. */
  cutShort(): Row[] {
    return this.counting('paymentLink', this.file.rowsBy('paymentLink', '_uuid IN (SELECT uuid FROM cut)'));
  }
}
