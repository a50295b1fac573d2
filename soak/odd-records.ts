import type { Row } from '../protocol/rows.ts';
import { paths } from '../protocol/wire.ts';
import { ServerClient } from '../books/sync/server-client.ts';
import type { World } from './world.ts';

const oddities: readonly Row[] = [
  { saleProductList: 'two cups' },
  { amount: 1e17 },
  { ledgerEntity: 'none', discountEntity: 7 },
  { createDate: 'yesterday', dueDate: [] },
  { salesFormatNumber: { text: 'A' } },
];

export const isOdd = (key: string): boolean => key.startsWith('odd ');

/** A phone of an odd version writes something that no form would. */
export async function writeOddly(address: string, accessToken: string, { pick, history }: World): Promise<void> {
  const sale = { uniqueKeySales: `odd ${history.length}`, uniqueKeyFKClient: 'c', amount: 5, ...pick(oddities) };
  const client = new ServerClient(`${address}/`);
  await client.request('POST', paths.add, { headers: { accessToken }, body: { saleList: [sale] } });
}
