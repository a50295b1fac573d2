import { customer, supplier } from '../core/accounts/account-types.ts';
import { newOpeningBalance, type Account } from '../core/accounts/accounts.ts';
import { roundToEven } from '../core/money/rounding.ts';
import type { DeviceSettings } from '../core/settings/settings.ts';
import { accountFormOf, productFormOf } from './opened-forms.ts';
import { accountRecords, getBalanceType, type AccountForm } from './people/accounts.ts';
import { together, type Office, type Saving } from './office.ts';
import { opposite } from './record-types.ts';
import { productRecord } from './stock/product-records.ts';
import { Refused } from './money/voucher.ts';

/** A column of a sheet, and the field of the form that it fills. */
export interface UploadColumn {
  field: string;
  titleKey: string;
  /** What the sheet calls it, in every language. */
  heading: string;
  /** Of a figure: the setting that says how many decimals it has. */
  places?: 'amountRoundOff' | 'rateRoundOff' | 'quantityRoundOff';
  /** A minus means the other side: a customer who has paid ahead, a supplier who owes. */
  isSided?: true;
}

/** What a sheet says of one record. A column that it lacks is undefined; a figure that cannot be read stays a text. */
export type Cells = Readonly<Record<string, string | number | null | undefined>>;

export interface UploadRow {
  /** Of the record that it changes. */
  key?: string;
  cells: Cells;
}

export interface Upload {
  kind: UploadKind;
  rows: readonly UploadRow[];
}

interface Description {
  columns: readonly UploadColumn[];
  /** The fields of a sheet of what there is, where they stand in another order. */
  exported?: readonly string[];
  /** Everything whose names count for new ones. */
  named: (office: Office) => readonly StoredRow[];
}

/** A record as a sheet shows it. */
export interface StoredRow extends UploadRow {
  key: string;
  isLive: boolean;
}

const column = (field: string, titleKey: string, heading: string, places?: UploadColumn['places']): UploadColumn => ({
  field,
  titleKey,
  heading,
  ...(places && { places }),
});

const partyColumns = (heading: string) => [
  column('accountName', 'NAME', heading),
  column('contactPersonName', 'CONTACT_PERSON', 'Contact Person'),
  column('address', 'ADDRESS', 'Address'),
  column('businessId', 'TAX_ID', 'Tax ID'),
  column('businessDetail', 'BUSINESS_DETAILS', 'Business Details'),
  column('number', 'CONTACT_NUMBER', 'Contact Number'),
  column('email', 'EMAIL', 'Email'),
  column('shippingAddress', 'SHIPPING_ADDRESS', 'Shipping Address'),
  { ...column('openingBalance', 'OPENING_BALANCE', 'Opening Balance', 'amountRoundOff'), isSided: true as const },
  column('narration', 'NOTES', 'Notes'),
];

function partiesOf(accountType: number, office: Office): StoredRow[] {
  const parties = office.rows('account').filter((row) => row.accountType === accountType && !row.enable);
  return parties.map((account) => {
    const { contact, ...form } = accountFormOf(account);
    const isUsual = form.balanceType === getBalanceType(accountType);
    const openingBalance = form.openingBalance && (isUsual ? form.openingBalance : -form.openingBalance);
    const cells = { ...contact, ...form, openingBalance } as unknown as Cells;
    return { key: account.uniqueKeyOfAccount, isLive: true, cells };
  });
}

export const uploads = {
  customer: {
    columns: partyColumns('Customer Name'),
    named: (office) => partiesOf(customer, office),
  },
  supplier: {
    columns: partyColumns('Supplier Name'),
    named: (office) => partiesOf(supplier, office),
  },
  product: {
    columns: [
      column('productName', 'NAME', 'Product Name'),
      column('unit', 'MEASUREMENT_UNIT', 'Unit'),
      column('description', 'DESCRIPTION', 'Description'),
      column('rate', 'SALE_RATE', 'Sale Rate', 'rateRoundOff'),
      column('purchaseRate', 'PURCHASE_RATE', 'Purchase Rate', 'rateRoundOff'),
      column('productCode', 'PRODUCT_SERVICES_CODE', 'Product Code'),
      column('openingStockQty', 'OPENING_STOCK', 'Opening Stock', 'quantityRoundOff'),
      column('openingStockRate', 'OPENING_STOCK_RATE', 'Opening Stock Rate', 'rateRoundOff'),
      column('minStockQty', 'MINIMUM_STOCK', 'Minimum Stock', 'quantityRoundOff'),
    ],
    // Sheets of earlier versions end before the description.
    exported: [
      ...['productName', 'unit', 'rate', 'purchaseRate', 'productCode'],
      ...['openingStockQty', 'openingStockRate', 'minStockQty', 'description'],
    ],
    named: (office) =>
      office.rows('product').map((product) => ({
        key: product.uniqueKeyProduct,
        isLive: !product.enable,
        cells: productFormOf(product) as unknown as Cells,
      })),
  },
} satisfies Record<string, Description>;

export type UploadKind = keyof typeof uploads;
const describe = (kind: UploadKind): Description => uploads[kind];

/** The columns of a sheet, from its first on; one of what there is begins with the keys. */
export function columnsOf(kind: UploadKind, isUpdate: boolean): readonly UploadColumn[] {
  const { columns, exported } = describe(kind);
  return isUpdate && exported ? exported.map((field) => columns.find((one) => one.field === field)!) : columns;
}

/** What there is of a kind, as its sheet says it, with what is deleted and still has its name. */
export const storedRows = (kind: UploadKind, office: Office): readonly StoredRow[] => describe(kind).named(office);

/** Spreadsheet programs end the lines of a text in their own way. */
const textOf = (cell: Cells[string]): string =>
  String(cell ?? '')
    .replace(/\r\n?/g, '\n')
    .trim();
const folded = (cell: Cells[string]) => textOf(cell).toLowerCase();
/** The error values of formulas in the languages of spreadsheet programs: #N/A, #NV, #WERT!, Err:502. */
const failedFormula = /^(#[\p{Lu}\p{Lo}\d/_.¡¿]+[!?]|#(N\/?[ADV]|Н\/Д)|Err:5\d\d)$/u;
export const nameOf = (kind: UploadKind, cells: Cells): string => textOf(cells[describe(kind).columns[0].field]);

/** Why a row can't be saved. */
export interface RowProblem {
  /** The key of the text that says so. */
  textKey: string;
  /** The field to correct. */
  field: string;
}

function findUnreadable(cells: Cells, columns: readonly UploadColumn[]): RowProblem | null {
  const number = columns.find(({ field, places }) => places && typeof cells[field] === 'string');
  if (number) return { textKey: 'ROW_WITH_NO_FIGURE', field: number.field };
  const text = columns.find(({ field }) => failedFormula.test(textOf(cells[field])));
  return text ? { textKey: 'ROW_WITH_FAILED_FORMULA', field: text.field } : null;
}

/**
 * Returns a function that finds the problem in a row of the sheet. Typing in one row changes nothing about the others.
 * New rows without a name are ignored. If a change doesn't mention the name, the record keeps it.
 */
export function problemFinder(
  { kind, rows }: Upload,
  isUpdate: boolean,
  books: readonly StoredRow[],
): (row: UploadRow) => RowProblem | null {
  const { columns } = describe(kind);
  const inName = (textKey: string): RowProblem => ({ textKey, field: columns[0].field });
  const live = books.filter(({ isLive }) => isLive);
  const byOwnKey = new Map(live.map((row) => [row.key, row]));
  const byName = Map.groupBy(isUpdate ? live : books, ({ cells }) => folded(nameOf(kind, cells)));
  const byKey = isUpdate ? Map.groupBy(rows, ({ key }) => key) : new Map<string | undefined, UploadRow[]>();
  return ({ key, cells }) => {
    const name = folded(nameOf(kind, cells));
    if (isUpdate && !byOwnKey.has(key!)) return inName('ROW_OF_NO_RECORD');
    // A copied row may be meant as another product, so neither of them is saved.
    if (isUpdate && byKey.get(key)!.length > 1) return inName('ID_STANDS_TWICE');
    const isNamed = cells[columns[0].field] !== undefined;
    if (!name && (isNamed || !isUpdate)) return isUpdate ? inName('ROW_WITHOUT_NAME') : null;
    const problem = findUnreadable(cells, columns);
    if (problem) return problem;
    const others = isNamed ? (byName.get(name) ?? []).filter((other) => other.key !== key) : [];
    if (!others.length) return null;
    // The sheet hasn't changed the name: two records had it before.
    if (isUpdate && folded(nameOf(kind, byOwnKey.get(key!)!.cells)) === name) return inName('NAME_IS_SHARED');
    return inName(others.some(({ isLive }) => isLive) ? 'NAME_IS_TAKEN' : 'NAME_OF_DELETED');
  };
}

/** Spreadsheet programs show and keep 15 digits: what follows them comes from binary fractions. */
const figureOf = (cell: Cells[string]): number => Number(Number(cell).toPrecision(15));

/**
 * The cells that differ from the stored record, with the figures that the file has. Without a stored record all cells
 * count, and figures are rounded to 2 decimals, or to more if the settings have more.
 */
export function changedCells(
  kind: UploadKind,
  cells: Cells,
  stored: Cells | undefined,
  settings: DeviceSettings,
): Cells {
  const changes = describe(kind).columns.flatMap(({ field, places }) => {
    const cell = cells[field];
    if (cell === undefined) return [];
    if (!places) return textOf(cell) === textOf(stored?.[field]) ? [] : [[field, textOf(cell)]];
    if (!stored) return [[field, roundToEven(Number(cell), Math.max(2, settings[places]))]];
    return figureOf(cell) === figureOf(stored[field]) ? [] : [[field, figureOf(cell)]];
  });
  return Object.fromEntries(changes);
}

/** Whether changes leave an opening stock that is worth nothing, because nobody has said what one has cost. */
export function lacksCost(changes: Cells, stored: Cells = {}): boolean {
  const { openingStockQty, openingStockRate } = { ...stored, ...changes };
  const isTold = 'openingStockQty' in changes || 'openingStockRate' in changes;
  return isTold && Number(openingStockQty) > 0 && !Number(openingStockRate);
}

function partySaving(accountType: number, { key, cells }: UploadRow, office: Office): Saving {
  const stored = office.account(key);
  const before: AccountForm = stored
    ? accountFormOf(stored)
    : {
        accountName: '',
        accountType,
        narration: '',
        openingBalance: 0,
        balanceType: getBalanceType(accountType),
      };
  const { accountName, narration, ...contact } = { ...before, ...cells } as AccountForm & Cells;
  const fields = partyColumns('').map(({ field }) => field);
  const told = Object.entries(contact).filter(([field]) => field in cells && fields.includes(field));
  const opening = Number(cells['openingBalance']);
  const usual = getBalanceType(accountType);
  const form = {
    ...before,
    accountName,
    narration,
    ...('openingBalance' in cells && {
      openingBalance: Math.abs(opening),
      balanceType: opening < 0 ? opposite(usual) : usual,
    }),
  };
  const saving = accountRecords({ ...form, contact: { ...before.contact, ...Object.fromEntries(told) } }, office);
  if (stored) return saving;
  // That a new one owed nothing is said, too.
  const opened = (account: Account): Account => ({
    ...account,
    accountOpeningBalance:
      account.accountOpeningBalance ??
      newOpeningBalance({
        uniqueKeyAccountEntity: account.uniqueKeyOfAccount,
        createDate: office.settings.bookKeepingStartDate,
        openingBalance: 0,
        crDrType: before.balanceType,
      }),
  });
  return {
    ...saving,
    lists: (numbers) => {
      const { accountList, ...lists } = saving.lists(numbers);
      return { ...lists, accountList: (accountList as unknown as Account[]).map(opened) };
    },
  };
}

function productSaving({ key, cells }: UploadRow, office: Office): Saving {
  const stored = office.row('product', key);
  // Whoever says how much there was of something counts it.
  const inventoryEnable = !stored || Boolean(stored.enableInvoice) || Number(cells['openingStockQty']) > 0;
  const form = { ...(stored && productFormOf(stored)), ...cells, inventoryEnable } as Parameters<
    typeof productRecord
  >[0];
  return { lists: () => ({ productList: [productRecord(form, office)] }), remove: {} };
}

/** New records, and changes of those that have a key: all of them or none. */
export function uploadedRecords({ kind, rows }: Upload, office: Office): Saving {
  const books = storedRows(kind, office);
  const [changes, added] = [rows.filter(({ key }) => key), rows.filter(({ key }) => !key)];
  const problems = [
    ...changes.map(problemFinder({ kind, rows: changes }, true, books)),
    ...added.map(problemFinder({ kind, rows: added }, false, books)),
  ].filter((problem) => problem !== null);
  if (problems.some(({ textKey }) => textKey === 'ROW_OF_NO_RECORD')) throw new Refused('DELETED_MEANWHILE');
  if (problems.length) throw new Refused('ROWS_TO_MEND', { count: problems.length });
  const partyType = kind === 'customer' ? customer : supplier;
  return together(
    rows.map((row) => (kind === 'product' ? productSaving(row, office) : partySaving(partyType, row, office))),
  );
}
