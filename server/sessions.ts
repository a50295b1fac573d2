import { status } from '../protocol/wire.ts';
import type { Transaction, Value } from './database/database.ts';
import type { Sender } from './records.ts';
import { Refusal, wrongRequest } from './refusal.ts';
import { fingerprint, newSecret } from './secrets.ts';

const day = 24 * 60 * 60 * 1000;
/** How long a token works after each check, and how long an expired one may still be renewed. */
const lifetime = 30 * day;
const renewable = 180 * day;
export const longestAbsence = lifetime + renewable;

export interface Session extends Sender {
  account: number;
  token: string;
  /** When the device was last noted to be here. */
  lastSeen: number;
  /** The answer to what was asked beside it. */
  beside: boolean;
}

/** A question about the books of whoever asks, as SQL, which is answered in the same read. */
export interface Beside {
  sql: string;
  values: readonly Value[];
}

/** Of a clock that stands wrong the books know better: once it is put right, nobody shall have to sign in again. */
async function nextExpiry(transaction: Transaction, account: number): Promise<number> {
  const row = await transaction.one<{ last_change: number }>(
    'SELECT last_change FROM organisation JOIN account ON organisation.id = account.organisation WHERE account.id = ?',
    account,
  );
  return Math.max(Date.now(), row!.last_change) + lifetime;
}

/** Signs a device in and answers its token, which is stored nowhere but on the device. */
export async function openSession(transaction: Transaction, account: number, device: string): Promise<string> {
  const token = newSecret();
  await transaction.run('DELETE FROM session WHERE expires < ?', Date.now() - renewable);
  await transaction.run(
    'INSERT INTO session (token, account, device, expires) VALUES (?, ?, ?, ?)',
    fingerprint(token),
    account,
    device,
    await nextExpiry(transaction, account),
  );
  return token;
}

const ended = () => new Refusal(status.tokenInvalid, 'Please sign in again.');

interface Found extends Omit<Session, 'token' | 'beside'> {
  expires: number;
  beside: number | boolean;
}

async function find(
  transaction: Transaction,
  token: string,
  graceAfterExpiry: number,
  { sql, values }: Beside = { sql: '0', values: [] },
): Promise<Session> {
  const row = await transaction.one<Found>(
    `SELECT session.account, session.device, session.expires, account.organisation, last_seen AS "lastSeen",
       ${sql} AS beside
     FROM session JOIN account ON account.id = session.account
     JOIN device ON device.organisation = account.organisation AND device.uuid = session.device
     WHERE session.token = ?`,
    ...[...values, fingerprint(token)],
  );
  if (!row || row.expires + renewable < Date.now()) throw ended();
  if (row.expires + graceAfterExpiry < Date.now()) throw new Refusal(status.tokenExpired, 'Your session has expired.');
  const { expires, beside, ...session } = row;
  return { ...session, token, beside: !!beside };
}

/** A device may say for which organisation it asks. Then it has to be the one that the token is for. */
export async function sessionOf(
  transaction: Transaction,
  token: string,
  named?: number,
  beside?: Beside,
): Promise<Session> {
  const session = await find(transaction, token, 0, beside);
  if (named && named !== session.organisation) throw wrongRequest('This is for another organisation.');
  return session;
}

/**
 * The same token goes on: a new one would be lost with its reply, and the device, signed out, could
 * not send what it still holds.
 */
export async function renewSession(transaction: Transaction, token: string): Promise<Session> {
  const session = await find(transaction, token, renewable);
  const renewal = 'UPDATE session SET expires = ? WHERE token = ? RETURNING token';
  const expires = await nextExpiry(transaction, session.account);
  // The device may have been signed out in this moment.
  if (!(await transaction.one(renewal, expires, fingerprint(token)))) throw ended();
  return session;
}

export const closeSession = (transaction: Transaction, token: string): Promise<void> =>
  transaction.run('DELETE FROM session WHERE token = ?', fingerprint(token));

/** Signs out every device of an account, or every one but the session that asks for it. */
export const closeSessions = (transaction: Transaction, account: number, except = ''): Promise<void> =>
  transaction.run('DELETE FROM session WHERE account = ? AND token <> ?', account, fingerprint(except));
