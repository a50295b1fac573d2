/**
 * What two devices have done apart, each rightly, and is wrong together: an order delivered twice, a number on two
 * invoices. No save can prevent it. It shows when what others did arrives, and whoever came later is told.
 */
import { entityOfStore, type Entity, type EntityStore } from '../../protocol/entities.ts';
import { dayOf } from '../core/days/days.ts';
import { moneyKindOf, moneyKinds, type MoneyKind } from '../core/money/money-kinds.ts';
import { round2 } from '../core/money/rounding.ts';
import { deliveryIn, deliveryOf, ordersDeliveredBy } from '../records/documents/deliveries.ts';
import { kindOfStore } from '../records/documents/document-kinds.ts';
import { bearsCopy } from '../records/facts.ts';
import { accountWorth } from '../records/money/worth.ts';
import { Office } from '../records/office.ts';
import type { Earlier, Finder, Meeting } from './meeting.ts';
import { baseOf, correctedAndReturned, returned } from './returned-apart.ts';
import { isOpened, keyOf, type Exchange, type Place } from './sync-exchange.ts';
import { syncStateOf } from './sync-state.ts';
import { latest, originOf } from './yielded.ts';

/** Phones don't tell who has made something, and nobody can tell them. */
function isHeardHere({ records: [{ row: one }, { row: other }], since }: Meeting, device: string): boolean {
  const moments = [since ?? originOf(one, device), originOf(other, device)];
  const [earlier, later] = moments.toSorted((a, b) => a.time - b.time);
  return (later.isKnown ? later : earlier).isOwn;
}

const sameNumber: Finder = ({ store, row, before }, _, { books }) => {
  const { number: field } = entityOfStore(store)!;
  const number = field && row[field];
  if (!number || before?.[field] === number || !isOpened(store, row)) return [];
  return books
    .numbered(store, String(number))
    .map((other) => ({ store, row: other }))
    .filter((other) => keyOf(other) !== keyOf({ store, row }) && !bearsCopy(store, other.row))
    .map((other) => ({ textKey: 'NUMBER_GIVEN_TWICE', records: [{ store, row }, other] }));
};

/** What a document delivers of orders arrives before it. */
const deliveredTwice: Finder = ({ store, row, before }, office, { device }) => {
  const { mapping } = kindOfStore(store) ?? {};
  const key = keyOf({ store, row });
  const own = mapping ? office.recordsNaming(mapping.store, key) : [];
  if (before || !mapping || !own.length) return [];
  return own.flatMap((part) =>
    ordersDeliveredBy(mapping.store, part).flatMap(({ store: orders, key: orderKey }): Meeting[] => {
      const order = office.record(orders, orderKey);
      const naming = (from: EntityStore) => office.recordsNaming(from, orderKey);
      const line =
        order &&
        deliveryOf(orders, order, naming).lines.find(
          (one) => one.line[kindOfStore(orders)!.line.key] === part['uniqueOrderLineItemId'],
        );
      if (!line || line.qty >= 0) return [];
      const others = naming(mapping.store)
        .filter((one) => one['uniqueOrderLineItemId'] === part['uniqueOrderLineItemId'])
        .map((one) => deliveryIn(mapping.store, one)!.key)
        .filter((other) => other !== key)
        .flatMap((other) => office.record(store, other) ?? []);
      const other = latest(
        others.map((one) => ({ store, row: one })),
        device,
      );
      return other ? [{ textKey: 'DELIVERED_TWICE', records: [{ store, row }, other] }] : [];
    }),
  );
};

/** What takes off an account no more than that is worth: a deposit comes back once. */
function takenFrom({ store, row }: Place): string | undefined {
  const name = store === 'capitalTransaction' ? moneyKindOf(row['capitalTransactionType']) : undefined;
  return name && (moneyKinds[name] as MoneyKind).limitKey ? row['uniqueKeyAccountOne'] : undefined;
}

const takenTwice: Finder = ({ store, row, before }, office, { device }) => {
  const account = takenFrom({ store, row });
  const hasTaken = before && takenFrom({ store, row: before }) === account;
  const more = hasTaken && row['transactionAmount'] - before['transactionAmount'];
  if (!account || more === 0) return [];
  const first = dayOf(office.settings.bookKeepingStartDate);
  const { free } = accountWorth(account, first, office);
  const key = keyOf({ store, row });
  // Where it was too much before, somebody has been told.
  const wasShort = more && round2(free + more) < 0;
  if (free >= 0 || wasShort || accountWorth(account, first, office, key).free < 0) return [];
  const others = [...new Set(office.postedOn(account).map(({ record }) => record))]
    .filter((other) => other !== key)
    .flatMap((other) => office.record(store, other) ?? [])
    .map((other) => ({ store, row: other }))
    .filter((other) => takenFrom(other) === account);
  const other = latest(others, device);
  return other ? [{ textKey: 'TAKEN_TWICE', records: [{ store, row }, other] }] : [];
};

const finders = [sameNumber, correctedAndReturned, returned, deliveredTwice, takenTwice];

/** What arrives of a kind, by its key. */
export type Arrivals = ReadonlyMap<string, Earlier | undefined>;

export const arrivalsOf = ({ books }: Exchange, { store }: Entity, keys: readonly string[]): Arrivals =>
  new Map(
    keys.map((key) => {
      const before = books.row(store, key);
      return [key, { before, base: before && baseOf(books, { store, row: before }) }];
    }),
  );

/** Tells of what is wrong together now that some records have arrived, if what came later was made here. */
export function tellMeetings(exchange: Exchange, { store, number }: Entity, arrivals: Arrivals): void {
  // Whoever fetches the books anew has been told before.
  if (!number || syncStateOf(exchange).serverTime === undefined) return;
  const { books, device } = exchange;
  const office = new Office(books);
  const told = new Set<string>();
  for (const [key, here] of arrivals) {
    const row = books.row(store, key);
    const found = row ? finders.flatMap((find) => find({ store, row, ...here }, office, exchange)) : [];
    for (const meeting of found.filter((one) => isHeardHere(one, device))) {
      const name = [meeting.textKey, ...meeting.records.map(keyOf).sort()].join(' ');
      if (told.has(name)) continue;
      told.add(name);
      exchange.tellMet(meeting.textKey, meeting.records);
    }
  }
}
