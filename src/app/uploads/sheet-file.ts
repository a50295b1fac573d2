import { read, SSF, utils, write, type CellObject } from '@e965/xlsx';
import {
  columnsOf,
  type Cells,
  type StoredRow,
  type UploadColumn,
  type UploadKind,
  type UploadRow,
} from '../../../books/records/uploaded-rows.ts';
import { amountFromText } from '../core/look/typed-amount.ts';
import { protect, readCsv, unprotect, writeCsv } from './csv-file.ts';
import { findDecimalMark, type DecimalMark, type NumberFormat } from './decimal-mark.ts';
import { withTextColumns } from './text-columns.ts';

/** Larger files, in bytes, and longer lists would block the window. Users import them in parts. */
const largestFile = 10_000_000;
const largestSheet = 200_000_000;
export const mostRows = 20_000;

const bookTypes = { XLS: 'biff8', XLSX: 'xlsx' } as const;
export type Format = 'CSV' | keyof typeof bookTypes;

/** A file that can't be used. The message is the key of a text, `of` what the text mentions. */
export class Unusable extends Error {
  readonly of: object;
  constructor(key: string, of: object = {}) {
    super(key);
    this.of = of;
  }
}

/** The size of an XLSX file's contents, in bytes: a small file may contain a very large sheet. */
function unpackedSize(bytes: Uint8Array): number {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (bytes.length < 4 || view.getUint32(0) !== 0x504b0304) return bytes.length;
  let size = 0;
  for (let at = bytes.indexOf(0x50); at >= 0 && at + 46 <= bytes.length; at = bytes.indexOf(0x50, at + 1)) {
    if (view.getUint32(at) === 0x504b0102) size += view.getUint32(at + 24, true);
  }
  return size;
}

/** Older spreadsheet programs don't write CSV files as UTF-8. */
function textOf(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    const isWide = bytes[0] === 0xff && bytes[1] === 0xfe;
    return new TextDecoder(isWide ? 'utf-16le' : 'windows-1252').decode(bytes);
  }
}

const isZip = ([first, second]: Uint8Array) => first === 0x50 && second === 0x4b;
/** Many programs also give text files and web pages the ending .xls. */
const isBinary = (bytes: Uint8Array) => isZip(bytes) || (bytes[0] === 0xd0 && bytes[1] === 0xcf) || bytes[0] === 0x09;

interface Sheet {
  rows: readonly (readonly (CellObject | string | undefined)[])[];
  /** What separates the cells of a text file. */
  separator?: string;
  /** Whether the file counts days from 1904 on. */
  date1904?: boolean;
}

/** The first sheet of a file. */
function sheetOf(bytes: Uint8Array, isText: boolean): Sheet {
  if (unpackedSize(bytes) > largestSheet) throw new Unusable('FILE_TOO_LARGE');
  const text = isText ? textOf(bytes) : '';
  const isPage = /^\s*</.test(text);
  const options = { cellHTML: false, cellText: false, cellNF: true, dense: true, sheets: 0 };
  // Only XLSX files can have formulas without a result. The library returns them as empty cells with a formula.
  const formulas = { cellFormula: isZip(bytes), sheetStubs: isZip(bytes) };
  try {
    if (isText && !isPage) return readCsv(text);
    const book = isPage
      ? read(text, { ...options, type: 'string', raw: true })
      : read(bytes, { ...options, ...formulas });
    const rows = book.Sheets[book.SheetNames[0]]?.['!data'] ?? [];
    return { rows, date1904: !!book.Workbook?.WBProps?.date1904 };
  } catch {
    throw new Unusable('FILE_CANNOT_BE_READ');
  }
}

type Cell = string | number | boolean | Date | undefined;

const isFilled = (cell: CellObject | string | undefined): boolean =>
  typeof cell === 'string' ? !!cell.trim() : !!cell && (cell.t === 'z' ? !!cell.f : cell.v !== '');

/** Whether a cell has no format of its own. All its digits count, even if a narrow cell shows 7.1E+11. */
const isPlain = (format: string) => /^(General|@)$|E\+/i.test(format);

interface DaysShown {
  dateNF: string;
  date1904: boolean;
}

/** A cell's number if its column has figures, otherwise the text that the spreadsheet shows. */
function valueOf(cell: CellObject | string | undefined, isFigure: boolean, days: DaysShown): Cell {
  if (!cell || typeof cell === 'string') return cell;
  // A formula without a result.
  if (cell.t === 'z') return cell.f && '#N/A';
  const format = String(cell.z ?? 'General');
  if (cell.t === 'e' || cell.t === 'b') return utils.format_cell(cell);
  if (cell.t !== 'n' || isPlain(format)) return cell.v;
  // A number outside the calendar remains a number.
  const plainly = (SSF.is_date(format) && (SSF.format('m/d/yy', cell.v, days) as string)) || cell.v;
  if (isFigure) return plainly;
  try {
    // The library would take the points in dd.mm.yyyy for fractions of seconds.
    return SSF.format(format.replace(/(?<=[dmy])\.(?!0)/gi, '\\.'), cell.v, days) || plainly;
  } catch {
    // The library doesn't know every sign in the formats of other programs.
    return plainly;
  }
}

/** How headings are compared. Only the one of the keys must be written exactly as it is. */
const plain = (heading: string) => (heading === keyColumn.heading ? heading : heading.toLowerCase().replace(/\s/g, ''));

const newHeadings = {
  customer: ['customername', 'suppliername'],
  supplier: ['customername', 'suppliername'],
  product: ['productname'],
};
const refusals = {
  customer: ['YOU_CAN_ONLY_UPLOAD_NEW_CLIENTS_HERE_MSG', 'YOU_CAN_ONLY_UPLOAD_EXISTING_CLIENTS_HERE_MSG'],
  supplier: ['YOU_CAN_ONLY_UPLOAD_NEW_SUPPLIERS_HERE_MSG', 'YOU_CAN_ONLY_UPLOAD_EXISTING_SUPPLIERS_HERE_MSG'],
  product: ['YOU_CAN_ONLY_UPLOAD_NEW_PRODUCTS_HERE_MSG', 'YOU_CAN_ONLY_UPLOAD_EXISTING_PRODUCTS_HERE_MSG'],
};

/** The longest text of a cell. The library cuts off the rest, or never ends. */
const mostLetters = { XLS: 4_000, XLSX: 32_767 };

type Column = Omit<UploadColumn, 'titleKey'>;

/** Sheets of existing records begin with their keys. */
const keyColumn: Column = { field: 'key', heading: 'Id' };
const sheetColumns = (kind: UploadKind, isUpdate: boolean): readonly Column[] =>
  isUpdate
    ? [keyColumn, ...columnsOf(kind, true).map((one, at) => (at ? one : { ...one, heading: `${one.heading}*` }))]
    : columnsOf(kind, false);

/**
 * Finds our columns by their headings. They can stand in any order, and some may be missing. Other columns are only
 * accepted to the right of ours.
 */
function placedColumns(kind: UploadKind, isUpdate: boolean, headings: readonly string[], lines: Sheet['rows']) {
  const columns = sheetColumns(kind, isUpdate);
  const nameAt = isUpdate ? 1 : 0;
  const names = isUpdate ? [plain(columns[nameAt].heading)] : newHeadings[kind];
  const byHeading = new Map(
    columns.flatMap((column, at) =>
      (at === nameAt ? names : [plain(column.heading)]).map((heading) => [heading, column] as const),
    ),
  );
  const found = headings.map((heading) => byHeading.get(plain(heading)));
  if (!columns.slice(0, nameAt + 1).every((column) => found.includes(column)))
    throw new Unusable(refusals[kind][nameAt]);
  // If our last column is missing, it may be the one with the unknown heading.
  const end = found.includes(columns.at(-1)) ? found.findLastIndex((column) => column) : Infinity;
  return found.flatMap((column, at) => {
    const name = headings[at].trim();
    if (column && found.indexOf(column) < at) throw new Unusable('COLUMN_STANDS_TWICE', { name });
    if (!column && name && at < end && lines.some((line) => isFilled(line[at])))
      throw new Unusable('COLUMN_IS_UNKNOWN', { name });
    return column ? [{ ...column, at }] : [];
  });
}

interface Asked extends NumberFormat {
  kind: UploadKind;
  isUpdate: boolean;
  dayFormat: 'dd/mm/yyyy' | 'm/d/yyyy';
}

/** The rows of a file. */
export interface SheetRows extends Array<UploadRow> {
  /** A figure such as 1,250 if the file doesn't tell whether it means a thousand. It was read so. */
  unclear?: string;
}

export function readSheet(bytes: Uint8Array, name: string, asked: Asked): SheetRows {
  const { kind, isUpdate, currency, dayFormat } = asked;
  const type = /\.(csv|xlsx?)$/.exec(name)?.[1];
  if (!type) throw new Unusable('BATCHUPLOAD_INVALID_FILE_TYPE');
  if (bytes.length > largestFile) throw new Unusable('FILE_TOO_LARGE');
  const sheet = sheetOf(bytes, type === 'csv' || !isBinary(bytes));
  const days = { dateNF: dayFormat, date1904: !!sheet.date1904 };
  const [first = [], ...below] = sheet.rows.filter((row) => row.some(isFilled));
  const headings = Array.from(first, (cell) => String(valueOf(cell, false, days) ?? ''));
  const columns = placedColumns(kind, isUpdate, headings, below);
  const lines = below.filter((line) => columns.some(({ at }) => isFilled(line[at])));
  if (lines.length > mostRows) throw new Unusable('TOO_MANY_ROWS');

  const values = lines.map((line) =>
    columns.map(({ at, places }) => {
      const value = valueOf(line[at], !!places, days);
      return typeof value === 'string' ? unprotect(value) : value;
    }),
  );
  const figures = values.flatMap((row) => row.filter((value, at) => columns[at].places && typeof value === 'string'));
  const { mark, unclear } = findDecimalMark(figures as string[], sheet.separator, asked);
  const cellOf = (cell: Cell, { places, isSided }: Column) => {
    const text = String(cell ?? '');
    if (!places) return text;
    const amount = typeof cell === 'number' ? cell : amountFromText(text, mark, currency);
    return amount === undefined || (Number(amount) < 0 && !isSided) ? text : (amount ?? 0);
  };
  const rows = values.map((row): UploadRow => {
    const { key, ...cells }: Cells = Object.fromEntries(
      row.map((cell, at) => [columns[at].field, cellOf(cell, columns[at])]),
    );
    return isUpdate ? { key: key as string, cells } : { cells };
  });
  return Object.assign(rows, { unclear });
}

/** An empty sheet to fill in, or one with the existing records to change. */
export function writeSheet(
  kind: UploadKind,
  format: Format,
  stored?: readonly StoredRow[],
  decimalMark: DecimalMark = '.',
): Uint8Array<ArrayBuffer> {
  const columns = sheetColumns(kind, !!stored);
  const rows = (stored ?? []).map(({ key, cells }) =>
    columns.map(({ field, places }) => {
      const cell = field === keyColumn.field ? key : cells[field];
      return places ? ((cell ?? null) as number | null) : String(cell ?? '');
    }),
  );
  const table = [columns.map(({ heading }) => heading), ...rows];
  if (format === 'CSV') return writeCsv(table, decimalMark);

  const text = (said: string): CellObject => {
    if (said.length > mostLetters[format]) throw new Unusable('TEXT_TOO_LONG_FOR_FILE');
    // An apostrophe that belongs to the text must not be taken for one that protects it.
    return { t: 's', v: unprotect(said) === said ? said : protect(said), z: '@' };
  };
  const sheet = utils.aoa_to_sheet(
    table.map((row) => row.map((cell) => (typeof cell === 'string' ? text(cell) : cell))),
  );
  sheet['!cols'] = columns.map(({ field, places }) => ({ wch: field === keyColumn.field ? 12 : places ? 16 : 24 }));
  const book = utils.book_new(sheet, 'Sheet1');
  // Without a table of texts, the older format cuts them off after 255 letters.
  const options = { type: 'array', bookType: bookTypes[format], bookSST: true } as const;
  const bytes = new Uint8Array(write(book, options) as ArrayBuffer);
  return withTextColumns(bytes, (column) => !columns[column]?.places);
}
