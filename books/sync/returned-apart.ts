/** An invoice or bill is changed on one device while its goods come back on another, or come back on both. */
import type { EntityStore } from '../../protocol/entities.ts';
import { isUnsent, type Row } from '../../protocol/rows.ts';
import { round2 } from '../core/money/rounding.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { documentKind, documentNames, kindOfStore, returnsOf } from '../records/documents/document-kinds.ts';
import { givenFor, returnedLines, returnsAgainst } from '../records/documents/returned-lines.ts';
import type { Office } from '../records/office.ts';
import type { StoredBooks } from '../store/stored-books.ts';
import type { Finder, Meeting } from './meeting.ts';
import { keyOf, type Exchange, type Place } from './sync-exchange.ts';
import { standingOf, whoseIs, wrongSince } from './taken-off.ts';
import { latest, originOf, type Moment } from './yielded.ts';

const nameOf = (store: EntityStore) => documentNames.find((name) => documentKind(name).store === store);

/** Whether more has come back of an invoice or bill than it says, or from somebody else. */
export function isContradicted(
  { store, row }: Place,
  returns: readonly Row[],
  office: Office,
  { whose, amount, quantities } = standingOf(store, row),
): boolean {
  const name = nameOf(store)!;
  const key = keyOf({ store, row });
  const back = returnsOf(name)!;
  const hasLess = [...returnedLines(name, key, office, returns)].some(
    ([at, { qty }]) => qty > (quantities.get(at) ?? 0),
  );
  const given = round2(sumOf(returns, (one) => givenFor(key, one, back)));
  return hasLess || given > amount || returns.some((one) => whoseIs(documentKind(back).store, one) !== whose);
}

/** An edit that took something off which others had brought back, or were about to; phones don't tell of theirs. */
function changedSince(
  place: Place,
  returns: readonly Row[],
  office: Office,
  { books, device }: Exchange,
): Moment | undefined {
  const { store, row } = place;
  const back = documentKind(returnsOf(nameOf(store)!)!).store;
  const since = (some: readonly Row[]) =>
    wrongSince(store, row, baseOf(books, place), device, (standing) => isContradicted(place, some, office, standing));
  // A return may have been made another customer's here, too, which others have yet to hear of.
  return since(returns) ?? since(returns.map((one) => baseOf(books, { store: back, row: one }) ?? one));
}

export const baseOf = (books: StoredBooks, { store, row }: Place) =>
  isUnsent(row) ? books.baseOf(store, keyOf({ store, row })) : undefined;

/** Then it is looked at once more: others may have made the same edit before. */
const isToBeSent = ({ time }: Moment) => time === Infinity;

const byOthers: Moment = { time: Infinity, isKnown: false, isOwn: false };

/** Some returns that cannot be right together with their document: single ones, or else all of them. */
function contradicting(place: Place, returns: readonly Row[], office: Office): (readonly Row[])[] {
  const single = returns.filter((one) => isContradicted(place, [one], office)).map((one) => [one]);
  return single.length || !isContradicted(place, returns, office) ? single : [returns];
}

export const correctedAndReturned: Finder = ({ store, row, before, base }, office, exchange) => {
  const name = nameOf(store);
  const back = name && returnsOf(name);
  const place = { store, row };
  const returns = before && back ? returnsAgainst(name, keyOf(place), office) : [];
  if (!before || !back || !returns.length) return [];
  return contradicting(place, returns, office).flatMap((some): Meeting[] => {
    const since = changedSince(place, some, office, exchange);
    if (since && isToBeSent(since)) return [];
    const wasTold = [before, base ?? before].every((version) => {
      const earlier = { store, row: version };
      // What came back of an edit that had yet to come could not fit what stood here.
      return isContradicted(earlier, some, office) && (!since || changedSince(earlier, some, office, exchange));
    });
    if (wasTold) return [];
    const others = some.map((one) => ({ store: documentKind(back).store, row: one }));
    const other = latest(others, exchange.device)!;
    // Whoever did both here had the form's answer.
    if (since?.isOwn && originOf(other.row, exchange.device).isOwn) return [];
    return [{ textKey: 'CHANGED_AND_RETURNED', records: [place, other], since: since ?? byOthers }];
  });
};

export const returned: Finder = ({ store, row, before }, office, exchange) => {
  const { returns } = kindOfStore(store) ?? {};
  if (!returns) return [];
  const { store: from } = documentKind(returns.kind);
  const place = { store, row };
  const documents = [
    row[returns.whole],
    ...((row[returns.mappings] ?? []) as Row[]).map((one) => one[returns.document]),
  ];
  return [...new Set(documents)].flatMap((key): Meeting[] => {
    const document = office.record(from, key);
    if (!document) return [];
    const against = { store: from, row: document };
    const isWrong = (...some: Row[]) => isContradicted(against, some, office);
    const isWrongAlone = isWrong(row);
    const others = isWrongAlone
      ? []
      : returnsAgainst(returns.kind, key, office).filter((other) => keyOf({ store, row: other }) !== keyOf(place));
    if (!isWrong(row, ...others) || (before && isWrong(before, ...others))) return [];
    const since = changedSince(against, [row, ...others], office, exchange);
    if (since ? isToBeSent(since) : isWrongAlone) return [];
    if (since) return [{ textKey: 'CHANGED_AND_RETURNED', records: [against, place], since }];
    const other = latest(
      others.map((one) => ({ store, row: one })),
      exchange.device,
    )!;
    return [{ textKey: 'RETURNED_TWICE', records: [place, other] }];
  });
};
