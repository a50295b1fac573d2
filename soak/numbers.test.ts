import { setTimeout } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { emptyDocument } from '../books/records/documents/document-form.ts';
import { pictureIn } from '../books/records/people/profile-pictures.ts';
import { booksServices } from '../books/services.ts';
import type { Session } from '../books/session.ts';
import { png } from '../server/testing.ts';
import { device } from './sessions.ts';

async function levelDevices(): Promise<Session[]> {
  const sessions = [await device('desk'), await device('till')];
  for (const session of sessions) await session.sync();
  return sessions;
}

async function sell(session: Session): Promise<string> {
  const ofType = (type: number): string =>
    session.books.rows('account').find((row) => row['accountType'] === type)!['uniqueKeyOfAccount'];
  const form = { ...emptyDocument('sale'), party: ofType(12), goodsAccount: ofType(1), typedAmount: 5 };
  const { hearOthers } = session;
  const services = booksServices(session, { geolocationUrl: '', hearOthers });
  const saved = await services.save({ id: crypto.randomUUID(), kind: 'sale', form });
  return (saved as unknown as { data: Record<string, { salesFormatNumber: string }[]> }).data['saleList'][0]
    .salesFormatNumber;
}

test('two devices that are connected give no number twice, and nobody waits for a server that says nothing', async () => {
  const [desk, till] = await levelDevices();
  const given: string[] = [];
  for (const session of [desk, till, till, desk]) {
    given.push(await sell(session));
    await session.sync();
  }
  expect(new Set(given).size).toBe(4);

  vi.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => undefined));
  // Whatever holds up one of them holds up the other.
  expect(await Promise.race([sell(till), setTimeout(1000, 'too late')])).not.toBe('too late');
});

test('whoever asks for everything gets a new logo at once, and so does whoever looks at it', async () => {
  const [desk, till] = await levelDevices();
  const choose = async (value: string) => {
    desk.pictures.choose('logo', value);
    await desk.pictures.sendChosen();
  };
  const logo = `data:image/png;base64,${png.toString('base64')}`;
  await choose(logo);
  await till.sync(false, true);
  await expect.poll(() => pictureIn(till.books, 'logo'), { timeout: 10_000 }).toBe(logo);
  await choose('');
  await till.refreshPictures();
  expect(pictureIn(till.books, 'logo')).toBe('');
});
