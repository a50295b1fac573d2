import type { Row } from '../../protocol/rows.ts';
import { documentKind, returnsOf, type DocumentKindName } from './document-kinds.ts';
import type { Office } from './office.ts';

const returnsAgainst = (name: DocumentKindName, document: string, office: Office): readonly Row[] => {
  const kind = returnsOf(name);
  return kind ? (office.naming(kind, document) as readonly Row[]) : [];
};

/** What has come back of each line of an invoice or bill, by the line's key. */
export function returnedQuantities(name: DocumentKindName, document: string, office: Office): Map<string, number> {
  const quantities = new Map<string, number>();
  for (const row of returnsAgainst(name, document, office)) {
    const { names, line: lineNames, returns } = documentKind(returnsOf(name)!);
    const mappings = ((row[returns!.mappings] ?? []) as Row[]).filter(
      (mapping) => mapping[returns!.document] === document,
    );
    for (const mapping of mappings) {
      const line = ((row[names.lines] ?? []) as Row[]).find(
        (other) => other[lineNames.key] === mapping[returns!.mappedLine],
      );
      const source: string = mapping[returns!.sourceLine];
      if (line) quantities.set(source, (quantities.get(source) ?? 0) + line.qty);
    }
  }
  return quantities;
}

/** Whether anything was returned of an invoice or bill, line by line or as an amount. */
export const isReturned = (name: DocumentKindName, document: string, office: Office): boolean =>
  returnsAgainst(name, document, office).length > 0;
