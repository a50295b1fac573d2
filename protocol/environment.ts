import { existsSync } from 'node:fs';
import { isIP } from 'node:net';

export type Environment = Readonly<Record<string, string | undefined>>;

export const listFrom = (text: string | undefined): string[] => (text ?? '').split(/[\s,]+/).filter(Boolean);

/** An IPv6 address stands in brackets. */
export const addressOf = (host: string, port: string): string =>
  `http://${host.includes(':') ? `[${host}]` : host}:${port}`;

const isUrl = (scheme: RegExp) => (text: string) => scheme.test(text) && URL.canParse(text);
const isPage = isUrl(/^https?:/i);
const isPort = (text: string): boolean => /^\d+$/.test(text) && Number(text) < 65536;
const isMailAddress = (text: string): boolean => /^([^<>]*<[^\s<>@]+@[^\s<>@]+>|[^\s<>@]+@[^\s<>@]+)$/.test(text);

/** An IP address, a network such as 10.0.0.0/8, or the name of one. */
function isNetwork(text: string): boolean {
  if (['loopback', 'linklocal', 'uniquelocal'].includes(text)) return true;
  const [address, length = '1'] = text.split('/');
  const maxLength = { 0: 0, 4: 32, 6: 128 }[isIP(address)]!;
  return /^[1-9]\d*$/.test(length) && Number(length) <= maxLength;
}

function hasCertificates(database: string): boolean {
  const { searchParams } = new URL(database);
  return ['sslrootcert', 'sslcert', 'sslkey'].every((name) => existsSync(searchParams.get(name) ?? '.'));
}

/** Every variable that can be wrong, with an example. */
const checks: [example: string, isRight: (text: string) => boolean][] = [
  ['QUIREWELL_PORT=4300', isPort],
  ['QUIREWELL_SERVER=https://books.example', isPage],
  ['QUIREWELL_GEOLOCATION=https://country.example/mine', isPage],
  ['QUIREWELL_SUPPORT_ADDRESS=help@books.example', isMailAddress],
  ['QUIREWELL_GOOGLE_SIGN_IN=https://accounts.google.com/o/oauth2/v2/auth', isPage],
  ['QUIREWELL_GOOGLE_TOKENS=https://oauth2.googleapis.com/token', isPage],
  ['QUIREWELL_GOOGLE_ISSUER=https://accounts.google.com', isPage],
  ['QUIREWELL_GOOGLE_KEYS=https://www.googleapis.com/oauth2/v3/certs', isPage],
  ['QUIREWELL_SERVER_HOST=127.0.0.1', (host) => URL.canParse(addressOf(host, '1'))],
  ['QUIREWELL_SERVER_PORT=4301', isPort],
  ['QUIREWELL_SERVER_ADDRESS=https://books.example', isPage],
  ['QUIREWELL_DATABASE=postgres://user:password@host/name', isUrl(/^postgres(ql)?:/i)],
  ["QUIREWELL_DATABASE='postgres://user@host/name?sslmode=verify-full&sslrootcert=/etc/ssl/ca.pem'", hasCertificates],
  ['QUIREWELL_PROXIES=10.0.0.1,10.1.0.0/16', (text) => listFrom(text).every(isNetwork)],
  ['QUIREWELL_ORIGINS=https://shop.example', (text) => listFrom(text).every(isPage)],
  ['QUIREWELL_SMTP=smtps://user:password@host', (text) => text === 'outbox' || isUrl(/^smtps?:/i)(text)],
  ['QUIREWELL_MAIL_SENDER=no-reply@books.example', isMailAddress],
];

const nameIn = (example: string): string => example.split('=', 1)[0]!;

/** Doesn't repeat the value, because it can contain a password. */
const describeWrong = (example: string): string => `The value of ${nameIn(example)} can't be used. Example: ${example}`;

/** Throws if a variable has a value that no program can use. */
export function checkEnvironment(environment: Environment): void {
  for (const [example, isRight] of checks) {
    const text = environment[nameIn(example)];
    if (text && !isRight(text)) throw new Error(describeWrong(example));
  }
}

/** Names the variable if the system refuses to listen at the server's host or port. */
export function explainListenError({ message }: Error): string {
  if (/^(getaddrinfo|listen EADDRNOTAVAIL)/.test(message)) return describeWrong('QUIREWELL_SERVER_HOST=127.0.0.1');
  if (message.startsWith('listen EACCES')) return describeWrong('QUIREWELL_SERVER_PORT=4301');
  return message;
}
