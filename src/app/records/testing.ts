/** Books on paper, for the tests of what is made from them. */
import { keyColumn, type StoreName } from '../../../protocol/entities.ts';
import { getDefaultAccounts } from '../core/default-accounts.ts';
import { NumberTaker } from '../core/numbering.ts';
import { defaultDeviceSettings, type DeviceSettings } from '../core/settings.ts';
import type { Row } from '../store-sync/database.ts';
import { Office, type Saving } from './office.ts';

type Books = Partial<Record<StoreName, readonly Row[]>>;

export function officeWith(books: Books = {}, settings: Partial<DeviceSettings> = {}): Office {
  const deviceSettings = JSON.stringify({ ...defaultDeviceSettings(0), ...settings });
  const stores: Books = { ...books, account: [...getDefaultAccounts(1), ...(books.account ?? [])] };
  const rows = (store: StoreName) => stores[store] ?? [];
  return new Office({
    orgId: 1,
    rows,
    row: (store, key) => rows(store).find((row) => row[keyColumn(store)!] === key),
    singleton: () => ({ deviceSettings }),
  });
}

export const listsOf = ({ lists }: Saving): Record<string, readonly Row[]> =>
  lists(new NumberTaker({})) as Record<string, readonly Row[]>;
