import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { createTransport } from 'nodemailer';
import { status } from '../protocol/wire.ts';
import { Refusal } from './refusal.ts';
import type { Settings } from './settings.ts';

export interface Mail {
  to: string;
  subject: string;
  text: string;
}
export type SendMail = (mail: Mail) => Promise<void>;

/** Milliseconds. The mail server is given longer than whoever waits for an answer. */
const patienceOfPeople = 2_000;
const patience = { dnsTimeout: 10_000, connectionTimeout: 10_000, greetingTimeout: 10_000, socketTimeout: 20_000 };

export const noMail = () => new Refusal(status.noMail, 'This server sends no e-mail.');

/** Mails leave through the mail server of the settings. */
export function mailer({ smtp, mailSender, dataFolder }: Settings): SendMail {
  if (!smtp) return () => Promise.reject(noMail());
  if (smtp === 'outbox') return (mail) => writeToOutbox(join(dataFolder, 'outbox'), mail);
  const transport = createTransport({ url: smtp, ...patience }, { from: mailSender });
  return async (mail) => {
    try {
      await transport.sendMail(mail);
    } catch (error) {
      const { message, command, responseCode = 0 } = error as Error & { command?: string; responseCode?: number };
      console.error(new Date().toISOString(), 'The mail server refused a mail:', message);
      // Trying again helps with everything else.
      if (command === 'RCPT TO' && responseCode >= 500)
        throw new Refusal(status.addressRefused, 'The mail server does not take this address.');
      throw new Refusal(503, 'The e-mail could not be sent. Please try again later.');
    }
  };
}

/** Whether a mail has left by the time that somebody is told. One that has not may still do so. */
export const hasLeft = (mail: Promise<void>): Promise<boolean> =>
  Promise.race([mail.then(() => true), setTimeout(patienceOfPeople, false, { ref: false })]);

async function writeToOutbox(folder: string, { to, subject, text }: Mail): Promise<void> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const file = join(folder, `${new Date().toISOString().replaceAll(':', '-')} ${randomUUID()}.txt`);
  await writeFile(file, `To: ${to}\nSubject: ${subject}\n\n${text}\n`, { mode: 0o600 });
  console.log(`Mail written to ${file}`);
}
