import { keyColumn } from '../../../protocol/entities.ts';
import type { Row } from '../../../protocol/rows.ts';
import { round2 } from '../../core/money/rounding.ts';
import type { Office } from '../office.ts';
import { quantity } from '../stock/stock-steps.ts';
import { amounts, lineAmounts, sumOf, type Discount } from './amounts.ts';
import { deliveryOf } from './deliveries.ts';
import { lineOf, openDocument, type DocumentForm, type DocumentLine } from './document-form.ts';
import { documentKind, type DocumentKindName } from './document-kinds.ts';
import { asAgreed, inProportion, sharedBelow, sharedDiscount, type ShareOf } from './shares.ts';

/** What has become of an order so far. */
interface Delivered {
  /** How much of its lines is still to be delivered, by their keys. */
  open: ReadonlyMap<string, number>;
  /** The documents that have delivered the rest. */
  by: readonly DocumentForm[];
}

function deliveredOf(name: DocumentKindName, from: DocumentKindName, order: Row, office: Office): Delivered {
  const { mapping, store: delivering } = documentKind(name);
  const { store, line: names } = documentKind(from);
  const mappings = office.recordsNaming(mapping!.store, order[keyColumn(store)!]);
  const { open } = deliveryOf(store, order, () => mappings);
  const documents = new Set(mappings.map((row) => row[mapping!.document] as string));
  return {
    open: new Map(open.map(({ line, qty }) => [line[names.key], qty])),
    by: [...documents].flatMap((key) => {
      const row = office.record(delivering, key);
      return row ? [openDocument(name, row, office)] : [];
    }),
  };
}

const reckoned = (line: DocumentLine, discount: Discount | null): DocumentLine => ({
  ...line,
  discount,
  ...lineAmounts({ ...line, discount }, asAgreed),
});

/** In proportion to the goods, but never more than the others have left; the last one takes all of that. */
const besideOthers =
  (part: number, isLast: boolean, takenOf: (charge?: string) => number): ShareOf =>
  (amount, charge) => {
    const left = Math.max(0, round2(amount - takenOf(charge)));
    return isLast ? left : Math.min(left, inProportion(part)(amount));
  };

/**
 * The same documents as if nothing had been changed since it was ordered: no rate, no tax, nothing added, and no more of
 * anything than was agreed. Whoever completes a line, or the order, takes the rest of its discounts and charges. Nor does
 * a discount that an earlier one did not give make the newest too dear.
 */
function asOrdered(order: DocumentForm, documents: readonly DocumentForm[], totalOff: (of: DocumentForm) => number) {
  const left = new Map<string, number>();
  const take = (what: string, agreed: number, wanted: number) => {
    const rest = left.get(what) ?? agreed;
    const taken = Math.min(rest, wanted);
    left.set(what, quantity(rest - taken));
    return taken;
  };
  return documents.map((document, place): DocumentForm => {
    const isNewest = place === documents.length - 1;
    const lines = document.lines.flatMap((line) => {
      const ordered = order.lines.find(({ key }) => key === line.orderLine);
      if (!ordered) return [];
      const qty = take(ordered.key, ordered.qty, line.qty);
      const wanted = isNewest || left.get(ordered.key) === 0 ? Infinity : line.discountAmount;
      const discount = sharedDiscount(ordered.discount, (amount) => take(`${ordered.key} off`, amount, wanted));
      return reckoned({ ...ordered, qty }, discount);
    });
    const isLast = order.lines.every(({ key, qty }) => (left.get(key) ?? qty) <= 0);
    const below = sharedBelow(order, (amount, charge) => {
      const own = charge
        ? sumOf(document.charges, (other) => (other.account === charge ? other.amount : 0))
        : totalOff(document);
      return take(charge ?? 'off', amount, isLast || (isNewest && !charge) ? Infinity : own);
    });
    return { ...order, ...below, lines, roundOff: document.roundOff };
  });
}

/**
 * An order with the chosen lines only, at the rates that they are delivered at. Its flat amounts are shared among the
 * documents that deliver it, in proportion to the goods. What rounding has left over of its total comes with the last of
 * them; what somebody has changed stays changed. No document goes below 0: what the goods of the last ones are not worth
 * is taken off before.
 */
export function deliveredBill(
  name: DocumentKindName,
  from: DocumentKindName,
  record: Row,
  chosen: readonly Row[],
  office: Office,
): DocumentForm {
  const order = openDocument(from, record, office);
  const { open, by } = deliveredOf(name, from, record, office);
  const waiting = new Set(open.keys());
  const delivered = by.flatMap((document) => document.lines);
  const totalOf = (document: DocumentForm) => amounts(document, office.settings).total;
  const totalOff = (document: DocumentForm) => amounts(document, office.settings).discountAmount;

  const lines = chosen.map((row) => {
    const line = lineOf(documentKind(from), row);
    const isLast = quantity((open.get(line.key) ?? 0) - line.qty) <= 0;
    if (isLast) waiting.delete(line.key);
    const part = line.qty / (order.lines.find(({ key }) => key === line.key)?.qty || line.qty);
    const others = delivered.filter(({ orderLine }) => orderLine === line.key);
    const share = besideOthers(part, isLast, () => sumOf(others, ({ discountAmount }) => discountAmount));
    const gross = round2(line.qty * line.rate);
    return {
      ...reckoned(
        line,
        sharedDiscount(line.discount, (amount) => Math.min(gross, share(amount))),
      ),
      orderLine: line.key,
      awaited: row['awaited'],
    };
  });

  const isLast = !waiting.size;
  const [now, whole] = [lines, order.lines].map((some) => sumOf(some, ({ total }) => total));
  const takenOf = (charge?: string) =>
    sumOf(by, (document) =>
      charge ? sumOf(document.charges, ({ account, amount }) => (account === charge ? amount : 0)) : totalOff(document),
    );
  const share = besideOthers(whole && now / whole, isLast, takenOf);
  const { discount, charges } = sharedBelow(order, (amount, charge) =>
    charge ? share(amount, charge) : Math.min(now, share(amount)),
  );
  // Freight is often billed at once: no paper says that it costs nothing afterwards.
  const made = { ...order, lines, discount, charges: charges.filter(({ amount }) => amount), roundOff: 0 };
  const leftOver = round2(totalOf(order) - sumOf(asOrdered(order, [...by, made], totalOff), totalOf));
  // One of the others may not have arrived yet: what it has delivered is no rest.
  const all = Map.groupBy([...delivered, ...lines], ({ orderLine }) => orderLine);
  const isWhole = order.lines.every(
    ({ key, qty }) => quantity(qty - sumOf(all.get(key) ?? [], (line) => line.qty)) <= 0,
  );
  return { ...made, roundOff: Math.max(0 - totalOf(made), isWhole ? leftOver : Math.min(0, leftOver)) };
}
