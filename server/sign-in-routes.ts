import type { FastifyInstance, FastifyRequest } from 'fastify';
import { paths, status } from '../protocol/wire.ts';
import {
  accountById,
  accountOf,
  emailOf,
  isKnown,
  loginInfo,
  newEmail,
  newPassword,
  register,
  relyingOn,
  setPassword,
  setVerified,
  type Account,
  type SignUp,
} from './accounts.ts';
import { callerOf } from './attempts.ts';
import type { Transaction } from './database/database.ts';
import { deviceOnMachine, rememberDevice } from './devices.ts';
import { headerOf, limitGuesses, provenAccount, signedIn, type Services } from './doors.ts';
import { offerVerification } from './mail-routes.ts';
import type { Content } from './records.ts';
import { Refusal, wrongRequest } from './refusal.ts';
import { fingerprint, hashPassword, newCode } from './secrets.ts';
import { closeSession, openSession, renewSession } from './sessions.ts';
import { dropTickets, newTicket, ticketOf } from './tickets.ts';

const text = { type: 'string', maxLength: 250 };
const object = { type: 'object' };
const deviceBody = { type: 'object', properties: { DeviceUUIDInfo: object } };
const signUpBody = {
  type: 'object',
  required: ['user'],
  properties: {
    DeviceUUIDInfo: object,
    user: {
      type: 'object',
      required: ['email', 'userName', 'pass'],
      properties: { email: text, userName: text, pass: text },
    },
  },
};
const googleBody = {
  type: 'object',
  required: ['access_token', 'provider'],
  properties: {
    access_token: { type: 'string' },
    provider: { const: 'google' },
    endsPassword: { type: 'boolean' },
    DeviceUUIDInfo: object,
    device_info: { type: 'object', properties: { organization_company: text } },
  },
};

function organisationName(given: unknown): string {
  const name = String(given ?? '').trim();
  if (!name) throw wrongRequest('Organisation Name field is required');
  return name;
}

export function signInRoutes(app: FastifyInstance, services: Services): void {
  const { database, settings, verifyGoogle } = services;
  /** Where no mail can be sent, nobody is asked to verify an address. */
  const recordOf: typeof loginInfo = (transaction, account, ...session) =>
    loginInfo(transaction, { ...account, verified: settings.smtp ? account.verified : 1 }, ...session);
  /** Opens the session of an account that proved itself, and answers its login record. */
  const signIn = async (
    transaction: Transaction,
    account: Account,
    request: FastifyRequest,
    known?: string,
  ): Promise<Content> => {
    const device = await rememberDevice(transaction, account.organisation, request, known);
    const token = await openSession(transaction, account.id, device);
    return { status: status.done, login_info: await recordOf(transaction, account, device, token) };
  };
  /** Who has signed up without hearing of it sends the same form again: on the same machine that is a sign-in. */
  const signUp = async (
    request: FastifyRequest,
    details: SignUp,
    isOwner: (known: Account) => Promise<boolean>,
  ): Promise<Content> => {
    try {
      return await database.transaction(async (transaction) =>
        signIn(transaction, await register(transaction, details), request),
      );
    } catch (error) {
      const known = (error as Refusal).status === status.taken && (await accountOf(database, details.email));
      const device = known && (await deviceOnMachine(database, known.organisation, request));
      if (!device || !(await isOwner(known))) throw error;
      return relyingOn(database, known, ['email', 'password'], (transaction, now) =>
        signIn(transaction, now, request, device),
      );
    }
  };

  app.post(`/${paths.register}`, { schema: { body: signUpBody } }, async (request) => {
    const { user } = request.body as { user: Record<string, string> };
    const email = newEmail(user['email']);
    const organisation = organisationName(user['userName']);
    await services.attempts.count(`address ${callerOf(request)}`, 100);
    const password = await hashPassword(newPassword(user['pass']));
    const details = { email, name: organisation, organisation, password, verified: false };
    const answer = await signUp(request, details, () =>
      provenAccount(services, request, email, user['pass']).then(
        () => true,
        (refusal: Refusal) => {
          if (refusal.status === status.wrongLogin) return false;
          throw refusal;
        },
      ),
    );
    return { ...answer, mailSent: await offerVerification(services, request, email) };
  });

  app.post(`/${paths.socialRegister}`, { schema: { body: googleBody } }, async (request) => {
    const body = request.body as { access_token: string; device_info?: Record<string, string> };
    const organisation = organisationName(body.device_info?.['organization_company']);
    const { email, name } = await verifyGoogle(body.access_token);
    const details = { email, name, organisation, password: null, verified: true };
    return signUp(request, details, async (known) => !known.password);
  });

  app.post(`/${paths.login}`, { schema: { body: deviceBody } }, async (request) => {
    const email = emailOf(headerOf(request, 'User-Name'));
    const account = await provenAccount(services, request, email, headerOf(request, 'Password'));
    return relyingOn(database, account, ['email', 'password'], (transaction, now) => signIn(transaction, now, request));
  });

  app.post(`/${paths.socialLogin}`, { schema: { body: googleBody } }, async (request) => {
    const { access_token: token, endsPassword } = request.body as { access_token: string; endsPassword?: boolean };
    const { email } = await verifyGoogle(token);
    const known = await accountOf(database, email);
    if (!known) throw new Refusal(status.unknown, 'This Google account is not registered yet. Please register first.');
    return relyingOn(database, known, ['email'], async (transaction, { id, verified }) => {
      if (!verified) {
        if (endsPassword === false) throw new Refusal(status.endsPassword, 'The password of this account would end.');
        // Whoever signed up with this address never proved that it is theirs; its owner just did.
        await setPassword(transaction, id, null);
        await setVerified(transaction, id);
      }
      return signIn(transaction, (await accountById(transaction, id))!, request);
    });
  });

  /** A signed-in device shows the code; another one signs in with it, once. */
  app.get(
    `/${paths.newCode}`,
    signedIn(services, async (transaction, { account, token }) => {
      const code = newCode();
      await dropTickets(transaction, 'code', account);
      await newTicket(transaction, 'code', account, fingerprint(token), `${account} ${code}`);
      return { uniqueCode: code };
    }),
  );

  app.post(`/${paths.loginWithCode}`, { schema: { body: deviceBody } }, async (request) => {
    const code = headerOf(request, 'uniqueCode').trim().toUpperCase();
    if (!headerOf(request, 'Device-Id')) throw new Refusal(407, 'This device did not say which it is.');
    if (!code) throw new Refusal(415, 'Please enter the code.');
    const email = emailOf(headerOf(request, 'User-Name'));
    const right = await limitGuesses(services, request, email);
    const invalid = () => new Refusal(419, 'The code is not valid.');
    const known = await accountOf(database, email);
    if (!known) throw invalid();
    const answer = await relyingOn(database, known, ['email'], async (transaction, account) => {
      const ticket = await ticketOf(transaction, 'code', `${account.id} ${code}`);
      if (!ticket) throw invalid();
      if (ticket.expired) throw new Refusal(421, 'The code has expired.');
      return signIn(transaction, account, request);
    });
    await right();
    return answer;
  });

  app.post(`/${paths.validateToken}`, { schema: { body: deviceBody } }, (request) =>
    database.transaction(async (transaction) => {
      const asked = Number((request.query as { id?: string }).id) || 0;
      const session = await renewSession(transaction, headerOf(request, 'accessToken')).catch(async (refusal) => {
        if (!(refusal instanceof Refusal) || (await isKnown(transaction, asked))) throw refusal;
        // A device that is refused gives up its login, which may be all that leads to books that are nowhere else.
        throw new Refusal(status.booksUnknown, 'This server does not know these books.');
      });
      if (asked !== session.organisation) throw new Refusal(status.tokenInvalid, 'Please sign in again.');
      await rememberDevice(transaction, session.organisation, request, session.device);
      // It may have been changed on another device.
      const { email } = (await accountById(transaction, session.account))!;
      const known = { access_token: session.token, uuid: session.device, email };
      return { status: status.done, ...known, serverUpdatedTime: Date.now() };
    }),
  );

  app.post(`/${paths.signOut}`, async (request) => {
    await closeSession(database, headerOf(request, 'accessToken'));
    return { status: status.done };
  });

  app.get(
    `/${paths.loginResponse}`,
    signedIn(services, async (transaction, { account, device, token }) => ({
      login_info: await recordOf(transaction, (await accountById(transaction, account))!, device, token),
    })),
  );
}
