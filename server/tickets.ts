import type { Transaction } from './database/database.ts';
import { fingerprint, newSecret } from './secrets.ts';

/** What a mailed link, or a code shown on a signed-in device, allows its holder. */
type Purpose = 'verify' | 'password' | 'code';

const minute = 60_000;
const lifetime: Record<Purpose, number> = { verify: 7 * 24 * 60 * minute, password: 60 * minute, code: 10 * minute };

const ofAddress = 'EXISTS (SELECT id FROM account WHERE id = ticket.account AND email = basis)';
/** What a ticket rests on must still be there: the address that its link was mailed to, or the sign-in that asked for it. */
const stands: Record<Purpose, string> = {
  verify: ofAddress,
  password: ofAddress,
  code: 'EXISTS (SELECT token FROM session WHERE token = basis)',
};

export async function newTicket(
  transaction: Transaction,
  purpose: Purpose,
  account: number,
  basis: string,
  secret = newSecret(),
): Promise<string> {
  await transaction.run('DELETE FROM ticket WHERE expires < ?', Date.now() - lifetime.verify);
  await transaction.run(
    'INSERT INTO ticket (secret, purpose, account, basis, expires) VALUES (?, ?, ?, ?, ?)',
    ...[fingerprint(secret), purpose, account, basis, Date.now() + lifetime[purpose]],
  );
  return secret;
}

/** What works once is gone as soon as it is found: of two who come at the same time, one gets it. */
const find = (purpose: Purpose) =>
  purpose === 'verify'
    ? `SELECT account, expires FROM ticket WHERE secret = ? AND purpose = ? AND ${stands.verify}`
    : `DELETE FROM ticket WHERE secret = ? AND purpose = ? AND ${stands[purpose]} RETURNING account, expires`;

export async function ticketOf(
  transaction: Transaction,
  purpose: Purpose,
  secret: string,
): Promise<{ account: number; expired: boolean } | undefined> {
  const row = await transaction.one<{ account: number; expires: number }>(find(purpose), fingerprint(secret), purpose);
  return row && { account: row.account, expired: row.expires < Date.now() };
}

/** Whose turn it is when the ticket is used. */
export const organisationOf = async (transaction: Transaction, secret: string): Promise<number | undefined> => {
  const sql = 'SELECT organisation FROM ticket JOIN account ON account.id = ticket.account WHERE secret = ?';
  return (await transaction.one<{ organisation: number }>(sql, fingerprint(secret)))?.organisation;
};

export const dropTickets = (transaction: Transaction, purpose: Purpose, account: number): Promise<void> =>
  transaction.run('DELETE FROM ticket WHERE purpose = ? AND account = ?', purpose, account);
