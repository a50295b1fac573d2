import type { Row } from '../../../protocol/rows.ts';
import { documentKind, returnsOf, type DocumentKindName } from './document-kinds.ts';
import type { DocumentForm } from './document-form.ts';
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

/**
 * What customers or suppliers have returned is part of their return: the document cannot be another's any more, nor have
 * less of it, or cheaper.
 */
export function contradictsReturns(name: DocumentKindName, form: DocumentForm, office: Office): boolean {
  if (!isReturned(name, form.key, office)) return false;
  const stored = office.record(documentKind(name).store, form.key);
  const kept = new Map(form.lines.map((line) => [line.key, line]));
  return (
    form.party !== stored?.uniqueKeyFKAccount ||
    [...returnedLines(name, form.key, office)].some(([key, { qty, rate }]) => {
      const line = kept.get(key);
      return !line || line.qty < qty || line.rate < rate;
    })
  );
}

/** Whether anything was returned of an invoice or bill, line by line or as an amount. */
export const isReturned = (name: DocumentKindName, document: string, office: Office): boolean =>
  returnsAgainst(name, document, office).length > 0;
