import type { Row } from '../../protocol/rows.ts';

/** Which column of an uploaded sheet belongs to which field of a record. */
interface SheetKind {
  key: string;
  name: string;
  texts: Readonly<Record<string, string>>;
  numbers: Readonly<Record<string, string>>;
  /** Where the fields stand, when not in the record itself. */
  within?: string;
}

const sheetKinds = {
  product: {
    key: 'uniqueKeyProduct',
    name: 'productName',
    texts: { productName: 'productName', unit: 'unit', description: 'description', productCode: 'productCode' },
    numbers: {
      rate: 'saleRate',
      purchaseRate: 'purchaseRate',
      minStockQty: 'minimumStock',
      openingStockQty: 'openingStockQty',
      openingStockRate: 'openingStockRate',
    },
  },
  party: {
    key: 'uniqueKeyOfAccount',
    name: 'nameOfAccount',
    within: 'clientEntity',
    texts: {
      orgName: 'orgName',
      contactPersonName: 'contactPersonName',
      address: 'address',
      businessDetail: 'businessDetail',
      businessId: 'businessId',
      number: 'contactNumber',
      shippingAddress: 'shippingAddress',
      email: 'email',
      narration: 'notes',
    },
    numbers: { openingBalanceAmount: 'openingBalanceAmount' },
  },
} as const satisfies Record<string, SheetKind>;

const textOf = (value: unknown) => String(value ?? '').trim();
const folded = (value: unknown) => textOf(value).toLowerCase();

/** The record as the row has it; nothing when one of its figures cannot be read. */
function updated(kind: SheetKind, record: Row, row: Row): Row | null {
  const texts = Object.entries(kind.texts).map(([field, column]) => [field, textOf(row[column])]);
  const numbers = Object.entries(kind.numbers).map(([field, column]) => [field, Number(row[column] ?? 0)]);
  if (numbers.some(([, value]) => Number.isNaN(value))) return null;
  const fields = Object.fromEntries([...texts, ...numbers]);
  if (!kind.within) return { ...record, ...fields };
  return { ...record, [kind.name]: fields.orgName, [kind.within]: { ...record[kind.within], ...fields } };
}

/**
 * Sorts the rows of a sheet that was exported, edited and uploaded again: records that are other ones now, and rows
 * that no record can take over. What has not changed is in neither.
 */
export function matchedRows(
  name: keyof typeof sheetKinds,
  rows: readonly Row[],
  stored: readonly Row[],
): { changed: Row[]; rejected: Row[] } {
  const kind: SheetKind = sheetKinds[name];
  const byKey = new Map(stored.map((record) => [record[kind.key], record]));
  const byName = Map.groupBy(stored, (record) => folded(record[kind.name]));
  const changed: Row[] = [];
  const rejected: Row[] = [];
  for (const row of rows) {
    const record = byKey.get(row['Id']);
    const next = record && updated(kind, record, row);
    const newName = folded(next?.[kind.name]);
    const isFree = newName && (byName.get(newName) ?? []).every((other) => other === record);
    if (!next || !isFree) rejected.push(row);
    else if (JSON.stringify(next) !== JSON.stringify(record)) changed.push(next);
  }
  return { changed, rejected };
}
