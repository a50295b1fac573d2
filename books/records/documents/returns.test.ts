/*
 * Sells and takes back goods through a small in-memory shop and checks the records, refusals and
 * amounts that result. A test first sells under a short name and then fills in a return from the
 * keys of the sold lines, which go through the production code for invoices and returns. The rows
 * that come out are put back into the shop's stores, so later steps see what earlier ones saved,
 * and the order of the calls matters. Refusals are expected as thrown errors. The last test plays
 * seeded random sales and returns and compares the totals to the cent.
 */
import { expect, test } from 'vitest';
import type { Row } from '../../../protocol/rows.ts';
import { customer } from '../../core/accounts/account-types.ts';
import { newAccount } from '../../core/accounts/accounts.ts';
import { getDefaultAccounts } from '../../core/accounts/default-accounts.ts';
import { round2 } from '../../core/money/rounding.ts';
import type { DeviceSettings } from '../../core/settings/settings.ts';
import { debit, type Voucher } from '../record-types.ts';
import { listsOf, officeWith, seededRandom } from '../testing.ts';
import { lineAmounts, refusalOf, amounts, sumOf, type Discount, type Line, type Tax } from './amounts.ts';
import { emptyDocument, openDocument, type DocumentForm } from './document-form.ts';
import { invoiceRecords } from './invoice-records.ts';
import { returnableOf, returnables, returnedBill, returnedLine } from './returned-bill.ts';
import { returnRecords } from './return-records.ts';

/**
 * The code may be a system key such as 'AC_DISC' or an account type such as 1, and the first
 * default account that matches either wins. A code that matches none fails here with a TypeError.
 */
const key = (code: string | number) =>
  getDefaultAccounts(1).find((row) => row.systemAccountKey === code || row.accountType === code)!.uniqueKeyOfAccount;
const anna = newAccount({
  uniqueKeyOfAccount: 'anna',
  accountType: customer,
  nameOfAccount: 'Anna',
  orgId: 1,
  clientEntity: { uniqueKeyClient: 'client anna' } as never,
});
const percent = (value: number): Discount => ({ flat: false, value });
const flat = (value: number): Discount => ({ flat: true, value });
const tax = (account: string, rate: number, inclusive = false): Tax => ({ account, rate, inclusive });

/** A shop whose records lie in memory: what is saved counts for what comes next. */
class Shop {
  /**
   * The rows by store name. The stores listed here start out present, so a test can read or push
   * to them before anything was saved there.
   */
  readonly held: Record<string, Row[]> = {
    account: [anna as unknown as Row],
    ...{ sale: [], saleReturn: [], payment: [], paymentLink: [] },
  };
  /**
   * Held by reference: a test that keeps the object it passed in can change a setting midway, and
   * the next office sees it.
   */
  private readonly settings: Partial<DeviceSettings>;

  constructor(settings: Partial<DeviceSettings> = {}) {
    this.settings = settings;
  }

  /**
   * Makes an office anew at each call, from the rows and settings as they are then. An office kept
   * from before a save may not show what was saved.
   */
  office = () => officeWith(this.held, this.settings);

  /**
   * Saves an invoice as if it had been filled in by hand. Line keys are the name, a space and the
   * place, as in 'a 0', and formOf cuts them at the space, so a name must not contain one. Since
   * more is spread last, it overrides the defaults, including the party and the day. Selling again
   * under the same name changes that invoice.
   */
  sell(name: string, more: Partial<DocumentForm>, ...lines: Line[]): Row {
    const texts = { productCode: '', description: '', unit: '', listItemCustomField: '' };
    const form: DocumentForm = {
      ...emptyDocument('sale'),
      key: name,
      party: 'anna',
      goodsAccount: key(1),
      createDate: 0,
      lines: lines.map((line, place) => ({
        ...texts,
        key: `${name} ${place}`,
        product: 'p',
        productName: 'Tea',
        discount: line.discount ?? null,
        ...lineAmounts(line, this.office().settings),
      })),
      ...more,
    };
    // Refuses before anything is stored, so a sale that throws leaves the shop as it was.
    const refusal = refusalOf(form, amounts(form, this.office().settings));
    if (refusal) throw new Error(refusal);
    return this.store(listsOf(invoiceRecords('sale', form, this.office())), 'sale');
  }

  /** What a return of these quantities, by the keys of the sold lines, gives back. */
  formOf(wanted: Record<string, number>, more: Partial<DocumentForm> = {}, rate?: number): DocumentForm {
    // A new return has its own key and leaves open what it pays for, as setOffs is null. A test
    // that changes a stored return passes that return's key in more.
    const form = { ...emptyDocument('saleReturn'), party: 'anna', createDate: 0, setOffs: null, ...more };
    // The form's own key goes along so that what this return took earlier can be taken by it
    // again: after 3 of 5 came back, the same return can be raised to 5.
    const returnableFor = returnables('saleReturn', this.office(), form.key);
    const lines = Object.entries(wanted).map(([line, qty]) => {
      // The part before the space is the invoice, so 'b 0' leads to 'b'. Lines of several invoices
      // can thus stand in one return.
      const document = line.split(' ')[0];
      const sold = returnableFor(document)!.form.lines.find((one) => one.key === line)!;
      return returnedLine(sold, document, `${form.key} ${line}`, qty, rate);
    });
    // The bill is spread after the form, so what was worked out from the sold documents wins over
    // what the form had. Its totals are kept under another name, as givenBack.
    const { totals: givenBack, ...bill } = returnedBill({ ...form, lines }, returnableFor);
    return { ...form, ...bill, givenBack };
  }

  /**
   * The records are made before store is called, so a refused return throws and leaves the held
   * rows untouched.
   */
  takeBack(form: DocumentForm): Row {
    return this.store(listsOf(returnRecords('saleReturn', form, this.office())), 'saleReturn');
  }

  /**
   * Adds rows or replaces those with the same key, and gives back the first row of the main list.
   * 'paymentLinkList' goes to the store 'paymentLink'. Nothing is deleted without a replacement,
   * so tests about removed links look at the saving itself.
   */
  private store(lists: Record<string, readonly Row[]>, name: string): Row {
    for (const [list, rows] of Object.entries(lists)) {
      const store = { [`${name}List`]: name }[list] ?? list.replace(/List$/, '');
      const keys = { sale: 'uniqueKey', saleReturn: 'uniqueKey', payment: 'uniqueKeyPayment' } as Record<
        string,
        string
      >;
      // Rows of a store without an entry above are told apart by their link key.
      const field = keys[store] ?? 'uniqueKeyLink';
      // A replaced row moves to the end of its store, behind the rows that were kept.
      const kept = (this.held[store] ?? []).filter((row) => !rows.some((other) => other[field] === row[field]));
      this.held[store] = [...kept, ...rows];
    }
    return lists[`${name}List`][0];
  }
}

/**
 * Turns a voucher's entries into an object by account, so that their order doesn't matter. Two
 * entries for one account would collapse into the later one.
 */
const posted = ({ ledgerDetailList }: Voucher) =>
  Object.fromEntries(
    ledgerDetailList.map(({ uniqueKeyAccount, drCrType, amount }) => [
      uniqueKeyAccount,
      `${drCrType === debit ? 'Dr' : 'Cr'} ${amount}`,
    ]),
  );

// Of 236, 10 % is 23.6, which leaves 212.4. The inclusive 18 % in that is 32.4, and the added 5 %
// of it is 10.62, so the total is 223.02. The goods stand at 236 - 32.4 = 203.6, or 101.8 apiece.
// Both sides of the voucher come to 246.62.
test('a returned line takes its discount and taxes back, on the other sides', () => {
  const shop = new Shop();
  shop.sell('a', {}, { qty: 2, rate: 118, discount: percent(10), taxes: [tax('inside', 18, true), tax('added', 5)] });
  const record = shop.takeBack(shop.formOf({ 'a 0': 2 }));
  expect(record['saleReturnProductList'][0]).toMatchObject({
    discountAmount: 23.6,
    total: 223.02,
    baseRate: 101.8,
    isSaleInvProduct: true,
    uniqueKeySales: 'a',
    uniqueKeyInvoiceProduct: 'a 0',
  });
  expect(record['saleReturnMappingList']).toMatchObject([{ uniqueSaleLineItemId: 'a 0', returnedQuantity: 2 }]);
  expect(posted(record['ledgerEntity'])).toEqual({
    anna: 'Cr 223.02',
    [key('AC_DISC')]: 'Cr 23.6',
    [key('AC_SALE_RET')]: 'Dr 203.6',
    inside: 'Dr 32.4',
    added: 'Dr 10.62',
  });
});

test('what two invoices have in common stays below the lines, and each gives back what was its own', () => {
  const shop = new Shop();
  // Only what is sold tells a rate of 0 %.
  const bill = { discount: percent(10), taxes: [tax('vat', 5), tax('exempt', 0)] };
  const charges = [{ account: 'delivery', name: 'Delivery', amount: 20 }];
  shop.sell('a', { ...bill, charges, roundOff: 0.4 }, { qty: 2, rate: 100 });
  expect(shop.sell('b', bill, { qty: 1, rate: 100 })['taxList']).toHaveLength(2);
  // Invoice a gives back 200 - 20 + 9 + 20 + 0.4 = 209.4 and b gives 100 - 10 + 4.5 = 94.5,
  // together 303.9. The arrays must match in length too, so the single entry in taxList also
  // checks that the 0 % tax is not carried over, though the invoice had two.
  expect(shop.takeBack(shop.formOf({ 'b 0': 1, 'a 0': 2 }))).toMatchObject({
    amount: 303.9,
    productAmount: 300,
    roundOffEntity: { amount: 0.4, crDrType: 1 },
    discountEntity: { calculatedDiscount: 30 },
    taxList: [{ calculateTax: 13.5 }],
  });
});

// The lines keep their full 118 with the tax inside, and the 59 that a's 50 % took off appears
// once for the whole return: 236 - 59 = 177.
test('a discount on one of two invoices stays below lines that were taxed before it', () => {
  const shop = new Shop();
  const lamp = { qty: 1, rate: 118, taxes: [tax('inside', 18, true)] };
  shop.sell('a', { discount: percent(50) }, lamp);
  shop.sell('b', {}, lamp);
  const line = { discountAmount: 0, total: 118 };
  expect(shop.takeBack(shop.formOf({ 'a 0': 1, 'b 0': 1 }))).toMatchObject({
    amount: 177,
    discountEntity: { calculatedDiscount: 59 },
    saleReturnProductList: [line, line],
  });
});

test('flat discounts come back with the goods, each in its part', () => {
  const shop = new Shop();
  shop.sell('a', {}, { qty: 10, rate: 10, discount: flat(10) });
  shop.sell('b', { discount: flat(10) }, { qty: 10, rate: 10 });
  // Each return is filled in after the one before was stored, so the second takes the other five
  // pieces. Of 100 - 10 = 90, either half is worth 45, whether the discount was on the line or on
  // the invoice.
  const worth = (line: string) => [1, 2].map(() => shop.takeBack(shop.formOf({ [line]: 5 }))['amount']);
  expect([worth('a 0'), worth('b 0')]).toEqual([
    [45, 45],
    [45, 45],
  ]);
});

test('what another device sold, whose day begins later, can come back on that day', () => {
  const shop = new Shop();
  // Months count from zero, so this is four in the morning of 18 April, local time. Where local
  // time is UTC, that lies four hours after the return's timestamp, and comparing the bare moments
  // instead of the days would refuse it.
  shop.sell('a', { createDate: Number(new Date(2026, 3, 18, 4)) }, { qty: 5, rate: 10 });
  expect(shop.takeBack(shop.formOf({ 'a 0': 1 }, { createDate: Date.UTC(2026, 3, 18) }))['amount']).toBe(10);
});

test('nobody returns more than was sold, nor before, nor for more money', () => {
  const shop = new Shop();
  shop.sell('a', { createDate: 86_400_000 }, { qty: 5, rate: 10 });
  const onTime = { createDate: 86_400_000 };
  // Both are filled in while all 5 pieces are still out, so each is fine by itself. Once the first
  // is stored, 2 are left and the second, with 3, is refused.
  const both = [shop.formOf({ 'a 0': 3 }, onTime), shop.formOf({ 'a 0': 3 }, onTime)];
  const dearer = { ...both[0], lines: both[0].lines.map((line) => ({ ...line, rate: 11 })) };
  expect(() => shop.takeBack(dearer)).toThrow('RATE_MUST_LESS_THAN_OR_EQUAL');
  expect(() => shop.takeBack({ ...both[0], createDate: 0 })).toThrow('RETURN_BEFORE_DOCUMENT');
  shop.takeBack(both[0]);
  expect(() => shop.takeBack(both[1])).toThrow('YOU_ARE_RETURNING_MORE_QTY');
  const later = openDocument('sale', shop.held['sale'][0], shop.office());
  // The return stands on the first day after the epoch, so moving the sale to the second would put
  // it behind its own return.
  const moved = () => invoiceRecords('sale', { ...later, createDate: 2 * 86_400_000 }, shop.office());
  expect(moved).toThrow('RETURN_BEFORE_DOCUMENT');
  // The first one can be changed, up to all of it.
  shop.takeBack(shop.formOf({ 'a 0': 5 }, { ...onTime, key: both[0].key }));
  // One row of 50 rather than 30 and 50: saving under the same key replaced the earlier return.
  expect(shop.held['saleReturn'].map((row) => row['amount'])).toEqual([50]);
});

test('an invoice stays worth what has come back of it', () => {
  const shop = new Shop();
  const tea = { qty: 5, rate: 10 };
  shop.sell('a', {}, tea);
  shop.sell('b', { typedAmount: 50 });
  shop.takeBack(shop.formOf({ 'a 0': 4 }));
  shop.takeBack(shop.formOf({}, { returned: 'b', typedAmount: 40 }));
  // Each edit goes below what came back, 4 pieces at 10 and 40 of b. A discount of 21 % leaves
  // 39.5, 3 pieces are fewer than 4, a rate of 9 is still worth 45 but is cheaper, the fourth
  // changes the party, and 39 is below 40.
  const edits: [string, Partial<DocumentForm>, ...Line[]][] = [
    ['a', { discount: percent(21) }, tea],
    ['a', {}, { ...tea, qty: 3 }],
    ['a', {}, { ...tea, rate: 9 }],
    ['a', { party: key('AC_WLK_SPL') }, tea],
    ['b', { typedAmount: 39 }],
  ];
  for (const edit of edits) expect(() => shop.sell(...edit)).toThrow('SHOW_ERROR_TXT_ONE');
  // Exactly 40 is still enough, for both invoices.
  shop.sell('a', { discount: percent(20) }, tea);
  shop.sell('b', { typedAmount: 40 });
  // What two devices have made of it at once can still be given a note.
  shop.held['saleReturn'].push({ ...shop.held['saleReturn'][0], uniqueKeySalesReturn: 'elsewhere' });
  // With the copied return, 8 of 5 pieces have come back. The limits are the smaller of what was
  // returned and what was stored, so an edit that lowers nothing passes.
  expect(shop.sell('a', { discount: percent(20), notes: 'Ring twice' }, tea)['notes']).toBe('Ring twice');
});

test('a return that was filled in before its invoice was lowered gives back no more than is left', () => {
  const shop = new Shop();
  const tea = { qty: 2, rate: 50 };
  shop.sell('a', {}, tea);
  // Filled in while the invoice was worth 100, so these forms ask for 100 and 50. After the 40 %
  // discount it is worth 60: the first no longer fits, the second does, and the last piece gets
  // the remaining 10.
  const [all, one] = [2, 1].map((qty) => shop.formOf({ 'a 0': qty }));
  shop.sell('a', { discount: percent(40) }, tea);
  expect(() => shop.takeBack(all)).toThrow('YOU_ARE_RETURNING_MORE_QTY');
  expect(shop.takeBack(one)['amount']).toBe(50);
  expect(shop.takeBack(shop.formOf({ 'a 0': 1 }))['amount']).toBe(10);
});

test('the last piece takes what is left, also when that is nothing; shipping comes back with what was given away', () => {
  const shop = new Shop();
  const charges = [{ account: 'delivery', name: 'Delivery', amount: 10 }];
  shop.sell('a', { taxes: [tax('vat', 10)] }, { qty: 3, rate: 33.35 });
  shop.sell('gift', { charges }, { qty: 2, rate: 10, discount: percent(100) });
  // One piece is 33.35 plus 3.335 of tax, rounded to 36.69.
  for (const amount of [36.69, 36.69]) expect(shop.takeBack(shop.formOf({ 'a 0': 1 }))['amount']).toBe(amount);
  // The last argument is a rate of 0, which must count as a given rate and not as one left out.
  expect(shop.takeBack(shop.formOf({ 'a 0': 1 }, {}, 0))['amount']).toBe(0);
  expect(shop.takeBack(shop.formOf({ 'gift 0': 1 }))).toMatchObject({
    amount: 5,
    otherChargeList: [{ chargeAmount: 5 }],
    roundOffEntity: null,
  });
});

// The typed amounts are before tax. Of 1000, giving back 300 leaves 700, so 701 is too much. With
// 5 % added the two returns pay 315 and 735, together the 1050 of the invoice.
test('of an invoice without lines an amount comes back, as long as there is any left', () => {
  const shop = new Shop();
  shop.sell('a', { typedAmount: 1000, taxes: [tax('vat', 5)] });
  const give = (typedAmount: number) => shop.takeBack(shop.formOf({}, { returned: 'a', typedAmount }));
  expect(give(300)).toMatchObject({ uniqueFKSaleEntity: 'a', invoiceProductAvailable: false, amount: 315 });
  expect(returnableOf('saleReturn', 'a', shop.office())!.leftAmount).toBe(700);
  expect(() => give(701)).toThrow('ENTERED_AMOUNT_IS_GREATER_THAN_RETURN_VALUE');
  expect(give(700)).toMatchObject({ productAmount: 700, amount: 735 });
});

const money = (amount: number) => ({ account: key(11), amount, date: 0, note: '' });

// The return is worth 80. The first refund covers 60 of it and the second the remaining 20, so the
// links stop there while the second payment still says 40.
test('refunds settle a return as far as it reaches; the payments stay whole', () => {
  const shop = new Shop();
  shop.sell('a', { paidNow: [money(80)] }, { qty: 8, rate: 10 });
  const form = shop.formOf({ 'a 0': 8 }, { paidNow: [money(60), money(40)] });
  const lists = listsOf(returnRecords('saleReturn', form, shop.office()));
  expect(lists['paymentList'].map(({ amount, paymentNo, crDrType }) => [amount, paymentNo, crDrType])).toEqual([
    [60, 'PAY-OUT:1', 2],
    [40, 'PAY-OUT:2', 2],
  ]);
  expect(lists['paymentLinkList'].map(({ amount, transactionLinkType }) => [amount, transactionLinkType])).toEqual([
    [60, 2],
    [20, 2],
  ]);
  expect(lists['saleReturnList'][0]['balance']).toBe(0);
});

// The 70 that come back pay 30 for the older invoice and then 40 for the newer, although the newer
// was sold first. Lowered to 25, the return keeps 25 on the older one, and the link to the newer
// is removed.
test('a return pays for the oldest open invoices; one that is lowered gives the newest up first', () => {
  const shop = new Shop();
  const day = 86_400_000;
  shop.sell('new', { createDate: 2 * day }, { qty: 4, rate: 10 });
  shop.sell('old', { createDate: day }, { qty: 3, rate: 10 });
  shop.sell('paid', { createDate: day, paidNow: [money(80)] }, { qty: 8, rate: 10 });
  const record = shop.takeBack(shop.formOf({ 'paid 0': 7 }, { createDate: 3 * day }));
  const links = (rows: readonly Row[]) =>
    rows.filter((row) => row['linkType'] === 5).map((row) => [row['uniqueKeyFKPaymentEntity'], row['amount']]);
  expect(links(shop.held['paymentLink'])).toEqual([
    ['old', 30],
    ['new', 40],
  ]);
  // Another device may have heard of them the other way round.
  shop.held['paymentLink'].reverse();
  const opened = openDocument('saleReturn', record, shop.office());
  // The set-offs are taken from the stored return, since formOf would leave them null and the
  // links would be chosen afresh.
  const lowered = {
    ...shop.formOf({ 'paid 0': 2.5 }, { key: opened.key, createDate: 3 * day }),
    setOffs: opened.setOffs,
  };
  const saving = returnRecords('saleReturn', lowered, shop.office());
  expect(links(listsOf(saving)['paymentLinkList'])).toEqual([['old', 25]]);
  expect(saving.remove['paymentLinkIdList']).toHaveLength(1);
});

test('a return that does not say where it comes from stays as it is, but for its texts', () => {
  const shop = new Shop();
  shop.sell('a', { discount: flat(5) }, { qty: 3, rate: 10 });
  // Takes out the fields that tell which sold lines the goods came from and what each invoice
  // gave, then stores the rest as the return.
  const { saleReturnMappingList, returnedTotals, ...phone } = shop.takeBack(shop.formOf({ 'a 0': 2 }));
  shop.held['saleReturn'] = [{ ...phone, saleReturnMappingList: [] }];
  const opened = openDocument('saleReturn', shop.held['saleReturn'][0], shop.office());
  // Two of three pieces from 30 - 5 = 25 are 16.67. That amount has to survive a changed note,
  // while a changed quantity is refused because there is no sale to measure it against.
  expect(shop.takeBack({ ...opened, notes: 'Broken' })).toMatchObject({ amount: 16.67, notes: 'Broken' });
  const more = { ...opened, lines: opened.lines.map((line) => ({ ...line, qty: 3 })) };
  expect(() => shop.takeBack(more)).toThrow('RETURN_WITHOUT_DOCUMENT');
});

// Of the newer invoice's 40, 25 are paid, so 15 are open. The return is worth 20: 15 go there and
// the other 5 to the older invoice.
test('goods that come back from an open invoice pay for that one first, then for the oldest', () => {
  const shop = new Shop();
  shop.sell('old', { createDate: 0 }, { qty: 3, rate: 10 });
  shop.sell('new', { createDate: 86_400_000, paidNow: [money(25)] }, { qty: 4, rate: 10 });
  shop.takeBack(shop.formOf({ 'new 0': 2 }, { createDate: 86_400_000 }));
  const setOff = shop.held['paymentLink'].filter(({ linkType }) => linkType === 5);
  expect(setOff.map((link) => [link['uniqueKeyFKPaymentEntity'], link['amount']])).toEqual([
    ['new', 15],
    ['old', 5],
  ]);
});

// The same case for the walk-in account, where several buyers share one party. The 5 left over
// stay as the return's balance, though the other invoice has 30 open.
test('what somebody without a name brings back pays for nobody else', () => {
  const shop = new Shop();
  const nameless = { party: key('AC_WLK_CST') };
  shop.sell('other', nameless, { qty: 3, rate: 10 });
  shop.sell('own', { ...nameless, paidNow: [money(25)] }, { qty: 4, rate: 10 });
  const returned = shop.takeBack(shop.formOf({ 'own 0': 2 }, nameless));
  const setOff = shop.held['paymentLink'].filter(({ linkType }) => linkType === 5);
  expect(setOff.map((link) => [link['uniqueKeyFKPaymentEntity'], link['amount']])).toEqual([['own', 15]]);
  expect(returned['balance']).toBe(5);
});

// One piece comes from the old invoice and two from the new. At a rate of 10 they pay 10 and 20;
// taken back at 5, the return is worth 15, shared as 5 and 10.
test.each([
  ['what they were worth there', 10, [10, 20]],
  ['its part of what they are worth now', 5, [5, 10]],
])('goods that come back from several open invoices pay for each of them %s', (_, rate, [old, other]) => {
  const shop = new Shop();
  shop.sell('old', { createDate: 0 }, { qty: 3, rate: 10 });
  shop.sell('new', { createDate: 86_400_000 }, { qty: 2, rate: 10 });
  shop.takeBack(shop.formOf({ 'old 0': 1, 'new 0': 2 }, { createDate: 86_400_000 }, rate));
  const setOff = shop.held['paymentLink'].filter(({ linkType }) => linkType === 5);
  expect(setOff.map((link) => [link['uniqueKeyFKPaymentEntity'], link['amount']])).toEqual([
    ['old', old],
    ['new', other],
  ]);
});

test('what a return has settled stays so when it is saved again while payments belong to nobody’s documents', () => {
  const settings: Partial<DeviceSettings> = {};
  const shop = new Shop(settings);
  shop.sell('open', {}, { qty: 3, rate: 10 });
  shop.sell('paid', { paidNow: [money(80)] }, { qty: 8, rate: 10 });
  const record = shop.takeBack(shop.formOf({ 'paid 0': 8 }, { paidNow: [money(20)] }));
  // Changes the object the shop already holds, so the return is opened and saved again under the
  // new setting.
  settings.invoicePaymentTracking = 0;
  const opened = openDocument('saleReturn', record, shop.office());
  // Its lines were typed anew.
  const saving = returnRecords('saleReturn', { ...opened, setOffs: null }, shop.office());
  expect(saving.remove['paymentLinkIdList']).toEqual([]);
  expect(listsOf(saving)['paymentLinkList']).toHaveLength(1);
});

test('whoever returns everything, in whatever pieces, gets back everything to the cent', () => {
  // A fixed seed makes the same sales and returns on each run, so a failing round can be repeated.
  // Adding or moving a call to random changes what follows it.
  const random = seededRandom(7);
  const chance = (share: number) => random() < share;
  // The added cent keeps quantities, rates and discounts above zero.
  const upTo = (most: number) => round2(random() * most + 0.01);
  const discount = () => (chance(0.4) ? (chance(0.5) ? flat(upTo(0.3)) : percent(upTo(40))) : null);
  const taxes = () => ['x', 'y', 'z'].filter(() => chance(0.3)).map((name) => tax(name, upTo(28), chance(0.4)));
  for (let round = 0; round < 60; round++) {
    const shop = new Shop({ percentRoundOff: 2 });
    const sales = ['a', 'b', 'c'].slice(0, 1 + (round % 3)).map((name) => {
      // A discount goes either on the invoice or on its lines, not on both.
      const onBill = chance(0.5);
      const lines = Array.from({ length: 1 + Math.floor(random() * 3) }, () => ({
        qty: chance(0.5) ? Math.ceil(random() * 9) : upTo(9),
        rate: upTo(150) + 0.5,
        discount: onBill ? null : discount(),
        taxes: taxes(),
      }));
      const charges = chance(0.4) ? [{ account: 'delivery', name: 'Delivery', amount: upTo(30) }] : [];
      const roundOff = chance(0.4) ? round2(random() - 0.5) : 0;
      return shop.sell(name, { taxes: taxes(), discount: onBill ? discount() : null, charges, roundOff }, ...lines);
    });
    const left = () => sales.flatMap((sale) => [...returnableOf('saleReturn', sale['uniqueKey'], shop.office())!.left]);
    // What is left is read anew after each pass, because a return may have been stored or dropped.
    // The loop ends once no line has any quantity left.
    for (let open = left(); open.some(([, qty]) => qty); open = left()) {
      const some = open.filter(([, qty]) => qty > 0 && chance(0.6));
      // Takes the whole rest about half the time, otherwise a part that is capped at what is left,
      // since upTo can go a cent beyond it.
      const wanted = some.map(([line, qty]) => [line, chance(0.5) ? qty : Math.min(qty, upTo(qty))]);
      if (wanted.length) shop.takeBack(shop.formOf(Object.fromEntries(wanted)));
      // Whoever takes a return back returns the same goods again; a note says nothing about money.
      if (chance(0.2)) shop.held['saleReturn'] = shop.held['saleReturn'].slice(1);
      // There may be no return yet, or none after the one above was dropped. Saving this one again
      // with a note must leave its amount alone, even though others were stored since.
      const [noted] = shop.held['saleReturn'];
      const opened = noted && openDocument('saleReturn', noted, shop.office());
      if (noted) expect(shop.takeBack({ ...opened, notes: 'Broken' })['amount']).toBe(noted['amount']);
    }
    const total = (rows: readonly Row[]) => round2(sumOf(rows, ({ amount }) => amount));
    // However the goods were split, rounding may neither lose nor add a cent over the whole round.
    // The message names the round that failed.
    expect(total(shop.held['saleReturn']), `round ${round}`).toBe(total(sales));
  }
});
