/*
 * Takes one ProfilePictures through three server answers in a row, over a database in memory. Each
 * step starts from the copy that the one before has left, so their order matters.
 */
import 'fake-indexeddb/auto';
import { afterEach, expect, test, vi } from 'vitest';
import { LocalBooks } from '../store-sync/local-books.ts';
import { ServerClient } from '../store-sync/server-client.ts';
import { pictureIn, ProfilePictures } from './profile-pictures.ts';

afterEach(() => vi.unstubAllGlobals());

test('a copy of the logo goes only when the server says that there is none', async () => {
  const books = await LocalBooks.open('profile pictures');
  await books.load(7);
  let answer: object = { status: 200, logoExist: true, logoPath: 'http://server/logo.png' };
  // The picture's address gives the bytes; other requests get whatever answer holds at that
  // moment, which is how logoAfter changes the server's mind.
  vi.stubGlobal('fetch', async (address: string) =>
    address.endsWith('.png') ? new Response(new Blob(['ink'], { type: 'image/png' })) : Response.json(answer),
  );
  const pictures = new ProfilePictures(new ServerClient('http://server/'), books, () => 'token');
  const logoAfter = async (next: object) => {
    answer = next;
    await pictures.refresh(['logo']);
    return pictureIn(books, 'logo');
  };

  const logo = `data:image/png;base64,${btoa('ink')}`;
  expect(await logoAfter(answer)).toBe(logo);
  // A failure says nothing about the logo, so the copy stays.
  expect(await logoAfter({ status: 500 })).toBe(logo);
  expect(await logoAfter({ status: 200, logoExist: false, logoPath: '' })).toBe('');
});
