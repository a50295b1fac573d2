import { statfsSync } from 'node:fs';
import type { FastifyRequest } from 'fastify';
import type { Transaction } from './database/database.ts';
import { signedIn, type Services, type SignedInWork } from './doors.ts';
import { diskFull, Refusal } from './refusal.ts';
import type { Session } from './sessions.ts';

/** In bytes: more than a beginner enters in months, and too little to fill a disk with. */
const mostUnconfirmed = 100_000_000;
/** In bytes: what stays free on the disk, for everything else that this machine does. */
const reserve = 100_000_000;

/**
 * What each organisation had when it was last looked at, and has sent since, in bytes. Looking takes long where there is
 * much, and holds up the others.
 */
const looks = new Map<number, { time: number; size: number }>();
const lookAgainAfter = 60_000;

async function sizeOf(transaction: Transaction, organisation: number): Promise<number> {
  const row = await transaction.one<{ size: number }>(
    `SELECT (SELECT COALESCE(SUM(octet_length(content) + octet_length(arrivals)), 0) FROM record WHERE organisation = ?) +
       (SELECT COALESCE(SUM(size), 0) FROM picture WHERE organisation = ?) AS size`,
    organisation,
    organisation,
  );
  return row!.size;
}

/**
 * Anybody can sign up with an address that is not theirs. Until it is confirmed, its books may only grow so far. Without
 * mail nobody can confirm theirs: all may grow, and nobody fills the disk.
 */
export async function checkSpace(
  { settings }: Services,
  transaction: Transaction,
  { account, organisation }: Pick<Session, 'account' | 'organisation'>,
  { headers }: FastifyRequest,
): Promise<void> {
  if (!settings.database) {
    const { bavail, bsize } = statfsSync(settings.dataFolder);
    if (bavail * bsize < reserve) throw diskFull();
  }
  if (!settings.smtp) return;
  if (!(await transaction.one('SELECT id FROM account WHERE id = ? AND verified = 0', account))) return;
  let look = looks.get(organisation);
  if (!look || look.time + lookAgainAfter < Date.now()) {
    if (looks.size > 10_000) looks.clear();
    look = { time: Date.now(), size: await sizeOf(transaction, organisation) };
    looks.set(organisation, look);
  }
  if (look.size > mostUnconfirmed) throw new Refusal(507, 'Please verify your e-mail address to store more.');
  // Whoever does not say how much they send may not send often.
  look.size += Number(headers['content-length'] ?? mostUnconfirmed / 10);
}

/** As `signedIn`, for what makes the books grow. */
export const storing = (services: Services, work: SignedInWork) =>
  signedIn(services, async (transaction, session, request) => {
    await checkSpace(services, transaction, session, request);
    return work(transaction, session, request);
  });
