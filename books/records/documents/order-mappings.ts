import { entityOfStore } from '../../../protocol/entities.ts';
import type { Row } from '../../../protocol/rows.ts';
import { generateUUID } from '../../core/keys.ts';
import { changed, envelope, type Office } from '../office.ts';
import type { DocumentForm } from './document-form.ts';
import { Refused } from '../money/voucher.ts';
import { deliveryOf } from './deliveries.ts';
import { documentKind, type DocumentKind } from './document-kinds.ts';

/** More than was ordered is delivered on purpose only, and not because somebody else has delivered it meanwhile. */
function checkAwaited({ store, names, madeFrom, mapping }: DocumentKind, form: DocumentForm, office: Office): void {
  const { store: orders, line: ordered } = documentKind(madeFrom!.order!);
  const order = office.record(orders, form.order);
  if (!order) return;
  const mappings = office.recordsNaming(mapping!.store, form.order!);
  for (const { line, qty: left } of deliveryOf(orders, order, () => mappings).lines) {
    const taken = form.lines.find(({ orderLine }) => orderLine === line[ordered.key]);
    const others = mappings.filter((row) => row['uniqueOrderLineItemId'] === line[ordered.key]);
    if (!taken?.awaited || !others.length || left >= Math.min(taken.qty, taken.awaited)) continue;
    const name = office.record(store, others.at(-1)![mapping!.document])?.[names.number] ?? '';
    throw new Refused('DELIVERED_MEANWHILE', { name });
  }
}

/**
 * What the lines take from orders. The mapping follows its line: another quantity changes it, and
 * a line that has left the document gives its quantity back to the order.
 */
export function orderMappings(kind: DocumentKind, form: DocumentForm, office: Office) {
  const { mapping } = kind;
  if (!mapping) return { lists: {}, remove: {} };
  const { entityName, entityId } = entityOfStore(mapping.store)!;
  const present = office.recordsNaming(mapping.store, form.key);
  if (form.order && !present.length) checkAwaited(kind, form, office);
  const rows: Row[] = form.lines.flatMap((line) => {
    const stored = present.find((row) => row[mapping.line] === line.key);
    if (!line.orderLine || !(stored || form.order)) return [];
    const row: Row = {
      [mapping.key]: generateUUID(mapping.prefix),
      [mapping.order]: form.order,
      uniqueOrderLineItemId: line.orderLine,
      [mapping.document]: form.key,
      [mapping.line]: line.key,
      statusCode: 0,
      comment: '',
      createTime: 0,
      ledgerlist: null,
      ...stored,
      ...envelope(office, stored as { serverUpdatedTime: number } | undefined),
      processed_flag: 0,
      version: 0,
      [mapping.quantity]: line.qty,
    };
    return row;
  });
  const staying = new Set(rows.map((row) => row[mapping.key]));
  const gone = present.map((row) => row[mapping.key]).filter((key) => !staying.has(key));
  return { lists: { [entityName]: rows }, remove: { [entityId]: gone } };
}

/** The estimate learns which invoice was made from it, unless it has one. */
export function estimateOf(form: DocumentForm, office: Office) {
  const estimate = office.row('estimate', form.estimate);
  return estimate && !office.row('sale', estimate.uniqueFKSales)
    ? [changed(estimate, { uniqueFKSales: form.key })]
    : [];
}
