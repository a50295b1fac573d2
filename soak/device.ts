import type { EntityStore } from '../protocol/entities.ts';
import { entityOfStore } from '../protocol/entities.ts';
import type { Row } from '../src/app/store-sync/database.ts';
import { firstData } from '../src/app/store-sync/first-data.ts';
import { LocalBooks } from '../src/app/store-sync/local-books.ts';
import { SyncRun, type SyncEnd } from '../src/app/store-sync/sync-run.ts';
import type { TestServer } from './test-server.ts';

/** What one edit made of a record or a setting, and what it found there. */
export interface Edit {
  id: string;
  key: string;
  on: string | undefined;
}

const kinds = ['sale', 'product', 'payment', 'account'] as const;
let databases = 0;

/** One user at one device, with a local database of its own. */
export class Device {
  readonly name: string;
  readonly edits: Edit[] = [];
  /** What was done last here to each record: an edit, or a deletion. */
  readonly last: Map<string, string>;
  readonly numbers: string[];
  books!: LocalBooks;
  private run!: SyncRun;
  private readonly server: TestServer;
  private readonly random: () => number;
  private readonly uuid: string;
  private readonly database: string;

  /** With `beside`, a second window at the same device. */
  constructor(name: string, server: TestServer, random: () => number, beside?: Device) {
    this.name = name;
    this.server = server;
    this.random = random;
    this.uuid = beside?.uuid ?? name;
    this.database = beside?.database ?? `soak-${process.pid}-${databases++}`;
    this.last = beside?.last ?? new Map();
    this.numbers = beside?.numbers ?? [];
  }

  async open(): Promise<void> {
    const { access_token: accessToken, user } = await this.server.signIn(this.uuid);
    this.books = await LocalBooks.open(this.database);
    await this.books.load(user.orgId);
    this.run = new SyncRun({
      books: this.books,
      client: this.server.client(),
      orgId: user.orgId,
      accessToken,
      firstData: () => firstData(user.orgId, user.createdTime),
      patience: 20,
    });
  }

  /** The window goes away, whatever it was doing. */
  close(): void {
    this.run.cancel();
    this.books.close();
  }

  sync(): Promise<SyncEnd> {
    return this.run.syncData();
  }

  /** One of the list, mostly of its first few, so that the devices often meet at one record. */
  private pick<T>(list: readonly T[]): T | undefined {
    const reach = this.random() < 0.7 ? Math.min(list.length, 4) : list.length;
    return list[Math.floor(this.random() * reach)];
  }

  private edit(key: string, on: string | undefined): string {
    const id = `${this.name}-${this.edits.length}`;
    this.edits.push({ id, key, on });
    this.last.set(key, id);
    return id;
  }

  /** A sale with its payment; its number comes from the series. */
  async sell(): Promise<void> {
    const key = `sale-${this.name}-${this.edits.length}`;
    const [sale, payment] = [this.edit(key, undefined), this.edit(`payment-${key}`, undefined)];
    const amount = Math.ceil(this.random() * 1000);
    const mark = { syncFlag: 1, serverUpdatedTime: 0, amount };
    const saved = await this.books.storeMultipleDataToDB((numbers) => ({
      saleList: [
        {
          ...mark,
          uniqueKeySales: key,
          uniqueKeyFKClient: 'client',
          salesFormatNumber: numbers.take('sale'),
          edit: sale,
          ledgerEntity: { uniqueKeyLedger: `ledger-${key}`, amount },
        },
      ],
      paymentList: [
        {
          ...mark,
          uniqueKeyPayment: `payment-${key}`,
          edit: payment,
          ledgerEntity: { uniqueKeyLedger: `ledger-payment-${key}`, amount },
        },
      ],
    }));
    if (saved.status !== 200) throw saved.error;
    this.numbers.push(saved.data['saleList'][0]['salesFormatNumber']);
  }

  async addProduct(): Promise<void> {
    const key = `product-${this.name}-${this.edits.length}`;
    await this.store('product', { uniqueKeyProduct: key, productName: 'Tea', syncFlag: 1, serverUpdatedTime: 0 });
  }

  async change(): Promise<void> {
    const store = this.pick(kinds)!;
    const row = this.pick(this.books.rows(store));
    if (row)
      await this.store(store, {
        ...row,
        amount: Math.ceil(this.random() * 1000),
        syncFlag: row.syncFlag === 1 ? 1 : 2,
      });
  }

  private async store(store: EntityStore, row: Row): Promise<void> {
    const { key, entityName } = entityOfStore(store)!;
    const edit = this.edit(row[key], row['edit']);
    const saved = await this.books.storeMultipleDataToDB({ [entityName]: [{ ...row, edit }] });
    if (saved.status !== 200) throw saved.error;
  }

  async delete(): Promise<void> {
    const store = this.pick(kinds)!;
    const { key, entityId } = entityOfStore(store)!;
    const row = this.pick(this.books.rows(store));
    // Books without any of the accounts that belong to them would get these again.
    if (!row || row['systemAccountKey']) return;
    this.last.set(row[key], 'deleted');
    const deleted = await this.books.deleteMultipleDataToDB({ [entityId]: [row[key]] });
    if (deleted.status !== 200) throw deleted.error;
  }

  /** One choice on a settings page, which writes its own key onto the freshly read row. */
  async choose(): Promise<void> {
    const name = `choice${Math.floor(this.random() * 5)}`;
    const saved = await this.books.write(['setting'], async (draft) => {
      const row = await draft.singleton('setting');
      if (row) {
        const settings = JSON.parse(row['deviceSettings']);
        settings[name] = this.edit(`setting ${name}`, settings[name]);
        await draft.put('setting', { ...row, deviceSettings: JSON.stringify(settings), syncFlag: 1 });
      }
      return { status: 200 };
    });
    if (saved.status !== 200) throw (saved as { error: unknown }).error;
  }

  /** Another prefix for invoices; their number goes on. */
  async renumber(): Promise<void> {
    const saved = await this.books.write(['transactionNo'], async (draft) => {
      const row = await draft.singleton('transactionNo');
      if (row) {
        const numbering = {
          ...JSON.parse(row['formatNameSettings']),
          saleFormatName: this.pick(['INV-', 'A/', '26-']),
        };
        await draft.put('transactionNo', { ...row, formatNameSettings: JSON.stringify(numbering), syncFlag: 1 });
      }
      return { status: 200 };
    });
    if (saved.status !== 200) throw (saved as { error: unknown }).error;
  }
}
