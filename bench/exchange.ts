import { paths } from '../protocol/wire.ts';
import type { Row } from '../protocol/rows.ts';
import { firstData } from '../books/sync/first-data.ts';
import { LocalBooks } from '../books/store/local-books.ts';
import type { LoginInfo } from '../books/core/login-info.ts';
import { ServerClient } from '../books/sync/server-client.ts';
import { SyncRun } from '../books/sync/sync-run.ts';
import { longestSilence, ms, timed, type Measure } from './timing.ts';

/** Sends invoices to the server and fetches them on a new device, beside storing the same without a network. */
export async function exchange(invoices: readonly Row[], address: string): Promise<Measure[]> {
  const client = new ServerClient(address);
  const user = { email: 'bench@quirewell.test', pass: 'bench', userName: 'Bench' };
  const { login_info: login } = await client.request<{ login_info: LoginInfo }>('POST', paths.register, {
    body: { user },
  });
  const { access_token: accessToken, user: owner } = login!;
  const { orgId, createdTime } = owner;
  const device = async (name: string) => {
    const books = await LocalBooks.open(name);
    await books.load(orgId);
    const run = () =>
      new SyncRun({ books, client, orgId, accessToken, firstData: () => firstData(orgId, createdTime) });
    return { books, run };
  };

  const desk = await device('bench-desk');
  const storing = await timed(async () => {
    for (let from = 0; from < invoices.length; from += 100) {
      const saleList = invoices
        .slice(from, from + 100)
        .map((row) => ({ ...row, _uuid: undefined, orgId, organizationId: orgId, syncFlag: 1 }));
      await desk.books.storeMultipleDataToDB({ saleList });
    }
  });
  const pushing = await timed(() => desk.run().syncData());
  const home = await device('bench-home');
  let pulling = 0;
  const silence = await longestSilence(async () => {
    pulling = await timed(() => home.run().syncData());
  });
  const fetched = home.books.rows('sale').length;
  if (fetched !== invoices.length) throw new Error(`${fetched} of ${invoices.length} invoices arrived`);

  const measure = (name: string, time: number, bound: number): Measure => ({
    name: `${name} / storing the same`,
    ratio: time / storing,
    bound,
    detail: `${Math.round((invoices.length / time) * 1000)} / ${Math.round((invoices.length / storing) * 1000)} a second`,
  });
  return [
    measure('sending invoices', pushing, 5),
    measure('fetching invoices', pulling, 3),
    { name: 'longest silence while fetching', ratio: 0, bound: Infinity, detail: ms(silence) },
  ];
}
