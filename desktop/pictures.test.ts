import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { listen } from './free-port.ts';
import { Pictures } from './pictures.ts';

const png = (content: string) => Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), Buffer.from(content)]);
const picked = (content: string) => `data:image/png;base64,${png(content).toString('base64')}`;
const server = 'http://127.0.0.1:1/';

let folder: string;
let pictures: Pictures;
const shown = () => pictures.list('7').map(({ status, fileName }) => [status, fileName]);
const content = () => String(pictures.read(pictures.of('7', 'cake')[0].split('/').pop()!)).slice(8);

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirewell-pictures-'));
  pictures = new Pictures(folder, server);
});
afterEach(() => rmSync(folder, { recursive: true }));

test('a picked picture is there after a restart, for its own organisation, under a name of the shell’s', () => {
  pictures.store('7', 'cake', picked('a cake'), 'new', '../../cake.PNG');
  pictures = new Pictures(folder, server);
  expect(shown()).toEqual([['new', '../../cake.PNG']]);
  expect(pictures.list('8')).toEqual([]);
  expect(pictures.of('7', 'cake')[0]).toMatch(/^\/pictures\/[0-9a-f-]{36}\.png$/);
  expect(content()).toBe('a cake');
  expect(pictures.read('list.json')).toBeNull();
  expect(() => pictures.store('7', 'cake', btoa('<script>'), 'new', 'cake.png')).toThrow('Only PNG and JPEG');
});

test('a picture that is not on the server yet survives what the server says', () => {
  pictures.store('7', 'cake', picked('first'), 'new', 'first.png');
  pictures.remove('7', 'cake', 'deleted');
  pictures.list('7');
  pictures.store('7', 'cake', picked('second'), 'new', 'second.png');
  pictures.mark('7', 'cake', 'completed'); // The upload of the first has ended.
  expect(shown()).toEqual([['new', 'second.png']]);
  pictures.mark('7', 'cake', 'completed');
  expect(shown()).toEqual([['completed', 'second.png']]);
  expect(readdirSync(folder)).toHaveLength(2);
});

test('pictures that go to another organisation are still to be sent to its server', () => {
  pictures.store('7', 'cake', picked('a cake'), 'completed', 'cake.png');
  pictures.move('7', '8');
  pictures.forget('7');
  expect(readdirSync(folder)).toHaveLength(2);
  const [{ status, path }] = pictures.list('8');
  expect([status, String(pictures.read(path.split('/').pop()!))]).toEqual(['new', png('a cake').toString()]);
});

test('a removed picture is remembered only as long as the server has it', () => {
  pictures.store('7', 'cake', picked('a cake'), 'new', 'cake.png');
  pictures.remove('7', 'cake', 'toDelete');
  expect(shown()).toEqual([]);
  pictures.store('7', 'cake', picked('a cake'), 'completed', 'cake.png');
  pictures.remove('7', 'cake', 'toDelete');
  expect(pictures.list('7')).toMatchObject([{ status: 'toDelete', path: '' }]);
  pictures.remove('7', 'cake', 'deleted');
  expect(readdirSync(folder)).toEqual(['list.json']);
});

test('the server’s picture is fetched once, and never from anywhere else', async () => {
  let visits = 0;
  const host = createServer((_, response) => response.end(png(`visit ${++visits}`)));
  const server = `http://127.0.0.1:${await listen(host, 0)}/`;
  pictures = new Pictures(folder, server);
  const download = (file: string) => pictures.download('7', 'cake', server + file, 'completed');
  await Promise.all([download('cake.png'), download('cake.png')]);
  expect([visits, content()]).toEqual([1, 'visit 1']);

  pictures.store('7', 'cake', picked('picked here'), 'new', 'cake.png');
  await download('cake.png');
  expect(content()).toBe('picked here');
  // It is reached at another address by now, and has what it had.
  const moved = server.replace('127.0.0.1', 'localhost');
  await new Pictures(folder, moved).download('7', 'cake', `${moved}cake.png`, 'completed');
  pictures = new Pictures(folder, server);
  expect(content()).toBe('picked here');
  await download('newer.png');
  expect([shown(), content()]).toEqual([[['completed', 'newer.png']], 'visit 2']);
  expect(() => pictures.download('7', 'cake', 'http://127.0.0.1:9/x.png', 'completed')).toThrow('server only');
  host.close();
});
