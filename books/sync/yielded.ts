/**
 * Whose edit has given way to a later one. Every record says on which devices it was edited, and when the server took the
 * last edit of each. Where such edits give way they are noted beside, for whoever saves the record next to hand on: a
 * device has not heard of it as long as it has the record from before.
 */
import type { Row } from '../../protocol/rows.ts';

type Edits = Readonly<Record<string, number>>;

/** Whether a record names this device as the one on which it was edited. */
export const isOwn = (editedOn: unknown, device: string): boolean => !!device && editedOn === device;

const editsOf = ({ edits, editedOn, serverUpdatedTime = 0 }: Row): Edits | undefined =>
  editedOn ? { ...edits, [editedOn]: serverUpdatedTime } : edits;

/** An edit as it leaves this device. */
export const signed = (record: Row, device: string): Row => ({ ...record, edits: editsOf(record), editedOn: device });

/** Notes that all edits give way that the server has taken after a time; without one it is the last. */
export function yieldedOn(record: Row, after = (record.serverUpdatedTime ?? 0) - 1): Edits {
  const later = Object.entries(editsOf(record) ?? {}).filter(([, time]) => time > after);
  return { ...record['yieldedOn'], ...Object.fromEntries(later) };
}

/** Whether an edit that was made on this device has given way since the record was as it is `here`. */
export const hasYielded = ({ yieldedOn = {} }: Row, { serverUpdatedTime: here }: Row, device: string): boolean =>
  !!here && Object.entries(yieldedOn as Edits).some(([name, time]) => here <= time && isOwn(name, device));
