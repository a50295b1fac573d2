/**
 * Whose edit has given way to a later one. Every record says on which devices it was edited, and when the server took the
 * last edit of each. Where such edits give way they are noted beside, for whoever saves the record next to hand on: a
 * device has not heard of it as long as it has the record from before.
 */
import { hash } from 'node:crypto';
import type { Row } from '../../protocol/rows.ts';

type Edits = Readonly<Record<string, number>>;

/** Whether a record names this device as the one on which it was edited. */
export const isOwn = (editedOn: unknown, device: string): boolean => !!device && editedOn === device;

const editsOf = ({ edits, editedOn, serverUpdatedTime = 0 }: Row): Edits | undefined =>
  editedOn ? { ...edits, [editedOn]: serverUpdatedTime } : edits;

/** An edit as it leaves this device. */
export const signed = (record: Row, device: string): Row => ({
  ...record,
  edits: editsOf(record),
  editedOn: device,
  made: madeOf(record, device),
});

/** No device learns the name of another one. */
export const markOf = (device: string): string => device && hash('sha256', device, 'base64').slice(0, 16);

/** Where a record comes from, and when the server heard of it first, which only the next edit can say. */
const madeOf = ({ made, serverUpdatedTime }: Row, device: string): Row | undefined =>
  made ? { at: serverUpdatedTime, ...made } : serverUpdatedTime ? undefined : { by: markOf(device) };

/** When the server heard of something, and whether it was done on this device; what it has not heard of is the latest. */
export interface Moment {
  time: number;
  isKnown: boolean;
  isOwn: boolean;
}

/** When a record was made. */
export function originOf(record: Row, device: string): Moment {
  const { at = record.serverUpdatedTime, by = '' } = madeOf(record, device) ?? {};
  return { time: at || Infinity, isKnown: !!by, isOwn: !!by && by === markOf(device) };
}

export const latest = <Place extends { row: Row }>(places: readonly Place[], device: string): Place | undefined =>
  places.toSorted((a, b) => originOf(a.row, device).time - originOf(b.row, device).time).at(-1);

/** Whether the last edit of a record that was `known` is in another one of it, which says when the server took each. */
export const isMadeFrom = (record: Row, known: Row): boolean =>
  !!known['editedOn'] && record['edits']?.[known['editedOn']] === known.serverUpdatedTime;

/**
 * Notes that all edits give way that the server has taken after a time; without one it is the last. Who made them may have
 * fetched the record since, and has not heard of it as long as it has this one.
 */
export function yieldedOn(record: Row, after = (record.serverUpdatedTime ?? 0) - 1): Edits {
  const { serverUpdatedTime: present = 0, yieldedOn: noted } = record;
  const giving = Object.entries(editsOf(record) ?? {}).filter(
    ([name, time]) => time > after && !(noted?.[name] >= time),
  );
  return { ...noted, ...Object.fromEntries(giving.map(([name]) => [name, present])) };
}

/**
 * What was noted in an edit that still has to be sent, once a newer record takes the place of the one that it was made
 * from: whoever has saved that one meanwhile had not heard of it.
 */
export function notedSince(base: Row | undefined, edit: Row, newer: Row): Edits {
  const edits = editsOf(newer) ?? {};
  const noted = Object.entries((edit['yieldedOn'] ?? {}) as Edits);
  const since = noted.filter(
    ([name, time]) => base?.['yieldedOn']?.[name] !== time && !(newer['yieldedOn']?.[name] >= edits[name]),
  );
  return Object.fromEntries(since.map(([name]) => [name, newer.serverUpdatedTime ?? 0]));
}

/** Whether an edit that was made on this device has given way since the record was as it is `here`. */
export const hasYielded = ({ yieldedOn = {} }: Row, { serverUpdatedTime: here }: Row, device: string): boolean =>
  !!here && Object.entries(yieldedOn as Edits).some(([name, time]) => here <= time && isOwn(name, device));
