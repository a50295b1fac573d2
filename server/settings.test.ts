import { expect, test } from 'vitest';
import { settingsFrom } from './settings.ts';

test.each([
  ['DATABASE', 'host/quirewell', 'postgresql://user@host/quirewell'],
  ['SERVER_ADDRESS', 'books.example', 'https://books.example'],
  ['SERVER_HOST', 'my shop', '::'],
  ['SMTP', 'mail.example:587', 'outbox'],
  ['GOOGLE_KEYS', '/keys', 'http://localhost/keys'],
])('what is wrong in %s is called by its name', (name, wrong, right) => {
  expect(() => settingsFrom({ [`QUIREWELL_${name}`]: wrong })).toThrow(`QUIREWELL_${name}`);
  expect(() => settingsFrom({ [`QUIREWELL_${name}`]: right })).not.toThrow();
});
