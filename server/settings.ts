import { addressOf, checkEnvironment, listFrom, type Environment } from '../protocol/environment.ts';
import { ownFolder } from './data-folder.ts';

/** Where the server keeps its data and whom it speaks to; each comes from an environment variable. */
export interface Settings {
  /** Where PostgreSQL answers; without it the server keeps a file in its folder. */
  database: string | null;
  dataFolder: string;
  host: string;
  port: number;
  /** The address that mails lead to. With https, a proxy answers there. */
  publicAddress: string;
  /** Where the proxies are that are believed who calls: addresses and networks. Nobody may have said. */
  proxies: string | null;
  /** Pages of these origins may call. The application's own window does not: its books speak with the server. */
  allowedOrigins: string[];
  /**
   * An smtp:// or smtps:// address; without one, nothing is asked of anybody that needs a mail. With "outbox", for
   * trials, mails are written into a folder of that name.
   */
  smtp: string | null;
  mailSender: string;
  /** Who reads feedback and the records that the server refused. */
  supportAddress: string;
  google: { issuer: string; keysAddress: string; clientIds: string[] };
}

export function settingsFrom(environment: Environment): Settings {
  checkEnvironment(environment);
  const read = (name: string, otherwise: string) => environment[`QUIREWELL_${name}`] || otherwise;
  const host = read('SERVER_HOST', '127.0.0.1');
  const port = read('SERVER_PORT', '4301');
  return {
    database: read('DATABASE', '') || null,
    dataFolder: read('SERVER_DATA', ownFolder(environment)),
    host,
    port: Number(port),
    publicAddress: read('SERVER_ADDRESS', addressOf(host, port)).replace(/\/+$/, ''),
    proxies: listFrom(read('PROXIES', '')).join() || null,
    // As browsers name them, without what may follow.
    allowedOrigins: listFrom(read('ORIGINS', '')).map((text) => new URL(text).origin),
    smtp: read('SMTP', '') || null,
    mailSender: read('MAIL_SENDER', 'Quirewell <no-reply@localhost>'),
    supportAddress: read('SUPPORT_ADDRESS', 'support@localhost'),
    google: {
      issuer: read('GOOGLE_ISSUER', 'https://accounts.google.com'),
      keysAddress: read('GOOGLE_KEYS', 'https://www.googleapis.com/oauth2/v3/certs'),
      clientIds: listFrom(read('GOOGLE_CLIENT_ID', '')),
    },
  };
}
