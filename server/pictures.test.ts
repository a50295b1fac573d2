/*
 * Sends pictures through the routes of a test server and checks what can be opened afterwards and
 * how much is left in the store. The same tests serve both stores: where they look behind the
 * routes, they choose between table and folder by whether the settings name a database. The tests
 * share one organisation and run in order, so pictures of earlier ones may still be there.
 */
import { readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { openDatabase } from './database/database.ts';
import { png, testServer } from './testing.ts';

const server = await testServer();
const shop = await server.organisation('pictures@shop.example');
afterAll(() => server.close());

const jpeg = Buffer.from('ffd8ffe000104a464946', 'hex');
/**
 * The server is called without a network, so the public address is cut off and the path remains.
 */
const open = (address: string) => server.inject({ url: address.replace(server.settings.publicAddress, '') });
const { database: address, dataFolder } = server.settings;
const database = await openDatabase(server.settings);
afterAll(() => database.close());
const files = async () =>
  address
    ? (await database.one<{ count: number }>('SELECT COUNT(*) AS count FROM picture_part'))!.count
    : readdirSync(join(dataFolder, 'pictures')).length;

test('a logo is stored, shown without a token, replaced and deleted; no file stays behind', async () => {
  // Steps out of the folder, spaces and Devanagari letters in the name must still give an address
  // that opens.
  expect((await shop.picture('images/upload/1', png, {}, `../../${'लोगो '.repeat(30)}.png`)).status).toBe(200);
  const { logoExist, logoPath, signExist } = await shop.get('images/getImagePath/3');
  expect([logoExist, signExist]).toEqual([true, false]);
  const shown = await open(`${logoPath}?random=7`);
  expect(shown.headers['content-type']).toBe('image/png');
  expect(shown.rawPayload.equals(png)).toBe(true);

  await shop.picture('images/upload/1', jpeg, {}, 'logo.jpg', 'image/jpeg');
  const replaced = await shop.get('images/getImagePath/1');
  expect((await open(replaced.logoPath)).headers['content-type']).toBe('image/jpeg');
  // The row of the replaced picture is gone, so its former address finds nothing.
  expect((await open(logoPath)).statusCode).toBe(404);

  await shop.get('images/delete/1');
  expect(await shop.get('images/getImagePath/1')).toMatchObject({ logoExist: false, logoPath: '' });
  expect(await files()).toBe(0);
});

test('browsers do not keep the failure to read a picture', async () => {
  await shop.picture('images/upload/2', png);
  // Takes the bytes away behind the server's back while the row stays, so that the lookup succeeds
  // and only the reading fails.
  if (address) await database.run('DELETE FROM picture_part');
  else rmSync(join(dataFolder, 'pictures'), { recursive: true });
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const { statusCode, headers } = await open((await shop.get('images/getImagePath/2')).signPath);
  expect([statusCode, headers['cache-control']]).toEqual([500, 'no-store']);
  expect(log.mock.lastCall).toContain('/images/file/:id/:name');
  log.mockRestore();
});

test('an online-store product has several pictures, each with a small copy by which it is deleted', async () => {
  const product = { uniqueKey: 'EcomProduct_कप' };
  for (const name of ['front.png', 'कप.png']) await shop.picture('images/upload/ecommProduct', png, product, name);
  const names = async (imageName = '') => {
    const { filePath } = await shop.get('images/store/getProductImages', { ...product, imageName });
    return filePath.map((address: string) => decodeURIComponent(address.split('/').at(-1)!));
  };
  // Each picture is followed by its small copy, in the order of upload.
  expect(await names()).toEqual(['front.png', 'front_thumb.png', 'कप.png', 'कप_thumb.png']);
  expect((await names('कप.png'))[0]).toBe('कप.png');
  await shop.delete('images/delete/ecommProductImage', { ...product, imageName: 'कप_thumb.png' });
  expect(await names()).toEqual(['front.png', 'front_thumb.png']);
});

// The last case begins as a real PNG, so that only its size can be the reason.
test.each([
  ['a page that calls itself a picture', Buffer.from('<svg onload="alert(1)">'), 'image/png', 400],
  ['a JPEG that calls itself a PNG', jpeg, 'image/png', 400],
  ['a picture beyond 5 MB', Buffer.concat([png, Buffer.alloc(5_000_000)]), 'image/png', 413],
])('%s is refused', async (_, bytes, type, status) => {
  // Compared with the count before, as pictures of the earlier tests are still stored.
  const before = await files();
  expect((await shop.picture('images/AddProductImage', bytes, { uniqueKey: 'p' }, 'p.png', type)).status).toBe(status);
  expect(await shop.get('images/web/getProductImage', { uniqueKey: 'p' })).toMatchObject({ filePath: [] });
  expect(await files()).toBe(before);
});
