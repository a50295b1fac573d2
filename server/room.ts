import { statfsSync } from 'node:fs';
import type { Transaction } from './database.ts';
import { signedIn, type Services, type SignedInWork } from './doors.ts';
import { Refusal } from './refusal.ts';
import type { Session } from './sessions.ts';

/** In bytes: more than a beginner enters in months, and too little to fill a disk with. */
const mostUnconfirmed = 100_000_000;
/** In bytes: what stays free on the disk, for everything else that this machine does. */
const reserve = 100_000_000;

/**
 * Anybody can sign up with an address that is not theirs. Until it is confirmed, its books may only grow so far. Without
 * mail nobody can confirm theirs: all may grow, and nobody fills the disk.
 */
export async function checkRoom(
  { settings }: Services,
  transaction: Transaction,
  { account, organisation }: Pick<Session, 'account' | 'organisation'>,
): Promise<void> {
  const { bavail, bsize } = statfsSync(settings.dataFolder);
  if (bavail * bsize < reserve) throw new Refusal(507, 'The disk of the server is almost full.');
  if (!settings.smtp) return;
  const row = await transaction.one<{ size: number }>(
    `SELECT (SELECT TOTAL(octet_length(content) + octet_length(arrivals)) FROM record WHERE organisation = ?) +
       (SELECT TOTAL(size) FROM picture WHERE organisation = ?) AS size
     FROM account WHERE id = ? AND NOT verified`,
    organisation,
    organisation,
    account,
  );
  if (row && row.size > mostUnconfirmed) throw new Refusal(507, 'Please verify your e-mail address to store more.');
}

/** As `signedIn`, for what makes the books grow. */
export const storing = (services: Services, work: SignedInWork) =>
  signedIn(services, async (transaction, session, request) => {
    await checkRoom(services, transaction, session);
    return work(transaction, session, request);
  });
