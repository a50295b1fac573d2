import { randomInt } from 'node:crypto';
import { status } from '../protocol/wire.ts';
import type { Database, Transaction } from './database/database.ts';
import { lastChange, singleton, type Content } from './records.ts';
import { Refusal, wrongRequest } from './refusal.ts';
import { closeSessions } from './sessions.ts';
import { dropTickets } from './tickets.ts';

export interface Account {
  id: number;
  organisation: number;
  email: string;
  name: string;
  password: string | null;
  verified: number;
  created: number;
  updated: number;
}

export const emailOf = (text: unknown): string =>
  String(text ?? '')
    .trim()
    .toLowerCase();

/** Nothing by which a mail program would read another address, or several, out of it. */
const oneAddress = /^[^\s@<>()[\],;:\\"\p{C}]+@[^\s@<>()[\],;:\\"\p{C}]+$/u;

export function newEmail(given: unknown): string {
  const email = emailOf(given);
  if (email.length > 250 || !oneAddress.test(email)) throw wrongRequest('Please enter a valid e-mail address.');
  return email;
}

export function newPassword(given: string): string {
  if (given.length < 4) throw wrongRequest('The password needs at least 4 characters.');
  return given;
}

export const accountOf = (transaction: Transaction, email: string): Promise<Account | undefined> =>
  transaction.one<Account>('SELECT * FROM account WHERE email = ?', email);

export const accountById = (transaction: Transaction, id: number): Promise<Account | undefined> =>
  transaction.one<Account>('SELECT * FROM account WHERE id = ?', id);

export const wrongLogin = () => new Refusal(status.wrongLogin, 'The e-mail address or the password is wrong.');

/**
 * Does what relies on an account in the turn of its organisation, unless what it was known by has changed since: while
 * one password is being checked, somebody may choose another.
 */
export const relyingOn = <T>(
  database: Database,
  known: Account,
  by: readonly ('email' | 'password')[],
  work: (transaction: Transaction, account: Account) => Promise<T>,
): Promise<T> =>
  database.transaction(async (transaction) => {
    const account = (await accountById(transaction, known.id))!;
    if (by.some((field) => account[field] !== known[field])) throw wrongLogin();
    return work(transaction, account);
  }, known.organisation);

/**
 * Devices tell the books that they hold apart by the organisation's number alone. Were it counted up, the first
 * organisation of another server would find there what this one's first has left.
 */
const newId = (): number => randomInt(1, 2 ** 47);

export const isKnown = async (transaction: Transaction, organisation: number): Promise<boolean> =>
  !!(await transaction.one('SELECT id FROM organisation WHERE id = ?', organisation));

export interface SignUp {
  email: string;
  name: string;
  organisation: string;
  /** As `hashPassword` made it; accounts of a Google address have none. */
  password: string | null;
  verified: boolean;
}

const taken = () => new Refusal(status.taken, 'This e-mail address is already registered.');

/** A new organisation with its first account. */
export async function register(transaction: Transaction, signUp: SignUp): Promise<Account> {
  if (await accountOf(transaction, signUp.email)) throw taken();
  const now = Date.now();
  const organisation = newId();
  await transaction.run(
    'INSERT INTO organisation (id, name, last_change) VALUES (?, ?, 0)',
    organisation,
    signUp.organisation,
  );
  const id = newId();
  await transaction.run(
    `INSERT INTO account (id, organisation, email, name, password, verified, created, updated)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    ...[id, organisation, signUp.email, signUp.name, signUp.password, Number(signUp.verified), now, now],
  );
  return (await accountById(transaction, id))!;
}

/** Signed up from the application itself, which then makes its own first settings. */
const registerSource = 5;

/** The login record: what a device keeps about its account while it is signed in. */
export async function loginInfo(
  transaction: Transaction,
  account: Account,
  device: string,
  token: string,
): Promise<Content> {
  const named = await transaction.one<{ name: string }>(
    'SELECT name FROM organisation WHERE id = ?',
    account.organisation,
  );
  const organization = await singleton(transaction, account.organisation, 'organization');
  const begun = (kind: string) => lastChange(transaction, account.organisation, kind);
  return {
    access_token: token,
    uuid: device,
    registered_email: account.email,
    organization_name: organization?.['org_name'] || named!.name,
    organization,
    registerSource,
    isOnboardingCompleted: (await begun('setting')) > 0 && (await begun('account')) > 0,
    emailVerificationFlag: account.verified,
    user: {
      orgId: account.organisation,
      userId: account.id,
      email: account.email,
      userName: account.name,
      userType: 5,
      emailVerificationFlag: account.verified,
      emailVerificationParam: '',
      createdTime: account.created,
      updatedTime: account.updated,
      serverUpdatedTime: Date.now(),
      accessToken: token,
    },
  };
}

/** Sets a password and signs out every other device, since one of them may be why it was changed. */
export async function setPassword(
  transaction: Transaction,
  account: number,
  password: string | null,
  keepSession = '',
): Promise<void> {
  await transaction.run('UPDATE account SET password = ?, updated = ? WHERE id = ?', password, Date.now(), account);
  await dropTickets(transaction, 'password', account);
  await dropTickets(transaction, 'code', account);
  await closeSessions(transaction, account, keepSession);
}

export const setVerified = (transaction: Transaction, account: number): Promise<void> =>
  transaction.run('UPDATE account SET verified = 1, updated = ? WHERE id = ?', Date.now(), account);

/** Nobody has proven yet that the new address is theirs. */
export async function setEmail(transaction: Transaction, account: number, email: string): Promise<void> {
  const holder = await accountOf(transaction, email);
  if (holder && holder.id !== account) throw taken();
  await transaction.run(
    'UPDATE account SET email = ?, verified = 0, updated = ? WHERE id = ?',
    ...[email, Date.now(), account],
  );
}
