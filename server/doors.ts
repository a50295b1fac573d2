import type { FastifyRequest } from 'fastify';
import { decodeHeader, status } from '../protocol/wire.ts';
import { accountById, accountOf, wrongLogin, type Account } from './accounts.ts';
import { callerOf, type Attempts } from './attempts.ts';
import type { Database, Transaction } from './database/database.ts';
import { knownDevice, noteSeen } from './devices.ts';
import type { VerifyGoogle } from './google.ts';
import type { SendMail } from './mail.ts';
import { checkMark, lastMark } from './marks.ts';
import type { Content } from './records.ts';
import { isPassword } from './secrets.ts';
import { sessionOf, type Beside, type Session } from './sessions.ts';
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

export const sessionBehind = (transaction: Transaction, request: FastifyRequest, beside?: Beside): Promise<Session> =>
  sessionOf(transaction, headerOf(request, 'accessToken'), Number(headerOf(request, 'orgId')), beside);

/** In bytes: what is read of anybody. */
export const strangersLimit = 100_000;

/** A route for large parts of books. Who sends them is known before they are read: strangers would fill the memory. */
export const forBooks = ({ database }: Services, bodyLimit = 20_000_000) => ({
  bodyLimit,
  onRequest: async (request: FastifyRequest): Promise<void> => {
    const { 'content-length': length, 'transfer-encoding': encoding } = request.headers;
    if (encoding || Number(length) > strangersLimit) await sessionBehind(database, request);
  },
});

/**
 * Does in its organisation's turn what whoever holds a good token may do. It has to be good still when that turn comes:
 * the device may have been signed out meanwhile.
 */
export async function inTurn<T>(
  { database }: Services,
  request: FastifyRequest,
  work: (transaction: Transaction, session: Session) => Promise<T>,
): Promise<T> {
  const { organisation } = await sessionBehind(database, request);
  return database.transaction(
    async (transaction) => work(transaction, await sessionBehind(transaction, request)),
    organisation,
    callerOf(request),
  );
}

export type SignedInWork = (
  transaction: Transaction,
  session: Session,
  request: FastifyRequest,
) => Promise<Content | void>;

/** A route that lets in who holds a good token, and does the whole request in one transaction, in the order of its books. */
export const signedIn = (services: Services, work: SignedInWork) => ({
  ...forBooks(services),
  handler: (request: FastifyRequest): Promise<Content> =>
    inTurn(services, request, async (transaction, session) => {
      const { organisation } = session;
      const shown = headerOf(request, 'mark');
      await checkMark(transaction, session, shown);
      await noteSeen(transaction, session, shown);
      const answer = await work(transaction, session, request);
      return { status: status.done, mark: await lastMark(transaction, organisation), ...answer };
    }),
});

/** The account behind a request that has more to do than fits into one transaction, and the device that it comes from. */
export async function accountBehind(
  { database }: Services,
  request: FastifyRequest,
): Promise<Account & Pick<Session, 'device'>> {
  const { account, device } = await sessionBehind(database, request);
  return { ...(await accountById(database, account))!, device };
}

/**
 * Lets nobody guess, neither many times at one account nor at many accounts from one address. A device that the account
 * knows is counted by itself, so that no stranger keeps its owner out. What it answers is called when the guess was
 * right.
 */
export async function limitGuesses(
  { attempts, database }: Services,
  request: FastifyRequest,
  email: string,
  signedInOn?: string,
): Promise<() => Promise<void>> {
  const device = signedInOn ?? (await knownDevice(database, email, request));
  const caller = callerOf(request);
  const limits: [subject: string, most: number][] = device
    ? [[`device ${device}`, 10]]
    : [
        [`address ${caller}`, 100],
        [`account ${email} from ${caller}`, 10],
        [`account ${email}`, 100],
      ];
  await attempts.countAll(limits);
  return () => attempts.forgive(limits.map(([subject]) => subject));
}

/** The account that the address and the password name; a refusal does not say which of them was wrong. */
export async function provenAccount(
  services: Services,
  request: FastifyRequest,
  email: string,
  password: string,
  signedInOn?: string,
): Promise<Account> {
  const right = await limitGuesses(services, request, email, signedInOn);
  const account = await accountOf(services.database, email);
  if (!(await isPassword(password, account?.password ?? null))) throw wrongLogin();
  await right();
  return account!;
}
