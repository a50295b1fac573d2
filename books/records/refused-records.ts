import { entityOfStore } from '../../protocol/entities.ts';
import { refusal } from '../../protocol/wire.ts';
import { parties } from '../core/accounts/account-types.ts';
import { dayOfMoment, type Day } from '../core/days/days.ts';
import type { Row } from '../../protocol/rows.ts';
import type { Source } from './source.ts';

/** No verdict of the server: what others have written there cannot be kept here. */
export const setAsideHere = -1;

const reasonKeys: Partial<Record<number, string>> = {
  [refusal.otherOrganisation]: 'ORGANIZATION_ID_DOES_NOT_MATCHED',
  [refusal.noKey]: 'UNIQUE_KEY_NULL',
  [refusal.noProduct]: 'PRODUCT_FOREIGN_KEY_NULL',
  [refusal.noClient]: 'CLIENT_FOREIGN_KEY_NULL',
  [refusal.noClientName]: 'CLIENT_NAME_NULL',
  [refusal.noProductName]: 'PRODUCT_NAME_NULL',
  [refusal.tooLarge]: 'RECORD_TOO_LARGE',
  [setAsideHere]: 'CANNOT_BE_READ_HERE',
};

/** Whether trying again can help: of the others something is missing that only people know. */
export const canMend = (reason: number): boolean => reason === refusal.otherOrganisation || reason === refusal.noKey;

/** How the list of records that the server refused shows one of them. */
export function describeRefused({ entityType, entityObject: record, rejectedFor }: Row, products: readonly Row[]) {
  const isClient = entityType === 'account' && parties.includes(record.accountType);
  const counted = () => products.find((product) => product['uniqueKeyProduct'] === record.uniqueKeyProductEntity);
  const names: Record<string, () => unknown> = {
    account: () => record.nameOfAccount,
    product: () => record.productName,
    reconcile: () => counted()?.['productName'],
  };
  const { number, titleKey } = entityOfStore(entityType) ?? {};
  return {
    titleKey: isClient ? 'CUSTOMER/SUPPLIER' : (titleKey ?? 'OTHER'),
    number: String((number && record[number]) || '-'),
    name: String(names[entityType]?.() || '-'),
    reasonKey: reasonKeys[rejectedFor] ?? '',
  };
}

export interface RefusedRecord extends ReturnType<typeof describeRefused> {
  key: string;
  day: Day;
  isReported: boolean;
  canMend: boolean;
}

/** What the server refused, the newest first. */
export function refusedRecords(source: Source): RefusedRecord[] {
  const parked = [...source.records('unsyncRecords')];
  const products = parked.flatMap(({ entityObject }) => {
    const product: string | undefined = entityObject['uniqueKeyProductEntity'];
    return (product && source.record('product', product)) || [];
  });
  return parked
    .toSorted((a, b) => b['createdDate'] - a['createdDate'])
    .map((row) => ({
      ...describeRefused(row, products),
      key: row['uniqueUnsyncedEntity'],
      day: dayOfMoment(row['createdDate']),
      isReported: !!row['isReported'],
      canMend: canMend(row['rejectedFor']),
    }));
}
