import { expect, test } from 'vitest';
import { round2, roundToEven } from '../../core/money/rounding.ts';
import { lineAmounts, sumOf, type Discount, type Line, type Tax } from './amounts.ts';
import { deliveredBill } from './delivered-bill.ts';
import { deliveryOf, orderStatus } from './deliveries.ts';
import { emptyDocument, type DocumentForm } from './document-form.ts';
import { documentKinds } from './document-kinds.ts';
import { invoiceRecords } from './invoice-records.ts';
import { orderRecords } from './order-records.ts';
import { listsOf, officeWith, seededRandom } from '../testing.ts';
import type { Row } from '../../../protocol/rows.ts';

const random = seededRandom(17);
const upTo = (most: number) => Math.floor(random() * most);
const chance = (share: number) => random() < share;
const some = <T>(most: number, make: (place: number) => T): T[] =>
  Array.from({ length: 1 + upTo(most) }, (_, place) => make(place));

const decimals = { quantityRoundOff: 3, rateRoundOff: 3 };
const { settings } = officeWith({}, decimals);
/** Fewer decimals than when it was ordered leave no rest. */
const lowered = { quantityRoundOff: 0, rateRoundOff: 0, percentRoundOff: 0 };
const discount = (): Discount | null =>
  chance(0.5) ? null : chance(0.5) ? { flat: true, value: round2(random() * 5) } : { flat: false, value: upTo(40) };
const taxes = (): Tax[] =>
  chance(0.4) ? [] : some(2, (at) => ({ account: `tax ${at}`, rate: upTo(280) / 10, inclusive: chance(0.5) }));

function line(at: number, entered: Line): DocumentForm['lines'][0] {
  const texts = { productName: 'Tea', productCode: '', description: '', unit: '', listItemCustomField: '' };
  const product = { key: `line ${at}`, product: `product ${at}`, discount: entered.discount ?? null };
  return { ...texts, ...product, ...lineAmounts(entered, settings) };
}

const parties = {
  saleOrder: 'AccountsEntity_AC_WLK_CST_walk_in_customer_12',
  purchaseOrder: 'AccountsEntity_AC_WLK_SPL_walk_in_supplier_13',
};
type Ordered = keyof typeof parties;

function randomOrder(name: Ordered): DocumentForm {
  const discountOnFlag = upTo(2);
  return {
    ...emptyDocument(name),
    party: parties[name],
    discountOnFlag,
    lines: some(4, (at) => {
      const rate = roundToEven(5 + random() * 400, 3);
      const qty = roundToEven(1 + random() * 30, upTo(4));
      return line(at, { qty, rate, taxes: taxes(), discount: discountOnFlag ? discount() : null });
    }),
    discount: discountOnFlag ? null : discount(),
    taxes: taxes(),
    charges: chance(0.5) ? [] : [{ account: 'freight', name: 'Freight', amount: round2(random() * 20) }],
    roundOff: chance(0.5) ? 0 : round2(random() - 0.5),
  };
}

/** An order that is delivered part by part. */
function delivering(name: Ordered, to: 'sale' | 'purchase', form: DocumentForm) {
  const { store } = documentKinds[name];
  const { mapping } = documentKinds[to];
  const order = listsOf(orderRecords(name, form, officeWith({}, decimals)))[`${name}List`][0];
  let made: Row[] = [];
  let mappings: Row[] = [];
  return {
    total: order['amount'] as number,
    delivery: () => deliveryOf(store, order, () => mappings),
    amounts: () => made.map((row) => row['amount'] as number),
    deliver(chosen: readonly Row[], byHand: Partial<DocumentForm> = {}): void {
      const office = officeWith({ [store]: [order], [to]: made, [mapping.store]: mappings }, lowered);
      const { key } = emptyDocument(to);
      const bill = deliveredBill(to, name, order, chosen, office);
      const lines = bill.lines.map((line) => ({ ...line, key: `${key} ${line.key}` }));
      const saved = listsOf(
        invoiceRecords(to, { ...bill, ...byHand, key, lines, order: form.key, goodsAccount: 'goods' }, office),
      );
      made.push(...saved[`${to}List`]);
      mappings.push(...saved[`${mapping.store}List`]);
    },
    /** Its goods are open again, unless it is only on its way. */
    remove(place: number, isOnItsWay = false) {
      const { uniqueKey } = made[place];
      made = made.filter((row) => row['uniqueKey'] !== uniqueKey);
      if (isOnItsWay) return;
      mappings = mappings.filter((row) => row[mapping.document] !== uniqueKey);
    },
  };
}

test.each([
  ['saleOrder', 'sale'],
  ['purchaseOrder', 'purchase'],
] as const)('whatever parts a %s is delivered in, all of them come to its total', (name, to) => {
  for (let round = 0; round < 300; round++) {
    const { total, delivery, amounts, deliver, remove } = delivering(name, to, randomOrder(name));
    expect(delivery().status).toBe(orderStatus.pending);
    for (let open = delivery().open; open.length; open = delivery().open) {
      const chosen = open.filter(() => chance(0.7));
      deliver(
        (chosen.length ? chosen : open).map(({ line, qty }) => {
          const part = roundToEven(qty * random(), upTo(4));
          return { ...line, qty: part > 0 && chance(0.6) ? Math.min(part, qty) : qty };
        }),
      );
      const count = amounts().length;
      if (count > 1 && chance(0.1)) remove(upTo(count));
    }
    expect(delivery().status).toBe(orderStatus.delivered);
    expect(sumOf(amounts(), (amount) => Math.round(amount * 100))).toBe(Math.round(total * 100));
  }
});

const vat: Tax = { account: 'vat', rate: 10, inclusive: false };
const ten = (rate: number) => [line(0, { qty: 1, rate, taxes: [vat] }), ...Array.from({ length: 9 }, (_, at) => line(at + 1, { qty: 1, rate: 10, taxes: [vat] }))]; // prettier-ignore
const tea = [line(0, { qty: 10, rate: 10 })];
const off = (value: number) => ({ discount: { flat: true, value } });

/** What is delivered each time of the first line, at which rate and what else is changed by hand; and all of the others. */
type Part = [qty: number, rate?: number, byHand?: Partial<DocumentForm>];

test.each<[string, Partial<DocumentForm>, Part[], number[]]>([
  ['a lower rate', { lines: ten(10) }, [[1, 9.5]], [109.45]],
  ['a higher rate', { lines: ten(10) }, [[1, 10.5]], [110.55]],
  ['a rate that was left open', { lines: ten(0) }, [[1, 0.5]], [99.55]],
  ['a lower rate beside a discount in parts', { lines: tea, ...off(20) }, [[5, 8], [5]], [32, 38]],
  ['more than was ordered', { lines: tea }, [[6], [6]], [60, 60]],
  ['a discount that was not given', { lines: tea, ...off(60) }, [[8, 10, { discount: null }], [1]], [80, 4]],
  // What the last goods are not worth is taken off before.
  ['nothing below 0', { lines: tea, roundOff: -0.45 }, [[5], [4.99], [0.01]], [50, 49.55, 0]],
])('an invoice keeps %s', (_, ordered, parts, expected) => {
  const form = { ...emptyDocument('saleOrder'), party: parties.saleOrder, ...ordered };
  const { delivery, amounts, deliver } = delivering('saleOrder', 'sale', form);
  for (const [qty, rate, byHand] of parts) {
    const [first, ...others] = delivery().open.map((open) => open.line);
    deliver([{ ...first, qty, rate: rate ?? first['rate'] }, ...others], byHand);
  }
  expect(amounts()).toEqual(expected);
});

test('what another device has delivered is no rest while its invoice is on its way', () => {
  const form = { ...emptyDocument('saleOrder'), party: parties.saleOrder, lines: tea };
  const { delivery, amounts, deliver, remove } = delivering('saleOrder', 'sale', form);
  const send = (qty: number) => deliver(delivery().open.map((open) => ({ ...open.line, qty })));
  send(6);
  remove(0, true);
  send(4);
  expect(amounts()).toEqual([40]);
});
