/** What the server's answers to sign-ins and sign-ups mean, for every screen that asks. */
import { status } from '../../../protocol/wire.ts';

export type SignInWay = 'password' | 'google' | 'code' | 'sign-up' | 'google sign-up';

/** Which field a refusal is about, so that it can stand there. */
export type RefusedField = 'email' | 'password' | 'code';

export interface AccountReply<LoginInfo> {
  status?: number;
  message?: string;
  /** Whether the mail that belongs to the answer has left; one that has not may still do so. */
  mailSent?: boolean;
  login_info?: LoginInfo;
  isDeletedAccount?: number;
  /** The day on which a deleted account is gone for good. */
  estimatedTimeToDisplay?: string;
}

/** A refusal is the key of a text, or the server's own words. */
export type AccountAnswer<LoginInfo> =
  | { login: LoginInfo }
  | { deleted: 'ACC_DELETED' | 'NOT_YET_DELETED'; date: string }
  | { refusal: string; field?: RefusedField }
  | { message: string };

const signIns: readonly SignInWay[] = ['password', 'google', 'code'];
const signUps: readonly SignInWay[] = ['sign-up', 'google sign-up'];

/** The first row that fits decides. */
const refusals: readonly [status: number, ways: readonly SignInWay[], refusal: string, field?: RefusedField][] = [
  [0, [...signIns, ...signUps], 'NO_INTERNET'],
  [status.wrongLogin, ['code'], 'WRONG_LOGIN', 'code'],
  [status.wrongLogin, ['password'], 'WRONG_LOGIN', 'password'],
  [status.wrongLogin, ['google', ...signUps], 'WRONG_LOGIN'],
  [status.taken, ['sign-up'], 'EMAIL_TAKEN', 'email'],
  [status.taken, ['google sign-up'], 'GOOGLE_EMAIL_TAKEN'],
  [status.googleRefused, ['google'], 'GOOGLE_REFUSED'],
  [status.googleRefused, ['google sign-up'], 'WRONG_LOGIN'],
  [600, ['code'], 'UNKNOWN_EMAIL', 'email'],
  [419, ['code'], 'WRONG_CODE', 'code'],
  [421, ['code'], 'CODE_EXPIRED', 'code'],
  [407, ['code'], 'DEVICE_UNKNOWN'],
  [415, ['code'], 'CODE_MISSING', 'code'],
  [603, signIns, 'ACCOUNT_CANNOT_SIGN_IN'],
  [604, signIns, 'ACCOUNT_CANNOT_SIGN_IN'],
  [605, signIns, 'ACCOUNT_CANNOT_SIGN_IN'],
];

/** What these mean whatever was asked. */
const refusedAnyway: Readonly<Record<number, string>> = {
  0: 'NO_INTERNET',
  [status.unknown]: 'UNKNOWN_EMAIL',
  [status.taken]: 'EMAIL_TAKEN',
  [status.alreadyVerified]: 'EMAIL_IS_ALREADY_VERIFIED',
  [status.addressRefused]: 'EMAIL_ADDRESS_REFUSED',
  429: 'TOO_MANY_ATTEMPTS',
  503: 'SERVER_CANNOT_NOW',
};
export const refusalOf = (reply: { status?: number }): string | undefined => refusedAnyway[reply.status ?? -1];

export function readAccountReply<LoginInfo>(reply: AccountReply<LoginInfo>, way: SignInWay): AccountAnswer<LoginInfo> {
  const success: readonly unknown[] = [
    status.done,
    status.doneKnown,
    ...(signUps.includes(way) ? [status.doneVerified] : []),
  ];
  if (success.includes(reply.status) && reply.login_info) return { login: reply.login_info };

  const date = reply.estimatedTimeToDisplay ?? '';
  if (reply.status === status.accountDeleted) return { deleted: 'ACC_DELETED', date };
  const waits = reply.status === status.wrongLogin && reply.isDeletedAccount === 1;
  if (waits && signIns.includes(way)) return { deleted: 'NOT_YET_DELETED', date };

  const row = refusals.find(([code, ways]) => code === reply.status && ways.includes(way));
  if (row) return { refusal: row[2], field: row[3] };
  return reply.message ? { message: reply.message } : { refusal: 'SOMETHING_WENT_WRONG' };
}
