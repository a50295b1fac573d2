/**
 * When an earlier copy of the data is put in their place, nothing in them says so. Therefore every change leaves a mark,
 * made by chance. Devices hear the last one with each answer and show it with each request: a server that does not know
 * it has lost what it had told them.
 */
import { randomBytes } from 'node:crypto';
import { status } from '../protocol/wire.ts';
import type { Transaction } from './database/database.ts';
import type { Sender } from './records.ts';
import { Refusal } from './refusal.ts';
import { longestAbsence, type Beside, type Session } from './sessions.ts';

/** The time comes first, so that the last mark is the greatest. */
export async function leaveMark(
  transaction: Transaction,
  { organisation, device }: Sender,
  time: number,
): Promise<string> {
  const mark = `${String(time).padStart(15, '0')}-${randomBytes(6).toString('hex')}`;
  const sql = 'INSERT INTO mark (organisation, mark, device) VALUES (?, ?, ?)';
  await transaction.run(sql, organisation, mark, device);
  return mark;
}

export async function lastMark(transaction: Transaction, organisation: number): Promise<string> {
  const last = 'SELECT MAX(mark) AS mark FROM mark WHERE organisation = ?';
  const { mark } = (await transaction.one<{ mark: string | null }>(last, organisation))!;
  return mark ?? leaveMark(transaction, { organisation, device: '' }, 0);
}

/**
 * Devices that know nothing of marks show none. One from before all that are left is known: a device has shown a later
 * one, and then lost what it had heard, or it comes after a very long time. Of a device that was not here by then nobody
 * knows whether its books were copied from elsewhere, or it was forgotten with what it had sent: it is told a later mark.
 */
export async function checkMark(
  transaction: Transaction,
  { organisation, device }: Sender,
  shown: string,
): Promise<void> {
  if (!shown) return;
  const { known, first, copied, metAt } = (await transaction.one<
    Record<'known' | 'first' | 'copied', string | null> & { metAt: number }
  >(
    `SELECT (SELECT mark FROM mark WHERE organisation = ? AND mark = ?) AS known,
       (SELECT MIN(mark) FROM mark WHERE organisation = ?) AS first,
       (SELECT MAX(mark) FROM mark WHERE organisation = ? AND mark < ?) AS copied,
       (SELECT first_seen FROM device WHERE organisation = ? AND uuid = ?) AS "metAt"`,
    ...[organisation, shown, organisation, organisation, shown, organisation, device],
  ))!;
  const isFromBefore = !!first && shown < first;
  if (known || (isFromBefore && metAt <= parseInt(shown))) return;
  const last = isFromBefore ? first : copied;
  throw new Refusal(status.putBack, "An earlier copy of the server's data has been put in their place.", last);
}

/**
 * Whether others have changed nothing since a mark, and the device itself nothing since the one that it has shown: in an
 * older copy of its books its own later changes are missing, too.
 */
export const isLevelSince = (since: string, shown: string): Beside => ({
  sql: `EXISTS (SELECT mark FROM mark WHERE organisation = account.organisation AND mark = ?)
    AND EXISTS (SELECT mark FROM mark WHERE organisation = account.organisation AND mark = ?)
    AND NOT EXISTS (SELECT mark FROM mark WHERE organisation = account.organisation AND mark > ?
      AND (device <> session.device OR mark > ?))`,
  values: [since, shown, since, shown],
});

/**
 * A mark goes when every device has shown a later one, signed in or not: whoever signs in again with one that nobody knows
 * has work that was lost here. Those that know nothing of marks keep none, nor do those that have not come for very long.
 */
export const dropMarks = (transaction: Transaction, { organisation }: Session): Promise<void> =>
  transaction.run(
    `DELETE FROM mark WHERE organisation = ? AND mark < COALESCE(
       (SELECT MIN(mark) FROM device WHERE organisation = ? AND mark <> '' AND last_seen > ?),
       (SELECT MAX(mark) FROM mark WHERE organisation = ?))`,
    ...[organisation, organisation, Date.now() - longestAbsence, organisation],
  );
