import Papa from 'papaparse';

/** What separates cells. A list of one column has no separator, so the first one never occurs. */
const separators = [Papa.UNIT_SEP, ',', ';', '\t', '|'];

const month = '(jan|ene|fe[bv]|fév|ma[eiry]|mär|a[bpv]r|ju[iln]|ago|aug|aoû|sep|set|o[cku]t|nov|d[eéi][cz])';
/** Texts that spreadsheet programs take for a formula, a number such as 1E5, a time or a day, in several languages. */
const misread = [
  /^[=+\-@]/,
  /^[\d.,]+e[+-]?\d+$/i,
  /^\d{1,2}(:\d\d)*\s*[ap]m?$/i,
  new RegExp(`^(?=.*\\d)[\\d\\s.,/-]*${month}\\p{L}*[\\d\\s.,/-]*$`, 'iu'),
];
const shortNumber = /^(0|[1-9]\d{0,8})$/;

/** Whether a spreadsheet program would change a text of a CSV file, such as 0712, 1/2 or =1+1. */
function isMisread(text: string): boolean {
  const plain = text.replace(/^['\s]+/, '').trimEnd();
  const isNumeric = /\p{Nd}/u.test(plain) && !/\p{L}/u.test(plain.replace('R$', ''));
  return (isNumeric && !shortNumber.test(plain)) || misread.some((pattern) => pattern.test(plain));
}

/** An apostrophe before a text makes spreadsheet programs leave it as it is. */
export const protect = (text: string): string => (isMisread(text) ? `'${text}` : text);
export const unprotect = (text: string): string =>
  text.startsWith("'") && isMisread(text.slice(1)) ? text.slice(1) : text;

const allDigits = new Intl.NumberFormat('en', { useGrouping: false, maximumFractionDigits: 20 });
/**
 * Two and three decimals become four: programs in other countries would read 1,125 as a thousand and, in India, 1,12 as
 * a hundred.
 */
const figureText = (figure: number, decimalMark: string) =>
  allDigits
    .format(figure)
    .replace(/\.\d\d\d?$/, (decimals) => decimals.padEnd(5, '0'))
    .replace('.', decimalMark);

export function readCsv(text: string): { rows: string[][]; separator: string } {
  // Some programs write the separator into a line of its own.
  const lines = text.replace(/\r\n?/g, '\n').replace(/^(sep=.|\s*)\n/i, '');
  const parse = (delimiter: string, preview = 0) => Papa.parse<string[]>(lines, { delimiter, newline: '\n', preview });
  const widths = separators.map((separator) => parse(separator, 1).data[0]?.length ?? 0);
  const separator = separators[widths.indexOf(Math.max(...widths))];
  const { data, errors } = parse(separator);
  // A text without its second quotation mark would contain the rows below it.
  if (errors.length) throw new Error(errors[0].message);
  return { rows: data, separator };
}

/** Programs in countries with a decimal comma expect semicolons between the cells. */
export function writeCsv(rows: readonly (string | number | null)[][], decimalMark: '.' | ','): Uint8Array<ArrayBuffer> {
  const texts = rows.map((row) =>
    row.map((cell) => (typeof cell === 'number' ? figureText(cell, decimalMark) : protect(cell ?? ''))),
  );
  const delimiter = decimalMark === ',' ? ';' : ',';
  // Without the mark at the beginning, some programs don't recognise the encoding.
  return new TextEncoder().encode(Papa.BYTE_ORDER_MARK + Papa.unparse(texts, { delimiter }));
}
