/**
 * What two devices have done apart, each rightly, and is wrong together: an order delivered twice, a number on two
 * invoices. No save can prevent it. It shows when what others did arrives, and whoever came later is told.
 */
import { entityOfStore, type Entity, type EntityStore } from '../../protocol/entities.ts';
import { isUnsent, type Row } from '../../protocol/rows.ts';
import { dayOf } from '../core/days/days.ts';
import { moneyKindOf, moneyKinds, type MoneyKind } from '../core/money/money-kinds.ts';
import { round2 } from '../core/money/rounding.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { deliveryIn, deliveryOf, ordersDeliveredBy } from '../records/documents/deliveries.ts';
import { partyOf } from '../records/documents/document-form.ts';
import { documentKind, documentNames, kindOfStore, returnsOf } from '../records/documents/document-kinds.ts';
import { givenFor, returnedLines, returnsAgainst } from '../records/documents/returned-lines.ts';
import { bearsCopy } from '../records/facts.ts';
import { addressOf } from '../records/money/vouchers.ts';
import { worthOf } from '../records/money/worth.ts';
import { Office } from '../records/office.ts';
import type { Exchange, Place } from './sync-exchange.ts';
import { syncStateOf } from './sync-state.ts';
import { isOwn, originOf } from './yielded.ts';

interface Meeting {
  textKey: string;
  records: [Place, Place];
  /** What counts of the first is not when it was made, but when it was changed last. */
  byChange?: true;
}

/** What has arrived, as it was here before and as it is now. */
interface Arrival extends Place {
  before: Row | undefined;
}

const nameOf = (store: EntityStore) => documentNames.find((name) => documentKind(name).store === store);
const keyOf = ({ store, row }: Place): string => row[entityOfStore(store)!.key];

const latest = (places: readonly Place[], device: string): Place | undefined =>
  places.toSorted((a, b) => originOf(a.row, device).time - originOf(b.row, device).time).at(-1);

/** When a record was changed last, and whether that was here. */
function lastEditOf(row: Row, device: string): ReturnType<typeof originOf> {
  const [time, editedOn] = isUnsent(row) ? [Infinity, device] : [row.serverUpdatedTime ?? 0, row['editedOn']];
  return { time, isKnown: !!editedOn, isOwn: isOwn(editedOn, device) };
}

/** Phones don't tell who has made something, and nobody can tell them. */
function isHeardHere({ records: [{ row: one }, { row: other }], byChange }: Meeting, device: string): boolean {
  const moments = [(byChange ? lastEditOf : originOf)(one, device), originOf(other, device)];
  const [earlier, later] = moments.toSorted((a, b) => a.time - b.time);
  return (later.isKnown ? later : earlier).isOwn;
}

type Finder = (arrival: Arrival, office: Office, exchange: Exchange) => Meeting[];

const sameNumber: Finder = ({ store, row, before }, _, { books }) => {
  const { number: field } = entityOfStore(store)!;
  const number = field && row[field];
  // What cannot be changed keeps its number, and payments that belong to a record are called like it.
  if (!number || before?.[field] === number || !addressOf(store, row, true) || bearsCopy(store, row)) return [];
  return books
    .numbered(store, String(number))
    .map((other) => ({ store, row: other }))
    .filter((other) => keyOf(other) !== keyOf({ store, row }) && !bearsCopy(store, other.row))
    .map((other) => ({ textKey: 'NUMBER_GIVEN_TWICE', records: [{ store, row }, other] }));
};

/** Whether more has come back of an invoice or bill than it says, or from somebody else. */
function isContradicted(store: EntityStore, document: Row, returns: readonly Row[], office: Office): boolean {
  const name = nameOf(store)!;
  const { names, line } = documentKind(name);
  const key = keyOf({ store, row: document });
  const back = returnsOf(name)!;
  const lines = new Map(((document[names.lines] ?? []) as Row[]).map((row) => [row[line.key], row['qty'] as number]));
  const hasLess = [...returnedLines(name, key, office, returns)].some(([at, { qty }]) => qty > (lines.get(at) ?? 0));
  const given = round2(sumOf(returns, (row) => givenFor(key, row, back)));
  const party = partyOf(documentKind(name), document, office);
  const isOthers = (row: Row) => partyOf(documentKind(back), row, office) !== party;
  return hasLess || given > document['amount'] || returns.some(isOthers);
}

const correctedAndReturned: Finder = ({ store, row, before }, office, { device }) => {
  const name = nameOf(store);
  const back = name && returnsOf(name);
  const returns = back ? returnsAgainst(name, keyOf({ store, row }), office) : [];
  if (!before || !returns.length || !isContradicted(store, row, returns, office)) return [];
  if (isContradicted(store, before, returns, office)) return [];
  const places = returns.map((other) => ({ store: documentKind(back!).store, row: other }));
  return [{ textKey: 'CHANGED_AND_RETURNED', records: [{ store, row }, latest(places, device)!], byChange: true }];
};

const returned: Finder = ({ store, row, before }, office, { device }) => {
  const { returns } = kindOfStore(store) ?? {};
  if (!returns) return [];
  const { store: from } = documentKind(returns.kind);
  const documents = [
    row[returns.whole],
    ...((row[returns.mappings] ?? []) as Row[]).map((one) => one[returns.document]),
  ];
  return [...new Set(documents)].flatMap((key): Meeting[] => {
    const document = office.record(from, key);
    if (!document) return [];
    const others = returnsAgainst(returns.kind, key, office).filter(
      (other) => keyOf({ store, row: other }) !== keyOf({ store, row }),
    );
    const isWrong = (...some: Row[]) => isContradicted(from, document, some, office);
    if (!isWrong(row, ...others) || (before && isWrong(before, ...others))) return [];
    const place = { store, row };
    if (isWrong(row))
      return [{ textKey: 'CHANGED_AND_RETURNED', records: [{ store: from, row: document }, place], byChange: true }];
    const other = latest(
      others.map((one) => ({ store, row: one })),
      device,
    )!;
    return [{ textKey: 'RETURNED_TWICE', records: [place, other] }];
  });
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
  if (!account || (before && before['transactionAmount'] === row['transactionAmount'])) return [];
  const first = dayOf(office.settings.bookKeepingStartDate);
  const isShort = (without?: string) => worthOf(account, first, office, without).free < 0;
  const key = keyOf({ store, row });
  if (!isShort() || isShort(key)) return [];
  const others = [...new Set(office.postedOn(account).map(({ record }) => record))]
    .filter((other) => other !== key)
    .flatMap((other) => office.record(store, other) ?? [])
    .map((other) => ({ store, row: other }))
    .filter((other) => takenFrom(other) === account);
  const other = latest(others, device);
  return other ? [{ textKey: 'TAKEN_TWICE', records: [{ store, row }, other] }] : [];
};

const finders = [sameNumber, correctedAndReturned, returned, deliveredTwice, takenTwice];

/** What has arrived of a kind, by its key, as it was here before. */
export type Arrivals = ReadonlyMap<string, Row | undefined>;

/** Tells of what is wrong together now that some records have arrived, if what came later was made here. */
export function tellMeetings(exchange: Exchange, { store, number }: Entity, arrivals: Arrivals): void {
  // Whoever fetches the books anew has been told before.
  if (!number || syncStateOf(exchange).serverTime === undefined) return;
  const { books, device } = exchange;
  const office = new Office(books);
  const told = new Set<string>();
  for (const [key, before] of arrivals) {
    const row = books.row(store, key);
    const found = row ? finders.flatMap((find) => find({ store, row, before }, office, exchange)) : [];
    for (const meeting of found.filter((one) => isHeardHere(one, device))) {
      const name = [meeting.textKey, ...meeting.records.map(keyOf).sort()].join(' ');
      if (told.has(name)) continue;
      told.add(name);
      exchange.tellMet(meeting.textKey, meeting.records);
    }
  }
}
