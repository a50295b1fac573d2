/*
 * Checks what a form holds when a document is begun anew, edited, duplicated or made from an
 * estimate or order, and which taxes are offered for it. Rows shaped like stored ones go into an
 * office built by officeWith, and startOf turns them into a form. The test of partial deliveries
 * also saves each form through invoiceRecords and feeds the rows back, so that every delivery
 * finds the earlier ones. The last tests call the tax functions directly, without a form being
 * opened.
 */
import { expect, test, vi } from 'vitest';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { dayOf, today } from '../../../../books/core/days/days.ts';
import type { DeviceSettings } from '../../../../books/core/settings/settings.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import { lineAmounts, sumOf } from '../../../../books/records/documents/amounts.ts';
import { emptyDocument, type DocumentForm } from '../../../../books/records/documents/document-form.ts';
import { invoiceRecords } from '../../../../books/records/documents/invoice-records.ts';
import { listsOf, officeWith } from '../../../../books/records/testing.ts';
import type { Row } from '../../../../protocol/rows.ts';
import { startOf, type Source } from './start.ts';
import { asBorne, asChanged, offeredTaxes, taxesOf, usualTaxes } from '../../forms/taxes/offered-taxes.ts';

// No test runs into the next day.
vi.setSystemTime(new Date(2026, 3, 18, 12));

/**
 * A tax account that is in use (enable 0), stands on the whole bill, comes on top of the price and
 * is ticked at first. The rates are a JSON string, and whatever is in more overrides the details
 * before it.
 */
const tax = (key: string, rates: string, more: object = {}): Row => ({
  uniqueKeyOfAccount: key,
  nameOfAccount: key,
  accountType: 8,
  enable: 0,
  taxDetailEntity: {
    taxType: 1,
    taxInclExcl: 0,
    taxApplicableOn: 0,
    initiallyChecked: true,
    defaultTaxes: rates,
    ...more,
  },
});
/**
 * Each account after the first differs in one respect that decides whether or how it is offered:
 * inclusive, on lines, not ticked at first, or of the other tax type. The first has its default
 * rate in second place, so taking simply the first rate would give 5 instead of 18.
 */
const account = [
  tax('usual', '[{"taxValue":5,"isDefault":false},{"taxValue":18,"isDefault":true}]'),
  tax('inside', '[{"taxValue":2,"isDefault":true}]', { taxInclExcl: 1 }),
  tax('on lines', '[]', { taxApplicableOn: 1 }),
  tax('on demand', '[]', { initiallyChecked: false }),
  tax('on purchases', '[]', { taxType: 2 }),
];
const customer = officeWith()
  .rows('account')
  .find((row) => row.systemAccountKey === 'AC_WLK_CST') as Account;

/** An invoice as an earlier save has stored it. */
function stored(more: Partial<DocumentForm>): Row {
  // The row is made by the same code that saves invoices, so these tests follow its format. With 2
  // at a rate of 50 the line comes to 100.
  const office = officeWith();
  const text = { productCode: '', description: '', unit: '', listItemCustomField: '', discount: null };
  const tea = {
    ...text,
    key: 'line',
    product: 'p',
    productName: 'Tea',
    ...lineAmounts({ qty: 2, rate: 50 }, office.settings),
  };
  const goodsAccount = office.rows('account').find((row) => row.accountType === 1)!.uniqueKeyOfAccount;
  const form = {
    ...emptyDocument('sale', '2024-05-01'),
    party: customer.uniqueKeyOfAccount,
    goodsAccount,
    lines: [tea],
  };
  // The server gives back what belongs to the kind, and no copy of its key.
  const { uniqueKey: _, ...sale } = listsOf(invoiceRecords('sale', { ...form, ...more }, office)).saleList[0];
  return sale;
}

/**
 * Books given by a test are spread last, so they can replace the tax accounts. The assertion only
 * quiets the type: startOf gives null for a document that is not found.
 */
const start = (source: Source, books: object = {}, settings: Partial<DeviceSettings> = {}) =>
  startOf('sale', source, officeWith({ account, ...books }, settings))!;

test('a new document begins today, with the taxes and terms that are usual', () => {
  const termsCondition = [
    { termsAndCondition: 'Net 30', defaultTerms: true },
    { termsAndCondition: 'Prepaid', defaultTerms: false },
  ];
  // Arrays must match in length too, so this also shows that the taxes on lines, on demand and on
  // purchases stay away from the bill.
  const form = start({ origin: 'new' }, { termsCondition }, { userCustomFields: ['Vehicle'], discountTypeSetting: 1 });
  expect(form).toMatchObject({
    taxes: [
      { account: 'usual', rate: 18, inclusive: false },
      { account: 'inside', rate: 2, inclusive: true },
    ],
    terms: '["Net 30"]',
    customFields: [{ key: 'Vehicle', value: '' }],
    discountOnFlag: 1,
  });
  expect(dayOf(form.createDate)).toBe(today());
  // The first of April next year lies after the fixed today, so a new document has to move forward
  // to the day the books begin.
  const nextYear = Date.UTC(Number(today().slice(0, 4)) + 1, 3, 1);
  expect(start({ origin: 'new' }, {}, { bookKeepingStartDate: nextYear }).createDate).toBe(nextYear);
});

test('a stored document opens with what it carries, not with what is usual by now', () => {
  const sale = stored({
    taxes: [{ account: 'on demand', rate: 7, inclusive: false }],
    discount: { flat: false, value: 10 },
  });
  // The setting now says 1, but the stored 0 must stay; likewise the accounts usual and inside,
  // ticked on new documents, must not join the tax that was saved.
  const form = start({ origin: 'edit', key: sale['uniqueKeySales'] }, { sale: [sale] }, { discountTypeSetting: 1 });
  expect(form.taxes).toMatchObject([{ account: 'on demand', rate: 7 }]);
  expect(form).toMatchObject({ discountOnFlag: 0, number: sale['salesFormatNumber'], key: sale['uniqueKeySales'] });
});

test('a duplicate has the same goods and the same round-off, for somebody else and from today', () => {
  const sale = stored({ roundOff: 0.4, dueDateFlag: 3, dueDate: 1, poNumber: 'PO-1', reference: 'R-7' });
  const form = start({ origin: 'duplicate', key: sale['uniqueKeySales'] }, { sale: [sale] });
  expect(form).toMatchObject({
    roundOff: 0.4,
    party: null,
    number: null,
    dueDateFlag: 0,
    poNumber: '',
    reference: 'R-7',
  });
  expect(form.lines).toMatchObject([{ productName: 'Tea', total: 100 }]);
  expect(form.key).not.toBe(sale['uniqueKeySales']);
  expect(form.lines[0].key).not.toBe('line');
  // The constant agreed is declared further down; that works because test bodies run only after
  // the whole module has been evaluated. Unlike the sale above, a duplicated order drops its
  // reference.
  const saleOrder = [{ ...agreed, uniqueSaleOrderId: 'order', refNo: 'R-7', orderProductList: [] }];
  const again = startOf('saleOrder', { origin: 'duplicate', key: 'order' }, officeWith({ account, saleOrder }));
  expect(again!.reference).toBe('');
});

test('terms that the editor does not show get onto no new document', () => {
  const sale = stored({ terms: '["Net 30"]' });
  // The other visibility settings are spread in first, since this object replaces the whole of
  // fieldVisibility.
  const hidden = { fieldVisibility: { ...officeWith().settings.fieldVisibility, showTermsCondition: false } };
  const termsOf = (origin: 'edit' | 'duplicate') =>
    start({ origin, key: sale['uniqueKeySales'] }, { sale: [sale] }, hidden).terms;
  expect([termsOf('edit'), termsOf('duplicate')]).toEqual(['["Net 30"]', '[]']);
});

const ordered = {
  uniqueKeySOProdEntity: 'ordered',
  uniqueFKProduct: 'p',
  productName: 'Tea',
  rate: 10,
  discountFlag: 1,
  discountPercentage: 0,
  discountAmount: 10,
  appliedTax: '[]',
};
/**
 * The client is given by the key in the other table, while the tests expect the account key as
 * party, so the start has to translate one into the other. Flag 1 marks the discount of 8 as a
 * flat amount.
 */
const agreed = {
  uniqueFKClient: customer.uniqueKeyFKOtherTable,
  userCustomFields: '[]',
  taxList: [{ uniqueFKTaxAccountEntry: 'usual', percentage: 5, taxInclExcl: 0, calculatedTaxAmt: 4.5 }],
  discountEntity: { discFlag: 1, discPercentage: 0, discAmount: 8 },
  roundOffEntity: { amount: 0.4, crDrType: 2 },
};

test('an estimate becomes an invoice with all that it says', () => {
  const estimate = {
    ...agreed,
    uniqueEstimateId: 'estimate',
    estimateNumber: 'EST-1',
    estimateRefNo: 'R-7',
    headerEstimate: 'As discussed',
    termAndCondition: '["Net 30"]',
    productList: [{ ...ordered, qty: 10, total: 90 }],
  };
  expect(start({ origin: 'estimate', key: 'estimate' }, { estimate: [estimate] })).toMatchObject({
    estimate: 'estimate',
    reference: 'R-7',
    number: null,
    party: customer.uniqueKeyOfAccount,
    header: 'As discussed',
    terms: '["Net 30"]',
    lines: [{ product: 'p', qty: 10, discountAmount: 10, total: 90 }],
    taxes: [{ account: 'usual', rate: 5 }],
    discount: { flat: true, value: 8 },
    roundOff: 0.4,
  });
});

test('an order that is invoiced in parts comes to what was agreed, to the cent', () => {
  const orderProductList = [
    { ...ordered, qty: 3, total: 20 },
    { ...ordered, uniqueKeySOProdEntity: 'heavy', qty: 1.125, discountAmount: 0, total: 11.25 },
  ];
  // The lines agreed come to 20 + 11.25 = 31.25, the base by which the discount of 8 and the
  // freight of 5 are shared out.
  const otherChargeList = [{ uniqueFKOtherChargeAccountEntry: 'freight', otherChargeName: 'Freight', chargeAmount: 5 }];
  const order = { ...agreed, uniqueSaleOrderId: 'order', orderProductList, otherChargeList };
  const sale: Row[] = [];
  const orderSaleMapping: Row[] = [];
  // Delivers the given quantities of the order's lines and saves the invoice. Both kinds of rows
  // are pushed into the arrays that the next office is built from; without the mappings it could
  // not tell what has been delivered.
  const deliver = (...wanted: [line: number, qty: number][]) => {
    const selectedLineItemList = wanted.map(([line, qty]) => ({ ...orderProductList[line], qty }));
    const books = { account, saleOrder: [order], sale, orderSaleMapping };
    const office = officeWith(books, { quantityRoundOff: 3 });
    const form = startOf('sale', { origin: 'order', key: 'order', chosen: { selectedLineItemList } }, office)!;
    const saved = listsOf(invoiceRecords('sale', form, office));
    sale.push(...saved.saleList);
    orderSaleMapping.push(...saved['orderSaleMappingList']);
  };
  // Only the first line's discount is read. That suffices because the heavy line has none and
  // stands second wherever both are delivered.
  const agreedIn = ({ saleProductList, discountEntity, otherChargeList: charges, roundOffEntity }: Row) => [
    saleProductList[0].discountAmount,
    discountEntity.calculatedDiscount,
    charges[0]?.chargeAmount ?? 0,
    roundOffEntity?.amount ?? 0,
  ];
  // Together these deliver 3 of the first line and 1.12 + 0.005 = 1.125 of the heavy one, so the
  // order is complete after the fourth.
  deliver([0, 1]);
  deliver([0, 1], [1, 1.12]);
  deliver([0, 1]);
  deliver([1, 0.005]);
  const sums = () => [0, 1, 2, 3].map((place) => round2(sumOf(sale, (row) => agreedIn(row)[place])));
  // One of 3 bears 10 / 3 = 3.33 of the line discount and comes to 6.67. Its share of the rest is
  // 6.67 / 31.25: 1.71 of 8 and 1.07 of 5.
  expect(agreedIn(sale[0])).toEqual([3.33, 1.71, 1.07, 0]);
  expect(sums()).toEqual([10, 8, 5, 0.4]);

  // One of them is taken back and written again.
  sale.splice(1, 1);
  // The second invoice had two lines and so two mappings, which follow the single one of the
  // first. They must go with it, or its goods would still count as delivered.
  orderSaleMapping.splice(1, 2);
  deliver([0, 1], [1, 1.12]);
  expect(sums()).toEqual([10, 8, 5, 0.4]);

  // The next one has no freight where the first has billed all of it.
  sale.splice(1);
  orderSaleMapping.splice(1);
  sale[0].otherChargeList[0].chargeAmount = 5;
  deliver([0, 1]);
  expect(sale[1].otherChargeList).toEqual([]);
});

test('of an order only the chosen lines are invoiced, as they were agreed', () => {
  const order = { ...agreed, uniqueSaleOrderId: 'order', orderProductList: [{ ...ordered, qty: 10, total: 90 }] };
  // The chosen line states half the quantity but still the full discount of 10. It becomes 5 x 10
  // - 5 = 45, half of the agreed 90, so the document's discount of 8 is halved to 4.
  const chosen = { selectedLineItemList: [{ ...ordered, qty: 5 }] };
  const form = start({ origin: 'order', key: 'order', chosen }, { saleOrder: [order] });
  expect(form).toMatchObject({
    discount: { value: 4 },
    order: 'order',
    party: customer.uniqueKeyOfAccount,
    taxes: [{ account: 'usual', rate: 5 }],
  });
  expect(form.lines).toMatchObject([{ orderLine: 'ordered', qty: 5, discountAmount: 5, total: 45 }]);
});

test('what a customer has called an order stands on its invoice; a bill has a number of the supplier', () => {
  const order = { ...agreed, refNo: 'R-7', orderProductList: [] };
  const books = {
    account,
    saleOrder: [{ ...order, uniqueSaleOrderId: 'order' }],
    purchaseOrder: [{ ...order, uniquePurchaseOrderId: 'order' }],
  };
  const source: Source = { origin: 'order', key: 'order', chosen: { selectedLineItemList: [] } };
  const references = (['sale', 'purchase'] as const).map((name) => startOf(name, source, officeWith(books))!.reference);
  expect(references).toEqual(['R-7', '']);
});

test('a tax whose account is gone stays on its document until it is unticked', () => {
  const carried = { account: 'gone', rate: 5, inclusive: false };
  // Once a document carries taxes, they decide what is ticked: usual is offered but not among the
  // ticked. The missing account gets its usual rate from the carried tax.
  const offered = offeredTaxes(taxesOf(officeWith({ account }), 1), 0, [carried]);
  expect(offered.filter(({ isTicked }) => isTicked)).toMatchObject([{ account: 'gone', usualRate: 5 }]);
});

test('a document that is gone opens nothing', () => {
  expect(startOf('sale', { origin: 'edit', key: 'gone' }, officeWith())).toBeNull();
});

test('what was said of a tax on all lines holds for those to come, but not once it stands on the bill', () => {
  const accounts = taxesOf(officeWith({ account }), 1);
  const next = (...said: [string, boolean][]) => usualTaxes(accounts, 1, new Map(said)).map((row) => row.account);
  expect(next()).toEqual(['on lines']);
  // The tax on demand was ticked, but it belongs to the bill and not to lines, so it is not added
  // here.
  expect(next(['on lines', false], ['on demand', true])).toEqual([]);
});

test('a tax stays where a document has it, for all lines, when its account has moved or is switched off', () => {
  const moved = [
    { ...tax('on lines once', '[]', { taxInclExcl: 1 }), enable: 1 },
    tax('on the bill once', '[]', { taxApplicableOn: 1 }),
    tax('new', '[]'),
  ];
  const taxes = (key: string) => [{ account: key, rate: 5, inclusive: false, amount: 5 }];
  // The first line bears no tax, so the account is found only if the later lines are looked at as
  // well.
  const lines = [{ taxes: [] }, { taxes: taxes('on lines once') }] as unknown as DocumentForm['lines'];
  const borne = asBorne(moved as unknown as Account[], { lines, taxes: taxes('on the bill once') });
  const offered = ([0, 1] as const).map((scope) => offeredTaxes(borne, scope, []).map((row) => row.account));
  expect(offered).toEqual([['on the bill once', 'new'], ['on lines once']]);
  // The account says inclusive by now, but the line bears the tax on top, and that wins.
  expect(offeredTaxes(borne, 1, [])).toMatchObject([{ inclusive: false }]);
});

test('only what was changed of a tax just now counts for a document that bears it otherwise', () => {
  const as = (taxApplicableOn: number, taxInclExcl: number, enable = 0) =>
    ({ ...tax('vat', '[]', { taxApplicableOn, taxInclExcl }), enable }) as unknown as Account;
  const [onBill, onLines, onTop, inside, off] = [0, 1, 0, 1, 1];
  // The arguments are how the document bears the tax, then the account before and after the edit.
  // Only a difference between the last two is carried over to the first.
  const changed = (after: Account) => asChanged(as(onLines, inside), as(onBill, onTop, off), after);
  expect(changed(as(onBill, onTop, off)), 'Its rates').toEqual(as(onLines, inside));
  expect(changed(as(onBill, onTop)), 'In use again').toEqual(as(onLines, inside));
  expect(changed(as(onLines, onTop, off))).toEqual(as(onLines, inside));
  expect(changed(as(onBill, inside, off))).toEqual(as(onLines, inside));
  // Here the place changed from lines to bill and is taken over; on top was the same before and
  // after, so the document keeps its inside.
  const moved = asChanged(as(onLines, inside), as(onLines, onTop), as(onBill, onTop));
  expect(moved).toEqual(as(onBill, inside));
});
