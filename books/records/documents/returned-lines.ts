import type { Row } from '../../../protocol/rows.ts';
import { dayNumber } from '../../core/days/days.ts';
import { round2 } from '../../core/money/rounding.ts';
import { amounts, sumOf } from './amounts.ts';
import { documentKind, returnsOf, type DocumentKindName, type ReturnKindName } from './document-kinds.ts';
import { openDocument, type DocumentForm } from './document-form.ts';
import type { Office } from '../office.ts';

export const returnsAgainst = (name: DocumentKindName, document: string, office: Office): readonly Row[] => {
  const kind = returnsOf(name);
  return kind ? (office.naming(kind, document) as readonly Row[]) : [];
};

/** What has come back of each line of an invoice or bill, by the line's key, and the highest rate that was given. */
export function returnedLines(
  name: DocumentKindName,
  document: string,
  office: Office,
  returns = returnsAgainst(name, document, office),
): ReadonlyMap<string, Pick<Row, 'qty' | 'rate'>> {
  const lines = new Map<string, { qty: number; rate: number }>();
  for (const row of returns) {
    const { names, line: lineNames, returns } = documentKind(returnsOf(name)!);
    const mappings = ((row[returns!.mappings] ?? []) as Row[]).filter(
      (mapping) => mapping[returns!.document] === document,
    );
    for (const mapping of mappings) {
      const line = ((row[names.lines] ?? []) as Row[]).find(
        (other) => other[lineNames.key] === mapping[returns!.mappedLine],
      );
      const source: string = mapping[returns!.sourceLine];
      const known = lines.get(source);
      if (line) lines.set(source, { qty: (known?.qty ?? 0) + line.qty, rate: Math.max(known?.rate ?? 0, line.rate) });
    }
  }
  return lines;
}

/** What customers brought back with one line of a return. */
export interface BroughtBack {
  /** The key of the sale's line that it comes from, and the day of that sale. */
  line: string;
  day: number;
  product: string;
  qty: number;
  cents: number;
  /** How much was sold with that line, and for how much, if it is still there. */
  sold?: Pick<BroughtBack, 'qty' | 'cents'>;
}

/** Without what comes from no sale, or from one that is gone. */
export function broughtBackWith(record: Row, saleOf: (key: string) => Row | undefined): BroughtBack[] {
  const mappings = record['saleReturnMappingList'] as Row[] | undefined;
  const worthOf = ({ qty, total }: Row) => ({ qty: qty as number, cents: Math.round(round2(total) * 100) });
  return ((record['saleReturnProductList'] ?? []) as Row[]).flatMap((row) => {
    const key: string = row['uniqueKeySaleReturnProduct'];
    const mapping = mappings?.find((one) => one['uniqueSalesReturnLineItemId'] === key);
    const sale = saleOf(mapping?.['uniqueKeySales'] || record['uniqueFKSaleEntity']);
    if (!sale) return [];
    // Where others name a line, anything may stand.
    const line = String(mapping?.['uniqueSaleLineItemId'] ?? key ?? '');
    const sold = ((sale['saleProductList'] ?? []) as Row[]).find(
      (one) => String(one['uniqueKeyInvoiceProduct']) === line,
    );
    const day = dayNumber(sale['createDate']);
    return [{ line, day, product: row['uniqueKeyFKProduct'], ...worthOf(row), ...(sold && { sold: worthOf(sold) }) }];
  });
}

/** How much of a return's total was given back for one of its documents; phones don't tell it. */
export function givenFor(document: string, record: Row, name: ReturnKindName): number {
  const told: number | undefined = record['returnedTotals']?.[document];
  if (told !== undefined) return told;
  const { returns, names, line: lineNames } = documentKind(name);
  const lines = (record[names.lines] ?? []) as Row[];
  const own = new Set(
    ((record[returns!.mappings] ?? []) as Row[])
      .filter((row) => row[returns!.document] === document)
      .map((row) => row[returns!.mappedLine]),
  );
  const all = sumOf(lines, ({ total }) => total);
  const part = all ? sumOf(lines, (line) => (own.has(line[lineNames.key]) ? line['total'] : 0)) / all : 1;
  return round2(record['amount'] * part);
}

/** What of a return's own total that comes to: what came back at a lower rate, or with less of a charge, was worth less. */
export function paidBack(given: number, totals: Readonly<Record<string, number>> | undefined, total: number): number {
  const all = sumOf(Object.values(totals ?? {}), (one) => one);
  return all ? round2((given * total) / all) : given;
}

/**
 * What customers or suppliers have returned is part of their return: the document cannot be another's any more, nor have
 * less of it, or cheaper, nor be worth less than what came back. What is stored that way already may stay.
 */
export function contradictsReturns(name: DocumentKindName, form: DocumentForm, office: Office): boolean {
  const returns = returnsAgainst(name, form.key, office);
  const record = office.record(documentKind(name).store, form.key);
  if (!returns.length || !record) return false;
  const stored = openDocument(name, record, office);
  const [before, now] = [stored, form].map(({ lines }) => new Map(lines.map((line) => [line.key, line])));
  const isLess = (key: string, field: 'qty' | 'rate', returned: number) =>
    (now.get(key)?.[field] ?? 0) < Math.min(returned, before.get(key)?.[field] ?? 0);
  const [worthBefore, worth] = [stored, form].map((document) => amounts(document, office.settings).total);
  const given = sumOf(returns, (row) =>
    paidBack(givenFor(form.key, row, returnsOf(name)!), row['returnedTotals'], row['amount']),
  );
  return (
    form.party !== stored.party ||
    [...returnedLines(name, form.key, office, returns)].some(
      ([key, { qty, rate }]) => isLess(key, 'qty', qty) || isLess(key, 'rate', rate),
    ) ||
    worth < Math.min(worthBefore, round2(given))
  );
}

/** Whether a document is moved to a day after something of it came back. Where it stood that way before, it may stay. */
export function isMovedBehindReturn(name: DocumentKindName, form: DocumentForm, office: Office): boolean {
  const day = dayNumber(form.createDate);
  const returns = returnsAgainst(name, form.key, office);
  if (!returns.some((row) => dayNumber(row['createDate']) < day)) return false;
  return dayNumber(office.record(documentKind(name).store, form.key)?.['createDate']) !== day;
}

/** Whether anything was returned of an invoice or bill, line by line or as an amount. */
export const isReturned = (name: DocumentKindName, document: string, office: Office): boolean =>
  returnsAgainst(name, document, office).length > 0;
