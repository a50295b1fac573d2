/**
 * What edits have taken off an invoice or bill: goods, money, or whose it is. Something of it may have come back elsewhere
 * meanwhile, and then it matters whose edit that was and when it came, whoever has changed a note since. Every record
 * says so of its last such edits.
 */
import type { StoreName } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { documentKind, documentNames, kindOfStore, returnsOf } from '../records/documents/document-kinds.ts';
import { readable } from '../records/row-shapes.ts';
import { markOf, type Moment } from './yielded.ts';

/** What others can have relied on who took something back. */
export interface Standing {
  /** Not by its key: whoever is named in a record is never deleted. */
  whose: string;
  amount: number;
  quantities: ReadonlyMap<string, number>;
}

interface Taking {
  by: string;
  /** When the server heard of it, which only the next edit can say. */
  at?: number;
  /** As it stood before; of the lines only those of which there was more. */
  whose: string;
  amount: number;
  lines: [key: string, qty: number][];
}

/** Devices that had heard of none of these have been away for very long. */
const most = 10;

const canComeBack = (store: StoreName): boolean =>
  documentNames.some((name) => documentKind(name).store === store && !!returnsOf(name));

export const whoseIs = (store: StoreName, row: Row): string =>
  markOf(String(row[kindOfStore(store)!.parts.client] ?? ''));

export function standingOf(store: StoreName, row: Row): Standing {
  const { names, line } = kindOfStore(store)!;
  const lines = (row[names.lines] ?? []) as Row[];
  return {
    whose: whoseIs(store, row),
    amount: row['amount'],
    quantities: new Map(lines.map((one) => [one[line.key], one['qty']])),
  };
}

function taken(store: StoreName, ...edit: [before: Row, after: Row]): Omit<Taking, 'by'> | undefined {
  const [before, after] = edit.map((row) => standingOf(store, readable(store, row)));
  const lines = [...before.quantities].filter(([key, qty]) => qty > (after.quantities.get(key) ?? 0));
  if (!lines.length && before.amount <= after.amount && before.whose === after.whose) return undefined;
  return { whose: before.whose, amount: before.amount, lines };
}

/** All that is known to have been taken off a record, the last at the end. `base` is what an edit was made from. */
export function takenOff(store: StoreName, record: Row, base: Row | undefined, device: string): Taking[] | undefined {
  if (!canComeBack(store)) return undefined;
  const earlier = ((record['takenOff'] ?? []) as Taking[]).map((one) => ({ at: record.serverUpdatedTime, ...one }));
  const last = base && taken(store, base, record);
  const all = last ? [...earlier, { by: markOf(device), ...last }] : earlier;
  return all.length ? all.slice(-most) : undefined;
}

/** When an invoice or bill came to be wrong, and whether that was here; nothing if none of these edits explains it. */
export function wrongSince(
  store: StoreName,
  record: Row,
  base: Row | undefined,
  device: string,
  isWrong: (standing: Standing) => boolean,
): Moment | undefined {
  let { quantities } = standingOf(store, record);
  for (const { by, at = Infinity, whose, amount, lines } of (
    takenOff(store, record, base, device) ?? []
  ).toReversed()) {
    quantities = new Map([...quantities, ...lines]);
    if (!isWrong({ whose, amount, quantities })) return { time: at, isKnown: true, isOwn: by === markOf(device) };
  }
  return undefined;
}
