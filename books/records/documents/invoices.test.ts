import { describe, expect, test } from 'vitest';
import { newAccount } from '../../core/accounts/accounts.ts';
import { getDefaultAccounts } from '../../core/accounts/default-accounts.ts';
import type { DeviceSettings } from '../../core/settings/settings.ts';
import { lineAmounts, type Discount, type Line, type Tax } from './amounts.ts';
import { emptyDocument, openDocument, type DocumentForm } from './document-form.ts';
import { advancesOf, paidWith, settlementOf } from './document-payments.ts';
import { invoiceRecords } from './invoice-records.ts';
import { documentPaymentRecords } from '../money/client-payments.ts';
import { credit, debit, type Voucher } from '../record-types.ts';
import { listsOf, officeWith } from '../testing.ts';

const key = (code: string | number) =>
  getDefaultAccounts(1).find((row) => row.systemAccountKey === code || row.accountType === code)!.uniqueKeyOfAccount;
const names = {
  [key('AC_WLK_CST')]: 'customer',
  [key(1)]: 'sales',
  [key('AC_DISC')]: 'discount',
  [key('AC_RNF')]: 'round-off',
};

const percent = (value: number): Discount => ({ flat: false, value });
const tax = (account: string, rate: number, inclusive = false): Tax => ({ account, rate, inclusive });
const cash = (amount: number) => ({ account: key(11), amount, date: 0, note: '' });

function sale(more: Partial<DocumentForm>, ...lines: Line[]): DocumentForm {
  const texts = {
    product: 'p',
    productName: 'Tea',
    productCode: '',
    description: '',
    unit: '',
    listItemCustomField: '',
  };
  return {
    ...emptyDocument('sale'),
    party: key('AC_WLK_CST'),
    goodsAccount: key(1),
    lines: lines.map((line, place) => ({
      ...texts,
      key: `line ${place}`,
      discount: line.discount ?? null,
      ...lineAmounts(line, officeWith().settings),
    })),
    ...more,
  };
}

const posted = ({ ledgerDetailList }: Voucher) =>
  Object.fromEntries(
    ledgerDetailList.map(({ uniqueKeyAccount, drCrType, amount }) => [
      names[uniqueKeyAccount] ?? uniqueKeyAccount,
      `${drCrType === debit ? 'Dr' : 'Cr'} ${amount}`,
    ]),
  );

const save = (form: DocumentForm, settings: Partial<DeviceSettings> = {}) =>
  listsOf(invoiceRecords('sale', form, officeWith({}, settings)));

test('a large invoice with every kind of tax comes out to the cent', () => {
  const form = sale(
    { taxes: [tax('bill tax', 5, true)] },
    { qty: 10, rate: 100_000, discount: percent(10), taxes: [tax('inside', 2.5, true), tax('added', 2.5)] },
    { qty: 5, rate: 75_000, discount: percent(5), taxes: [tax('added', 2.5)] },
  );
  const [record] = save(form).saleList;
  expect(record.amount).toBe(1287656.25);
  expect(record.saleProductList.map((line: { baseRate: number }) => line.baseRate)).toEqual([93412.021, 71522.322]);
  expect(posted(record.ledgerEntity)).toEqual({
    customer: 'Dr 1287656.25',
    sales: 'Cr 1291731.82',
    discount: 'Dr 118750',
    'bill tax': 'Cr 61316.96',
    inside: 'Cr 21951.22',
    added: 'Cr 31406.25',
  });
});

describe('payments made with an invoice', () => {
  const form = sale(
    { charges: [{ account: 'delivery', name: 'Delivery', amount: 50 }], paidNow: [cash(500), cash(700)] },
    { qty: 4, rate: 250, discount: percent(10), taxes: [tax('vat', 18)] },
  );

  test('settle it in their order; the rest stays an advance', () => {
    const { saleList, paymentList, paymentLinkList } = save(form);
    expect(posted(saleList[0].ledgerEntity)).toEqual({
      customer: 'Dr 1112',
      sales: 'Cr 1000',
      discount: 'Dr 100',
      vat: 'Cr 162',
      delivery: 'Cr 50',
    });
    expect(saleList[0]).toMatchObject({ salesFormatNumber: 'INV-1', balance: 0 });
    expect(paymentList.map((row) => [row.paymentNo, row.amount])).toEqual([
      ['PAY-IN:1', 500],
      ['PAY-IN:2', 700],
    ]);
    expect(paymentLinkList.map((row) => row.amount)).toEqual([500, 612]);
  });

  test('leave what an opening balance has paid before, also where a phone has left out that no payment did', () => {
    const link = {
      uniqueKeyLink: 'ahead',
      uniqueKeyLinkWithAccountEntity: form.key,
      transactionLinkType: 1,
      amount: 12,
    };
    const office = officeWith({ paymentLink: [link] });
    const document = { ...form, party: office.account(form.party), total: 1112 };
    expect(settlementOf('sale', document, office)).toMatchObject({ linked: 12, carriedForward: 100 });
  });

  test('are not linked when payments count for the customer as a whole', () => {
    const { paymentList, paymentLinkList } = save(form, { invoicePaymentTracking: 0 });
    expect([paymentList.length, paymentLinkList.length]).toEqual([2, 0]);
  });
});

test('an opened invoice that is saved again says the same', () => {
  const form = sale(
    { taxes: [tax('bill tax', 5, true)], discount: { flat: true, value: 7 }, roundOff: -0.25, notes: 'Thank you' },
    { qty: 3, rate: 33.33, discount: { flat: true, value: 0 }, taxes: [tax('vat', 18)] },
  );
  const [{ saleProductList, taxList, ...saved }] = save({
    ...form,
    customFields: [
      { key: 'Van', value: '7' },
      { key: 'Empty', value: '' },
    ],
  }).saleList;
  // Another program knows more about it.
  const appliedTax = JSON.stringify([{ taxName: 'VAT', ...JSON.parse(saleProductList[0].appliedTax)[0] }]);
  const stored: typeof saved = {
    ...saved,
    route: 'north',
    saleProductList: [{ ...saleProductList[0], hsn: '0902', appliedTax }],
    taxList: [{ ...taxList[0], taxName: 'bill' }],
  };
  const office = officeWith({ sale: [stored] }, { quantityRoundOff: 0, rateRoundOff: 0 });
  const [again] = listsOf(invoiceRecords('sale', openDocument('sale', stored, office), office)).saleList;

  const lasting = ({ syncFlag, device_modified_on, ledgerEntity, ...record }: typeof stored) => record;
  expect(lasting(again)).toEqual(lasting(stored));
  expect(posted(again.ledgerEntity)).toEqual(posted(stored.ledgerEntity));
  expect(again.ledgerEntity.uniqueKeyLedger).toBe(stored.ledgerEntity.uniqueKeyLedger);
});

test('an invoice opens though other programs wrote its texts in their own way', () => {
  const [stored] = save(sale({ createDate: 5 }, { qty: 1, rate: 1 })).saleList;
  const supply = (sriLankaInvoiceDetails: unknown) =>
    openDocument('sale', { ...stored, sriLankaInvoiceDetails }, officeWith()).supply;
  expect(supply({ dateOfSupply: '1970-01-02' })).toEqual({ dateOfSupply: 86_400_000, additionalInfo: '' });
  expect(supply('{"additionalInfo":"Van"}')).toEqual({ dateOfSupply: 5, additionalInfo: 'Van' });
  expect(supply('{')).toBeUndefined();
  expect(openDocument('sale', { ...stored, userCustomFields: '[{' }, officeWith()).customFields).toEqual([]);
  expect(
    openDocument('sale', { ...stored, userCustomFields: [{ Van: 7 }, { Lot: null }] }, officeWith()).customFields,
  ).toEqual([{ key: 'Van', value: '7' }]);
  const taxed = (appliedTax: unknown) =>
    openDocument('sale', { ...stored, saleProductList: [{ ...stored.saleProductList[0], appliedTax }] }, officeWith())
      .lines[0].taxes;
  expect(taxed([{ uniqueKeyTaxAccountEntry: 'vat', percentage: '18', calculateTax: '1.8', taxInclExcl: '1' }])).toEqual(
    [{ account: 'vat', rate: 18, inclusive: true, amount: 1.8 }],
  );
  expect(taxed('[{"perc')).toEqual([]);
});

describe('an invoice made from an order', () => {
  const first = sale({ order: 'order' }, { qty: 5, rate: 1 }, { qty: 2, rate: 1 });
  const form = { ...first, lines: first.lines.map((line) => ({ ...line, orderLine: `of ${line.key}` })) };
  const mapped = save(form).orderSaleMappingList;

  test('tells the order what it delivers', () => {
    expect(mapped.map((row) => [row.uniqueSaleOrderId, row.uniqueOrderLineItemId, row.soldQuantity])).toEqual([
      ['order', 'of line 0', 5],
      ['order', 'of line 1', 2],
    ]);
  });

  test('gives back what is changed or taken out later', () => {
    const [line] = form.lines;
    const edited = { ...form, order: undefined, lines: [{ ...line, qty: 3 }] };
    const saving = invoiceRecords('sale', edited, officeWith({ orderSaleMapping: mapped }));
    expect(listsOf(saving).orderSaleMappingList).toMatchObject([
      { uniqueSOMappingId: mapped[0].uniqueSOMappingId, soldQuantity: 3 },
    ]);
    expect(saving.remove.orderSaleMappingIdList).toEqual([mapped[1].uniqueSOMappingId]);
  });
});

const writtenOff = (...amounts: number[]) => {
  const party = { uniqueKeyClientAccountEntity: key('AC_WLK_CST') };
  const link = { uniqueKeyLinkWithAccountEntity: 'invoice', transactionLinkType: 26 };
  return officeWith({
    account: [newAccount({ accountType: 12, nameOfAccount: 'Asha', orgId: 1, uniqueKeyOfAccount: 'Asha' })],
    paymentLink: amounts.map((amount, place) => ({ ...link, ...party, uniqueKeyLink: `link ${place}`, amount })),
    writeOff: [{ uniqueKeyWriteOff: 'write-off', uniqueKeyOtherFK: 'invoice', ...party }],
  });
};

test('what was given up for one customer says nothing about the next', () => {
  const form = sale({ key: 'invoice' }, { qty: 1, rate: 50 });
  const same = invoiceRecords('sale', form, writtenOff(20));
  expect([listsOf(same).saleList[0].balance, same.remove]).toMatchObject([30, { writeOffIdList: [] }]);
  const moved = invoiceRecords('sale', { ...form, party: 'Asha' }, writtenOff(20));
  expect(listsOf(moved).saleList[0].balance).toBe(50);
  expect(moved.remove).toMatchObject({ paymentLinkIdList: ['link 0'], writeOffIdList: ['write-off'] });
});

test('an invoice without a customer, or worth less than was written off, is refused', () => {
  expect(() => save(sale({ party: null }, { qty: 1, rate: 1 }))).toThrow('INVALID_LEDGER');
  const form = sale({ key: 'invoice' }, { qty: 1, rate: 50 });
  expect(() => invoiceRecords('sale', form, writtenOff(60))).toThrow('SHOW_ERROR_TXT_TWO');
  const small = sale({ key: 'invoice' }, { qty: 1, rate: 3.3 });
  expect(listsOf(invoiceRecords('sale', small, writtenOff(1.1, 2.2))).saleList[0].balance).toBe(0);
});

describe('a sale of 39.00, of which 37.50 were paid and 1.50 given up, becomes cheaper', () => {
  const sold = (price: number, more: Partial<DocumentForm> = {}) =>
    sale({ key: 'sold', isFromPOSMode: true, ...more }, { qty: 1, rate: price });
  const { saleList } = listsOf(invoiceRecords('sale', sold(39), officeWith()));
  const paying = { party: key('AC_WLK_CST'), side: debit, record: 'sold', advances: [], writeOff: { date: 0 } };
  const settled = listsOf(documentPaymentRecords({ ...paying, paid: cash(37.5) }, officeWith({ sale: saleList })));
  const office = officeWith({
    sale: saleList,
    payment: settled.paymentList,
    paymentLink: settled.paymentLinkList,
    writeOff: settled.writeOffList,
  });
  const [payment] = paidWith('sold', office);

  test.each<[string, DocumentForm]>([
    ['its payment is lowered to the price', sold(34.2, { paidNow: [{ ...payment, amount: 34.2 }] })],
    ['its payment stays', sold(38)],
  ])('at the till what was given up has to go first: %s', (_, form) => {
    expect(() => invoiceRecords('sale', form, office)).toThrow('SHOW_ERROR_TXT_TWO');
    const { remove } = invoiceRecords('sale', { ...form, withoutWriteOffs: true }, office);
    expect(remove.writeOffIdList).toEqual([settled.writeOffList[0].uniqueKeyWriteOff]);
  });

  test.each<[string, DocumentForm]>([
    ['so much was given back that it still holds', sold(34.2, { paidNow: [{ ...payment, amount: 32.7 }] })],
    ['it costs the same', sold(39)],
    ['it is no sale of the till, and the rest is paid ahead', sold(34.2, { isFromPOSMode: false })],
  ])('and may stay where %s', (_, form) => {
    const saving = invoiceRecords('sale', form, office);
    expect([listsOf(saving).saleList[0].balance, saving.remove.writeOffIdList]).toEqual([0, []]);
  });
});

test('what was paid together with a sale is corrected with it, or never came', () => {
  const first = sale({ key: 'sold', paidNow: [cash(60), cash(40)] }, { qty: 10, rate: 10 });
  const stored = listsOf(invoiceRecords('sale', first, officeWith()));
  const office = officeWith({
    sale: stored.saleList,
    payment: stored.paymentList,
    paymentLink: stored.paymentLinkList,
  });
  const [older, newer] = paidWith('sold', office);
  const cheaper = sale(
    { key: 'sold', paidNow: [{ ...older, amount: 50 }], withdrawn: [newer.key!] },
    { qty: 5, rate: 10 },
  );
  const { lists, remove } = invoiceRecords('sale', cheaper, office);
  const saved = listsOf({ lists, remove });
  expect(saved.paymentList).toMatchObject([
    { uniqueKeyPayment: older.key, paymentNo: older.number, amount: 50, syncFlag: 2 },
  ]);
  expect(saved.saleList[0].balance).toBe(0);
  expect(remove.paymentIdList).toEqual([newer.key]);
  expect(new Set(remove.paymentLinkIdList).size).toBe(2);

  // What pays something else by now is not changed with it, whichever window thinks so.
  const paymentLink = stored.paymentLinkList.map((link) => ({ ...link, uniqueKeyLinkWithAccountEntity: 'other' }));
  const used = officeWith({ sale: stored.saleList, payment: stored.paymentList, paymentLink });
  expect(paidWith('sold', used)).toEqual([]);
  expect(() => listsOf(invoiceRecords('sale', cheaper, used))).toThrow('SETTLED_MEANWHILE');
  expect(invoiceRecords('sale', { ...cheaper, paidNow: [] }, used).remove.paymentIdList ?? []).toEqual([]);
});

test('what is matched stays so while nothing is tracked, as far as a lower total reaches', () => {
  const first = sale({ key: 'sold', paidNow: [cash(100)] }, { qty: 10, rate: 10 });
  const stored = listsOf(invoiceRecords('sale', first, officeWith()));
  const rows = { sale: stored.saleList, payment: stored.paymentList, paymentLink: stored.paymentLinkList };
  const office = officeWith(rows, { invoicePaymentTracking: 0 });
  const cheaper = sale({ key: 'sold', paidNow: [cash(5)] }, { qty: 9, rate: 10 });
  const saving = invoiceRecords('sale', cheaper, office);
  expect(saving.remove.paymentLinkIdList).toEqual([]);
  expect(listsOf(saving).paymentLinkList.map(({ amount }) => amount)).toEqual([90]);
});

test('what is taken off a sale and kept is an advance', () => {
  const first = sale({ key: 'sold', paidNow: [cash(60), cash(40)] }, { qty: 10, rate: 10 });
  const { saleList, paymentList, paymentLinkList } = listsOf(invoiceRecords('sale', first, officeWith()));
  const office = officeWith({ sale: saleList, payment: paymentList, paymentLink: paymentLinkList });
  const unlinked = paymentLinkList.filter(({ amount }) => amount === 40).map((link) => link.uniqueKeyLink);
  const { lists, remove } = invoiceRecords('sale', { ...first, paidNow: [], unlinked }, office);
  expect(listsOf({ lists, remove }).saleList[0].balance).toBe(40);
  expect(remove).toMatchObject({ paymentLinkIdList: unlinked });
  expect(remove.paymentIdList ?? []).toEqual([]);
});

test('makes a nameless payment the advance of a customer who is named later', () => {
  const clientEntity = { uniqueKeyClient: 'client' } as never;
  const more = { accountType: 12, nameOfAccount: 'Asha', orgId: 1, uniqueKeyOfAccount: 'Asha' };
  const asha = newAccount({ ...more, uniqueKeyFKOtherTable: 'client', clientEntity });
  const first = sale({ key: 'sold', paidNow: [cash(100)] }, { qty: 10, rate: 10 });
  const stored = listsOf(invoiceRecords('sale', first, officeWith()));
  const rows = { sale: stored.saleList, payment: stored.paymentList, paymentLink: stored.paymentLinkList };
  const office = officeWith({ ...rows, account: [asha as never] });
  const unlinked = stored.paymentLinkList.map((link) => link.uniqueKeyLink);
  const named = listsOf(invoiceRecords('sale', { ...first, paidNow: [], party: 'Asha', unlinked }, office));
  expect(named.saleList[0].balance).toBe(100);
  expect(named.paymentList).toMatchObject([{ uniqueKeyPayment: stored.paymentList[0].uniqueKeyPayment, amount: 100 }]);
  expect(posted(named.paymentList[0].ledgerEntity)).toEqual({ [key(11)]: 'Dr 100', Asha: 'Cr 100' });
});

test('what a customer got back is no advance any more', () => {
  const clientEntity = { uniqueKeyClient: 'client' } as never;
  const asha = newAccount({
    accountType: 12,
    nameOfAccount: 'Asha',
    orgId: 1,
    uniqueKeyOfAccount: 'Asha',
    clientEntity,
  });
  const paid = (uniqueKeyPayment: string, crDrType: number, amount: number) => ({
    uniqueKeyPayment,
    crDrType,
    amount,
    uniqueKeyClient: 'client',
    deviceCreateDate: 1,
  });
  const office = officeWith({ account: [asha as never], payment: [paid('in', debit, 100), paid('out', credit, 30)] });
  expect(advancesOf(asha, debit, office)).toMatchObject([{ amount: 70 }]);
});
