import { expect, test } from 'vitest';
import { settingsFrom } from './settings.ts';

test.each([
  ['DATABASE', 'host/quirewell', 'postgresql://user@host/quirewell'],
  ['SERVER_ADDRESS', 'books.example', 'https://books.example'],
  ['SERVER_HOST', 'my shop', '::'],
  ['SMTP', 'mail.example:587', 'outbox'],
  ['GOOGLE_KEYS', '/keys', 'http://localhost/keys'],
  ['PROXIES', '10.0.0.1, proxy', '10.0.0.1 fd00::/8'],
  ['PROXIES', '10.0.0.0/80', '10.0.0.0/8 loopback'],
  ['DATABASE', 'postgres://host/name?sslrootcert=/no/file', `postgres://host/name?sslrootcert=${import.meta.filename}`],
  ['MAIL_SENDER', 'Books', 'Books <no-reply@shop.example>'],
  ['SERVER_PORT', '70000', '80'],
  ['ORIGINS', 'shop.example:443', 'https://shop.example/'],
])('refuses a wrong value of %s, with an example', (name, wrong, right) => {
  expect(() => settingsFrom({ [`QUIREWELL_${name}`]: wrong })).toThrow(`Example: QUIREWELL_${name}=`);
  expect(() => settingsFrom({ [`QUIREWELL_${name}`]: right })).not.toThrow();
});
