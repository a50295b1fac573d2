import type { FastifyRequest } from 'fastify';
import { decodeHeader, status } from '../protocol/wire.ts';
import { accountById, accountOf, type Account } from './accounts.ts';
import type { Attempts } from './attempts.ts';
import type { Database, Transaction } from './database.ts';
import type { VerifyGoogle } from './google.ts';
import type { SendMail } from './mail.ts';
import type { Content } from './records.ts';
import { Refusal } from './refusal.ts';
import { isPassword } from './secrets.ts';
import { sessionOf, type Session } from './sessions.ts';
import type { Settings } from './settings.ts';

/** What the routes work with. */
export interface Services {
  settings: Settings;
  database: Database;
  attempts: Attempts;
  sendMail: SendMail;
  verifyGoogle: VerifyGoogle;
}

export const headerOf = (request: FastifyRequest, name: string): string => decodeHeader(request.headers, name);

export type SignedInWork = (
  transaction: Transaction,
  session: Session,
  request: FastifyRequest,
) => Promise<Content | void>;

/** Lets in who holds a good token, and does the whole request in one transaction. */
export const signedIn =
  ({ database }: Services, work: SignedInWork) =>
  (request: FastifyRequest): Promise<Content> =>
    database.transaction(async (transaction) => {
      const session = await sessionOf(transaction, headerOf(request, 'accessToken'));
      return { status: status.done, ...(await work(transaction, session, request)) };
    });

/** The account behind a request that has more to do than fits into one transaction. */
export const accountBehind = ({ database }: Services, request: FastifyRequest): Promise<Account> =>
  database.transaction(async (transaction) => {
    const session = await sessionOf(transaction, headerOf(request, 'accessToken'));
    return (await accountById(transaction, session.account))!;
  });

/**
 * Lets nobody guess, neither many times at one account nor at many accounts from one address.
 * What it answers is called when the guess was right.
 */
export function limitGuesses({ attempts }: Services, request: FastifyRequest, email: string): () => void {
  const subjects = [`address ${request.ip}`, `account ${email}`];
  attempts.count(subjects[0], 100);
  attempts.count(subjects[1], 10);
  return () => subjects.forEach((subject) => attempts.forgive(subject));
}

/** The account that the address and the password name; a refusal does not say which of them was wrong. */
export async function provenAccount(
  services: Services,
  request: FastifyRequest,
  email: string,
  password: string,
): Promise<Account> {
  const right = limitGuesses(services, request, email);
  const account = await services.database.transaction((transaction) => accountOf(transaction, email));
  if (!(await isPassword(password, account?.password ?? null))) {
    throw new Refusal(status.wrongLogin, 'The e-mail address or the password is wrong.');
  }
  right();
  return account!;
}
