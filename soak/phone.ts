import { entityOfStore, type EntityStore } from '../protocol/entities.ts';
import { withoutNotes, type Row } from '../protocol/rows.ts';
import { paths, type ReturnedRecord } from '../protocol/wire.ts';
import { ServerClient } from '../books/sync/server-client.ts';
import { isOdd } from './odd-records.ts';
import type { World } from './world.ts';

/** Saves whole records, whatever has become of them since it heard of them, and hands on nothing that it does not know. */
export class Phone {
  private readonly world: World;
  private readonly ask: <Fields>(path: string, body: object) => Promise<Fields>;
  private open: { store: EntityStore; record: Row } | undefined;

  constructor(address: () => string, accessToken: string, world: World) {
    this.world = world;
    this.ask = (path, body) =>
      new ServerClient(address()).request('POST', path, { headers: { accessToken }, body }) as Promise<never>;
  }

  async use(): Promise<void> {
    if (this.open) return this.save();
    const { pick, chance } = this.world;
    const store = pick<EntityStore>(['sale', 'purchase', 'product', 'estimate', 'saleOrder']);
    const { id, entityId, entityName } = entityOfStore(store)!;
    const keys = (await this.ask<Record<string, string[]>>(paths.changes, {}))[id]?.filter((key) => !isOdd(key)) ?? [];
    if (!keys.length) return;
    const reply = await this.ask<Record<string, ReturnedRecord[]>>(paths.records, { [entityId]: [pick(keys)] });
    const [{ uniqueKey, ...record }] = reply[entityName];
    this.open = { store, record: withoutNotes(record) };
    // What was paid of an invoice meanwhile stands in other records, which this one does not look at.
    if (['sale', 'purchase'].includes(store) || chance(0.5)) await this.save();
  }

  private async save(): Promise<void> {
    const { store, record } = this.open!;
    this.open = undefined;
    const { entityName, key } = entityOfStore(store)!;
    const field = ['notes', 'note', 'description'].find((name) => name in record) ?? 'notes';
    this.world.note(`saves ${store} ${record[key]}`, 'phone');
    const text = `${record[field] ?? ''} Phone ${this.world.history.length}.`;
    const changed = { ...record, [field]: text, device_modified_on: Date.now() };
    await this.ask(paths.add, { [entityName]: [changed] });
  }
}
