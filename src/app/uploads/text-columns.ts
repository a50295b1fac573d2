import { CFB } from '@e965/xlsx';

/** Where both kinds of files keep the first format that a cell names besides the usual one. */
const [inXlsx, inXls] = [1, 17];
const columnRecord = 0x7d;

/**
 * A file whose first format is text, with whole columns of it: what is typed below their last cell keeps its zeros, too.
 * The library only writes formats of cells.
 */
export function withTextColumns(file: Uint8Array, isText: (column: number) => boolean): Uint8Array<ArrayBuffer> {
  const parts = CFB.read(file, { type: 'buffer' });
  const sheet = CFB.find(parts, '/xl/worksheets/sheet1.xml');
  if (sheet) {
    const xml = new TextDecoder().decode(Uint8Array.from(sheet.content));
    const formatted = xml.replace(/<col min="(\d+)"/g, (column, place: string) =>
      isText(Number(place) - 1) ? `${column} style="${inXlsx}"` : column,
    );
    sheet.content = new TextEncoder().encode(formatted);
  } else {
    const book = CFB.find(parts, '/Workbook');
    const bytes = Uint8Array.from(book.content);
    const view = new DataView(bytes.buffer);
    // Records one after another: their kind, their length, and what they say.
    for (let at = 0; at + 4 <= bytes.length; at += 4 + view.getUint16(at + 2, true)) {
      const isColumn = view.getUint16(at, true) === columnRecord;
      if (isColumn && isText(view.getUint16(at + 4, true))) view.setUint16(at + 10, inXls, true);
    }
    book.content = bytes;
  }
  return Uint8Array.from(CFB.write(parts, { type: 'buffer', fileType: sheet ? 'zip' : 'cfb' }));
}
