import type { FastifyInstance, FastifyRequest } from 'fastify';
import { paths, status, type Reply } from '../protocol/wire.ts';
import {
  accountOf,
  emailOf,
  newEmail,
  newPassword,
  relyingOn,
  setEmail,
  setPassword,
  setVerified,
  type Account,
} from './accounts.ts';
import { callerOf } from './attempts.ts';
import type { Transaction } from './database/database.ts';
import { accountBehind, headerOf, provenAccount, sessionBehind, type Services } from './doors.ts';
import { hasLeft, noMail } from './mail.ts';
import { messagePage, passwordPage } from './pages.ts';
import { Refusal, wrongRequest } from './refusal.ts';
import { hashPassword } from './secrets.ts';
import { newTicket, organisationOf, ticketOf } from './tickets.ts';
import { languageFor, wordsIn } from './words.ts';

const linkPaths = { verify: '/verify-email', password: '/reset-password' } as const;

/** Makes a link that does one thing for one account, and mails it to its address; answers whether the mail has left. */
async function sendLink(
  { attempts, database, settings, sendMail }: Services,
  request: FastifyRequest,
  purpose: keyof typeof linkPaths,
  email: string,
  subjectKey: string,
  textKey: string,
): Promise<boolean> {
  if (!settings.smtp) throw noMail();
  if (!email) throw wrongRequest('The e-mail address is missing.');
  const caller = callerOf(request);
  await attempts.countAll([
    [`mails for ${caller}`, 50],
    [`mail ${email} for ${caller}`, 5],
  ]);
  const ticket = await database.transaction(async (transaction) => {
    const account = await accountOf(transaction, email);
    if (!account) throw new Refusal(status.unknown, 'This e-mail address is not registered.');
    if (purpose === 'verify' && account.verified) {
      throw new Refusal(status.alreadyVerified, 'This e-mail address is already verified.');
    }
    return newTicket(transaction, purpose, account.id, email);
  });
  const link = `${settings.publicAddress}${linkPaths[purpose]}?ticket=${ticket}`;
  const words = wordsIn(languageFor(request));
  const text = [words(textKey), link, words('MAIL_NOT_ASKED_FOR')].join('\n\n');
  return hasLeft(sendMail({ to: email, subject: words(subjectKey), text }));
}

const sendVerification = (services: Services, request: FastifyRequest, email: string): Promise<boolean> =>
  sendLink(services, request, 'verify', email, 'MAIL_TO_VERIFY', 'OPEN_LINK_TO_VERIFY');

/** For what is done whatever becomes of the mail: another one can be asked for. */
export const offerVerification = (services: Services, request: FastifyRequest, email: string): Promise<boolean> =>
  sendVerification(services, request, email).catch(() => false);

const outcome = (mailSent: boolean, message: string) => ({
  status: status.done,
  mailSent,
  message: mailSent ? message : 'The e-mail has not left yet.',
});

const outdated = ['LINK_IS_OUTDATED', 'ASK_FOR_ANOTHER_LINK'] as const;
const passwordForm = {
  type: 'object',
  properties: { ticket: { type: 'string' }, password: { type: 'string' }, repeated: { type: 'string' } },
};
const secretIn = (query: unknown): string => String((query as { ticket?: unknown }).ticket ?? '');

export function mailRoutes(app: FastifyInstance, services: Services): void {
  const { database } = services;

  /** Changes an account whose owner is signed in and has shown the password once more. */
  const change = (
    request: FastifyRequest,
    proven: Account,
    work: (transaction: Transaction, account: Account) => Promise<void>,
  ) =>
    relyingOn(database, proven, ['email', 'password'], async (transaction, account) => {
      await sessionBehind(transaction, request);
      await work(transaction, account);
    });

  /** Does what a mailed link allows; answers whether it still did. */
  const followLink = async (
    purpose: keyof typeof linkPaths,
    secret: string,
    work: (transaction: Transaction, account: number) => Promise<void>,
  ) =>
    database.transaction(
      async (transaction) => {
        const ticket = await ticketOf(transaction, purpose, secret);
        if (!ticket || ticket.expired) return false;
        await work(transaction, ticket.account);
        return true;
      },
      await organisationOf(database, secret),
    );

  app.get(`/${paths.forgotPassword}`, async (request) => {
    const email = emailOf(headerOf(request, 'email'));
    const mail = sendLink(services, request, 'password', email, 'CHOOSE_A_NEW_PASSWORD', 'OPEN_LINK_FOR_PASSWORD');
    return outcome(await mail, 'We sent you an e-mail with a link to choose a new password.');
  });

  app.get(`/${paths.changePassword}`, async (request) => {
    const { email, device } = await accountBehind(services, request);
    const account = await provenAccount(services, request, email, headerOf(request, 'currentPass'), device);
    const password = await hashPassword(newPassword(headerOf(request, 'newPass')));
    await change(request, account, (transaction, { id }) =>
      setPassword(transaction, id, password, headerOf(request, 'accessToken')),
    );
    return { status: status.done, message: 'Your password is changed.' };
  });

  /** The page that asks reads the status under a name of its own. */
  const preSerialization = async (_: unknown, __: unknown, reply: unknown) => ({
    ...(reply as Reply),
    statusCodeValue: (reply as Reply).status,
  });
  app.post(`/${paths.verifyEmail}`, { preSerialization }, async (request) => {
    const mail = sendVerification(services, request, emailOf(headerOf(request, 'email')));
    return outcome(await mail, 'We sent you an e-mail with a verification link.');
  });

  app.get(`/${paths.resendVerification}`, async (request) => {
    const { email } = await accountBehind(services, request);
    return { status: status.done, mailSent: await sendVerification(services, request, email) };
  });

  app.post(`/${paths.changeEmail}`, async (request) => {
    const { email, verified, password, device } = await accountBehind(services, request);
    const alreadyVerified = () => new Refusal(412, 'This e-mail address is already verified.');
    if (verified) throw alreadyVerified();
    if (!password) throw new Refusal(status.alreadyVerified, 'This account has no password.');
    const account = await provenAccount(services, request, email, headerOf(request, 'password'), device);
    const changed = newEmail(headerOf(request, 'newEmail'));
    await change(request, account, async (transaction, now) => {
      if (now.verified) throw alreadyVerified();
      await setEmail(transaction, now.id, changed);
    });
    return { status: status.done, mailSent: await offerVerification(services, request, changed) };
  });

  app.get(linkPaths.verify, async (request, reply) => {
    // The link works more than once: many a mail program opens it before its reader does.
    const verified = await followLink('verify', secretIn(request.query), setVerified);
    return verified ? messagePage(reply, 'EMAIL_IS_VERIFIED', 'CLOSE_PAGE_AND_GO_ON') : messagePage(reply, ...outdated);
  });

  app.get(linkPaths.password, (request, reply) => passwordPage(reply, secretIn(request.query)));

  app.post(linkPaths.password, { schema: { body: passwordForm } }, async (request, reply) => {
    const { ticket = '', password = '', repeated } = request.body as Record<string, string | undefined>;
    if (password !== repeated) return passwordPage(reply, ticket, 'PASSWORDS_NOT_THE_SAME');
    if (password.length < 4) return passwordPage(reply, ticket);
    await services.attempts.count(`address ${callerOf(request)}`, 100);
    const hashed = await hashPassword(password);
    const changed = await followLink('password', ticket, async (transaction, account) => {
      await setPassword(transaction, account, hashed);
      await setVerified(transaction, account);
    });
    return changed
      ? messagePage(reply, 'PASSWORD_IS_CHANGED', 'CLOSE_PAGE_AND_SIGN_IN')
      : messagePage(reply, ...outdated);
  });
}
