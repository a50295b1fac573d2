import type { EntityStore, SingletonStore, StoreName } from '../../protocol/entities.ts';
import type { KeyLists, RecordLists, Row } from '../../protocol/rows.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { dayNumber } from '../core/days/days.ts';
import type { NumberTaker } from '../core/settings/numbering.ts';
import { readDeviceSettings, type DeviceSettings } from '../core/settings/settings.ts';
import type { EntryFact } from './facts.ts';
import type { RecordOf, RecordStore } from './record-types.ts';
import { Links } from './money/settlement.ts';

export interface HeldRecord {
  store: EntityStore;
  row: Row;
}

/** A line of a voucher on an account, and the record that bears the voucher. */
export type PostedOn = Pick<EntryFact, 'day' | 'side' | 'cents'> & { record: string };

/** Books to look things up in: a whole organisation's, or what is known around one document. */
export interface ReadableBooks {
  readonly orgId: number | null;
  /** All rows of a store. */
  rows(store: StoreName): readonly Row[];
  row(store: StoreName, key: string): Row | undefined;
  /** The organisation's one row of a settings store. */
  singleton(store: SingletonStore): Row | undefined;
  /** The rows of a store that name another record: a payment's links, an invoice's returns. */
  naming(store: StoreName, key: string): readonly Row[];
  /** What a customer or supplier has not settled, or not used, to the end. */
  unsettled(store: StoreName, party: string): readonly Row[];
  /** What was posted on an account. */
  postedOn(account: string): readonly PostedOn[];
  /** Every other record that names an account, a customer, a supplier or a product, or `most` places where one does. */
  holding(key: string, most?: number): readonly HeldRecord[];
}

/** The two halves of one save: records, numbered while it runs, and what goes with their old state. */
export interface Saving {
  lists: (numbers: NumberTaker) => RecordLists;
  remove: KeyLists;
}

/** Lists of the same name become one. */
export function joinedLists<Lists extends Record<string, readonly unknown[] | undefined>>(
  all: readonly Lists[],
): Lists {
  const joined: Record<string, unknown[]> = {};
  for (const lists of all) {
    for (const [list, rows = []] of Object.entries(lists)) (joined[list] ??= []).push(...rows);
  }
  return joined as unknown as Lists;
}

/** Several savings that are stored together or not at all. */
export const together = (made: readonly Saving[]): Saving => ({
  lists: (numbers) => joinedLists(made.map(({ lists }) => lists(numbers))),
  remove: joinedLists(made.map(({ remove }) => remove)),
});

/** Every answer of the books and every save makes an office; their settings are mostly those of the one before. */
let lastRead: { stored: unknown; settings: DeviceSettings } | null = null;

function settingsOf(books: Pick<ReadableBooks, 'singleton'>): DeviceSettings {
  const stored = books.singleton('setting')?.deviceSettings;
  if (!lastRead || lastRead.stored !== stored) lastRead = { stored, settings: readDeviceSettings(stored) };
  return lastRead.settings;
}

/** Whether payments are linked to the documents that they settle, instead of counting for the party as a whole. */
const areLinked = ({ invoicePaymentTracking }: DeviceSettings): boolean => invoicePaymentTracking === 1;
export const linksPayments = (books: Pick<ReadableBooks, 'singleton'>): boolean => areLinked(settingsOf(books));

/** The books as they stand when a record is made: its organisation, the settings, the other records. */
export class Office {
  readonly orgId: number;
  readonly settings: DeviceSettings;
  readonly books: ReadableBooks;
  private clients: ReadonlyMap<string, Account> | null = null;
  private lastMoment = 0;

  constructor(books: ReadableBooks) {
    this.books = books;
    this.orgId = books.orgId!;
    this.settings = settingsOf(books);
  }

  get linksPayments(): boolean {
    return areLinked(this.settings);
  }

  rows<S extends RecordStore>(store: S): readonly RecordOf<S>[] {
    return this.books.rows(store) as readonly unknown[] as readonly RecordOf<S>[];
  }

  row<S extends RecordStore>(store: S, key: string | null | undefined): RecordOf<S> | undefined {
    return key ? (this.books.row(store, key) as unknown as RecordOf<S> | undefined) : undefined;
  }

  naming<S extends RecordStore>(store: S, key: string): readonly RecordOf<S>[] {
    return this.books.naming(store, key) as readonly unknown[] as readonly RecordOf<S>[];
  }

  /** For whoever reads the names of the fields from the record's kind. */
  record = (store: StoreName, key: string | null | undefined): Row | undefined =>
    key ? this.books.row(store, key) : undefined;
  recordsNaming = (store: StoreName, key: string): readonly Row[] => this.books.naming(store, key);

  unsettled<S extends RecordStore>(store: S, party: string): readonly RecordOf<S>[] {
    const rows = this.books.unsettled(store, party).filter((row) => !this.isOlder(row));
    return rows as readonly unknown[] as readonly RecordOf<S>[];
  }

  /** What is older than the books neither pays nor is paid: the opening balances say it. */
  isOlder = ({ dateOfPayment, createDate, createdDate, ledgerEntity }: Row): boolean =>
    dayNumber(dateOfPayment ?? createDate ?? createdDate ?? ledgerEntity?.createDate) <
    dayNumber(this.settings.bookKeepingStartDate);

  postedOn = (account: string): readonly PostedOn[] => this.books.postedOn(account);

  holding = (key: string, most?: number): readonly HeldRecord[] => this.books.holding(key, most);

  /** Now, and for nothing else that is saved with it: every device sees by it what came first. */
  ownMoment = (): number => (this.lastMoment = Math.max(Date.now(), this.lastMoment + 1));

  /** The links of some records, on either end, without those that are to go. */
  linksOf(records: readonly string[], without: readonly string[] = []): Links {
    const links = records.flatMap((key) => this.naming('paymentLink', key));
    const byKey = new Map(links.map((link) => [link.uniqueKeyLink, link]));
    for (const key of without) byKey.delete(key);
    return new Links([...byKey.values()]);
  }

  account(key: string | null | undefined): Account | undefined {
    return this.row('account', key);
  }

  /** The account of a customer or supplier, by the key under which orders and payments know them. */
  accountOfClient(client: string | null | undefined): Account | undefined {
    // Of accounts that share a client the first counts.
    this.clients ??= new Map(
      this.rows('account')
        .toReversed()
        .map((row) => [row.uniqueKeyFKOtherTable, row]),
    );
    return client ? this.clients.get(client) : undefined;
  }

  /** The built-in account with this code, which may have been renamed. */
  systemAccount(code: string): string | undefined {
    return this.rows('account').find((account) => account.systemAccountKey === code)?.uniqueKeyOfAccount;
  }
}

/** A stored record of which only a few fields change. */
export const changed = <T extends object>(record: T, changes: Partial<T> = {}): T => ({
  ...record,
  ...changes,
  syncFlag: 2,
  device_modified_on: Date.now(),
});

/** What every record carries beside its own fields. */
export const envelope = (office: Office, stored?: { serverUpdatedTime: number }) => ({
  orgId: office.orgId,
  syncFlag: stored ? 2 : 1,
  serverUpdatedTime: stored?.serverUpdatedTime ?? 0,
  device_modified_on: Date.now(),
  enable: 0,
  version: 1,
  _id: null,
  processed_flag: 1,
  documentId: null,
});
