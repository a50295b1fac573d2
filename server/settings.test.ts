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
  ['ORIGINS', 'shop.example:443', 'https://shop.example/'],
])('what is wrong in %s is called by its name', (name, wrong, right) => {
  expect(() => settingsFrom({ [`QUIREWELL_${name}`]: wrong })).toThrow(`QUIREWELL_${name}`);
  expect(() => settingsFrom({ [`QUIREWELL_${name}`]: right })).not.toThrow();
});
