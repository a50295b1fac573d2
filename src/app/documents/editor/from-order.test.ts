import { expect, test } from 'vitest';
import { round2, roundToEven } from '../../../../books/core/rounding.ts';
import { lineAmounts, sumOf, type Discount, type Tax } from '../../../../books/records/documents/amounts.ts';
import { deliveryOf, orderStatus } from '../../../../books/records/documents/deliveries.ts';
import { emptyDocument, type DocumentForm } from '../../../../books/records/documents/document-form.ts';
import { documentKinds } from '../../../../books/records/documents/document-kinds.ts';
import { invoiceRecords } from '../../../../books/records/documents/invoice-records.ts';
import { orderRecords } from '../../../../books/records/documents/order-records.ts';
import { listsOf, officeWith, seededRandom } from '../../../../books/records/testing.ts';
import type { Row } from '../../../../protocol/rows.ts';
import { startOf } from './start.ts';

const random = seededRandom(17);
const upTo = (most: number) => Math.floor(random() * most);
const chance = (share: number) => random() < share;
const some = <T>(most: number, make: (place: number) => T): T[] =>
  Array.from({ length: 1 + upTo(most) }, (_, place) => make(place));

const decimals = { quantityRoundOff: 3, rateRoundOff: 3 };
const { settings } = officeWith({}, decimals);
const discount = (): Discount | null =>
  chance(0.5) ? null : chance(0.5) ? { flat: true, value: round2(random() * 5) } : { flat: false, value: upTo(40) };
const taxes = (): Tax[] =>
  chance(0.4) ? [] : some(2, (at) => ({ account: `tax ${at}`, rate: upTo(280) / 10, inclusive: chance(0.5) }));

function randomOrder(name: 'saleOrder' | 'purchaseOrder', party: string): DocumentForm {
  const discountOnFlag = upTo(2);
  return {
    ...emptyDocument(name),
    party,
    discountOnFlag,
    lines: some(4, (at) => {
      const rate = roundToEven(5 + random() * 400, 3);
      const qty = roundToEven(1 + random() * 30, upTo(4));
      const entered = { qty, rate, taxes: taxes(), discount: discountOnFlag ? discount() : null };
      const texts = { productName: 'Tea', productCode: '', description: '', unit: '', listItemCustomField: '' };
      return { ...texts, ...entered, ...lineAmounts(entered, settings), key: `line ${at}`, product: `product ${at}` };
    }),
    discount: discountOnFlag ? null : discount(),
    taxes: taxes(),
    charges: chance(0.5) ? [] : [{ account: 'freight', name: 'Freight', amount: round2(random() * 20) }],
    roundOff: chance(0.5) ? 0 : round2(random() - 0.5),
  };
}

test.each([
  ['saleOrder', 'sale', 'AccountsEntity_AC_WLK_CST_walk_in_customer_12'],
  ['purchaseOrder', 'purchase', 'AccountsEntity_AC_WLK_SPL_walk_in_supplier_13'],
] as const)('whatever parts a %s is delivered in, all of them come to its total', (name, to, party) => {
  const { store } = documentKinds[name];
  const { store: mappingStore } = documentKinds[to].mapping;
  for (let round = 0; round < 300; round++) {
    const form = randomOrder(name, party);
    const order = listsOf(orderRecords(name, form, officeWith({}, decimals)))[`${name}List`][0];
    let made: Row[] = [];
    let mappings: Row[] = [];
    const delivery = () => deliveryOf(store, order, () => mappings);
    expect(delivery().status).toBe(orderStatus.pending);
    for (let open = delivery().open; open.length; open = delivery().open) {
      const chosen = open.filter(() => chance(0.7));
      const selectedLineItemList = (chosen.length ? chosen : open).map(({ line, qty }) => {
        const part = roundToEven(qty * random(), upTo(4));
        return { ...line, qty: part > 0 && chance(0.6) ? Math.min(part, qty) : qty };
      });
      const office = officeWith({ [store]: [order], [to]: made, [mappingStore]: mappings }, decimals);
      const source = { origin: 'order', key: form.key, chosen: { selectedLineItemList } } as const;
      const saved = listsOf(invoiceRecords(to, startOf(to, source, office)!, office));
      made.push(...saved[`${to}List`]);
      mappings.push(...saved[`${mappingStore}List`]);
      if (made.length > 1 && chance(0.1)) {
        // One of them is deleted: its goods are open again.
        const { uniqueKey } = made[upTo(made.length)];
        made = made.filter((row) => row['uniqueKey'] !== uniqueKey);
        mappings = mappings.filter((row) => row[documentKinds[to].mapping.document] !== uniqueKey);
      }
    }
    expect(delivery().status).toBe(orderStatus.delivered);
    expect(sumOf(made, (row) => Math.round(row['amount'] * 100))).toBe(Math.round(order['amount'] * 100));
  }
});
