import { isIP } from 'node:net';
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

/** What the addresses among them begin with, and an example. */
const addresses = {
  DATABASE: [/^postgres(ql)?:/i, 'postgres://user:password@host/name'],
  SERVER_ADDRESS: [/^https?:/i, 'https://books.example'],
  SMTP: [/^smtps?:/i, 'smtps://user:password@host'],
  GOOGLE_ISSUER: [/^https?:/i, 'https://accounts.google.com'],
  GOOGLE_KEYS: [/^https?:/i, 'https://www.googleapis.com/oauth2/v3/certs'],
} as const;

const list = (text: string | undefined): string[] => (text ?? '').split(/[\s,]+/).filter(Boolean);

const isPage = (text: string): boolean => /^https?:/i.test(text) && URL.canParse(text);

/** An address, or a network of them such as 10.0.0.0/8; some have names. */
function isPlace(text: string): boolean {
  if (['loopback', 'linklocal', 'uniquelocal'].includes(text)) return true;
  const [address, length = '1'] = text.split('/');
  const longest = { 0: 0, 4: 32, 6: 128 }[isIP(address)]!;
  return /^[1-9]\d*$/.test(length) && Number(length) <= longest;
}

export function settingsFrom(environment: Readonly<Record<string, string | undefined>>): Settings {
  const read = (name: string, otherwise: string) => environment[`QUIREWELL_${name}`] || otherwise;
  const each = (name: string, isRight: (text: string) => boolean, example: string): string[] => {
    const given = list(read(name, ''));
    const wrong = given.find((text) => !isRight(text));
    if (wrong) throw new Error(`QUIREWELL_${name} holds ${wrong}, which is no address such as ${example}.`);
    return given;
  };
  const port = Number(read('SERVER_PORT', '4301'));
  if (!Number.isInteger(port) || port < 0 || port > 65535)
    throw new Error('QUIREWELL_SERVER_PORT is not a port number.');
  for (const [name, [beginning, example]] of Object.entries(addresses)) {
    const given = read(name, example);
    if (name === 'SMTP' && given === 'outbox') continue;
    if (!beginning.test(given) || !URL.canParse(given))
      throw new Error(`QUIREWELL_${name} is no address such as ${example}.`);
  }
  const host = read('SERVER_HOST', '127.0.0.1');
  const ownAddress = `http://${host.includes(':') ? `[${host}]` : host}:${port}`;
  if (!URL.canParse(ownAddress)) throw new Error('QUIREWELL_SERVER_HOST is no name or address of this machine.');
  return {
    database: read('DATABASE', '') || null,
    dataFolder: read('SERVER_DATA', ownFolder(environment)),
    host,
    port,
    publicAddress: read('SERVER_ADDRESS', ownAddress).replace(/\/+$/, ''),
    proxies: each('PROXIES', isPlace, '10.0.0.1 or 10.0.0.0/8').join() || null,
    // As browsers name them, without what may follow.
    allowedOrigins: each('ORIGINS', isPage, 'https://shop.example').map((text) => new URL(text).origin),
    smtp: read('SMTP', '') || null,
    mailSender: read('MAIL_SENDER', 'Quirewell <no-reply@localhost>'),
    supportAddress: read('SUPPORT_ADDRESS', 'support@localhost'),
    google: {
      issuer: read('GOOGLE_ISSUER', 'https://accounts.google.com'),
      keysAddress: read('GOOGLE_KEYS', 'https://www.googleapis.com/oauth2/v3/certs'),
      clientIds: list(read('GOOGLE_CLIENT_ID', '')),
    },
  };
}
