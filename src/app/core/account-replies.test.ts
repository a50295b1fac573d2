/*
 * Checks how a server reply, together with the way of signing in or up, becomes an answer for the
 * screen. Several statuses appear under more than one way, because the way can change the outcome:
 * 1013 with login details lets a sign-up in but refuses a password sign-in.
 */
import { expect, test } from 'vitest';
import { readAccountReply, type SignInWay } from './account-replies.ts';

const login = { access_token: 'token' };

test.each<[SignInWay, object, object]>([
  ['password', { status: 200, login_info: login }, { login }],
  ['code', { status: 1012, login_info: login }, { login }],
  ['password', { status: 1013, login_info: login }, { refusal: 'SOMETHING_WENT_WRONG' }],
  ['sign-up', { status: 1013, login_info: login }, { login }],
  ['password', { status: 200, message: 'No record.' }, { message: 'No record.' }],

  ['password', { status: 401 }, { refusal: 'WRONG_LOGIN', field: 'password' }],
  [
    'code',
    { status: 401, isDeletedAccount: 1, estimatedTimeToDisplay: '3 May' },
    { deleted: 'NOT_YET_DELETED', date: '3 May' },
  ],
  ['sign-up', { status: 401, isDeletedAccount: 1 }, { refusal: 'WRONG_LOGIN' }],
  ['google sign-up', { status: 424, estimatedTimeToDisplay: '3 May' }, { deleted: 'ACC_DELETED', date: '3 May' }],

  ['sign-up', { status: 409, message: 'taken' }, { refusal: 'EMAIL_TAKEN', field: 'email' }],
  ['password', { status: 409, message: 'taken' }, { message: 'taken' }],
  ['google', { status: 2003 }, { refusal: 'GOOGLE_REFUSED' }],
  ['code', { status: 421, message: 'old' }, { refusal: 'CODE_EXPIRED', field: 'code' }],
  ['password', { status: 421, message: 'old' }, { message: 'old' }],
  ['code', { status: 604, message: 'no' }, { refusal: 'ACCOUNT_CANNOT_SIGN_IN' }],
  ['sign-up', { status: 0, httpError: {} }, { refusal: 'NO_INTERNET' }],
  ['sign-up', { status: 500 }, { refusal: 'SOMETHING_WENT_WRONG' }],
])('%s: %j', (way, reply, answer) => {
  // `toMatchObject` compares just the properties a row lists, so an answer that also carries
  // `field: undefined` still passes. A missing field is therefore not proved by leaving it out.
  expect(readAccountReply(reply, way)).toMatchObject(answer);
});
