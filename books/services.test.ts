import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Row } from '../protocol/rows.ts';
import { stampOf } from './core/days/days.ts';
import type { Account } from './core/accounts/accounts.ts';
import { getDefaultAccounts } from './core/accounts/default-accounts.ts';
import { emptyTaxForm, taxFormOf } from './core/accounts/tax-accounts.ts';
import { lineAmounts, sumOf } from './records/documents/amounts.ts';
import { deliveredBill } from './records/documents/delivered-bill.ts';
import { orderFactOf } from './records/documents/deliveries.ts';
import { emptyDocument, openDocument, type DocumentForm } from './records/documents/document-form.ts';
import { termsFormOf } from './records/documents/kept-terms.ts';
import { Office } from './records/office.ts';
import { capitalFormOf, incomeFormOf } from './records/money/money-form.ts';
import { transferFormOf } from './records/money/transactions.ts';
import { accountFormOf, forms, inEditor, paymentFormOf, productFormOf } from './records/opened-forms.ts';
import { booksServices } from './services.ts';
import type { Session } from './session.ts';
import { StoredBooks } from './store/stored-books.ts';

const date = stampOf('2026-04-18');
const tell = vi.fn();
let folder: string;
let books: StoredBooks;
let cash: string;
let party: string;

const services = () =>
  booksServices({ books, tell, device: { uuid: 'desk' } } as unknown as Session, { geolocationUrl: '' });

/** What one window sends, which had opened its form before. */
function save(kind: string, form: object, opened?: object, list = `${kind}List`): Row {
  const saved = services().save({ id: crypto.randomUUID(), kind, form, opened });
  expect(saved).toMatchObject({ status: 200 });
  return (saved as { data: Record<string, Row[]> }).data[list][0];
}
const office = () => new Office(books);
const invoice = () => inEditor('sale', openDocument('sale', books.row('sale', 's')!, office()), office());
const payment = () => paymentFormOf(books.row('payment', 'p') as never, office());
const paid = (amount: number) => [{ account: cash, amount, date, note: '' }];
const openOf = (key: string) => books.facts.links.restOf(key);

function spendOn({ uniqueKeyOfAccount: product, nameOfAccount: productName }: Row): void {
  const figures = { qty: 1, rate: 50, gross: 50, discount: null, discountAmount: 0, total: 50 };
  const lines = [{ key: 'l', product, productName, taxes: [], ...figures, description: '' }];
  save('expense', { ...emptyDocument('expense'), key: 'e', paidFrom: cash, createDate: date, lines });
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quirewell-services-'));
  books = new StoredBooks(join(folder, '1.db'), 1);
  books.write((draft) => draft.put('setting', { deviceSettings: JSON.stringify({ bookKeepingStartDate: date }) }));
  books.storeMultipleDataToDB({ accountList: getDefaultAccounts(1) });
  tell.mockClear();
  const ofType = (type: number) =>
    office()
      .rows('account')
      .find((row) => row.accountType === type)!.uniqueKeyOfAccount;
  cash = ofType(11);
  const customer = { accountName: 'Asha', accountType: 12, narration: '', openingBalance: null, balanceType: 1 };
  party = save('account', customer)['uniqueKeyOfAccount'];
  const document: DocumentForm = { ...emptyDocument('sale'), key: 's', party, goodsAccount: ofType(1) };
  save('sale', { ...document, createDate: date, typedAmount: 185 });
});
afterEach(() => {
  books.close();
  rmSync(folder, { recursive: true });
});

test('an invoice stays as long as anything has come back of it, whatever a window has asked before', () => {
  const back = { ...emptyDocument('saleReturn'), key: 'r', party, createDate: date, typedAmount: 100, returned: 's' };
  save('saleReturn', back);
  expect(services().delete([['sale', ['s']]])).toMatchObject({ status: 0, refusal: 'NOTIFICATION_TXT_ONE' });
  const both = ['sale', 'saleReturn'] as const;
  expect(services().delete(both.map((store) => [store, ['s', 'r']]))).toEqual({ status: 200 });
  expect(books.rows('sale')).toEqual([]);
});

test('what was given up of a debt as a whole is not lost any more when its invoice goes', () => {
  const second = { ...invoice(), key: 't', number: null, typedAmount: 40 };
  save('sale', second);
  save('writeOff', { party, amount: 225, date }, undefined, 'writeOffList');
  for (const form of [invoice(), second]) save('sale', { ...form, useAdvances: true });
  expect([openOf('s'), openOf('t')]).toEqual([0, 0]);
  const standing = () => {
    const { debit, credit } = books.facts.sums.sumsOf(party);
    return [debit - credit, ...books.rows('writeOff').map(({ amount }) => amount)];
  };
  expect(services().summaries([['sale', ['s']]])).toMatchObject([{ givenUp: [{ name: 'WRTOF-1', amount: 185 }] }]);
  void services().delete([['sale', ['s']]]);
  expect(standing()).toEqual([0, 40]);
  void services().delete([['sale', ['t']]]);
  expect(standing()).toEqual([0]);
});

test('a long save tells how far it is, and stores all or nothing', () => {
  const rows = Array.from({ length: 500 }, (_, place) => ({ cells: { accountName: `Customer ${place}` } }));
  const send = (...more: object[]) => {
    const form = { kind: 'customer', rows: [...rows, ...more] };
    return services().save({ id: crypto.randomUUID(), kind: 'uploaded', form });
  };
  const before = books.rows('account').length;
  expect(send({ key: 'gone', cells: {} })).toMatchObject({ refusal: 'DELETED_MEANWHILE' });
  expect(books.rows('account')).toHaveLength(before);
  expect(send()).toMatchObject({ status: 200 });
  expect(books.rows('account')).toHaveLength(before + 500);
  expect(tell.mock.calls).toEqual([
    ['saving', 0.5],
    ['saving', 1],
  ]);
});

test('a note from a form that was open leaves the money as somebody else has made it since', () => {
  const opened = invoice();
  save('sale', { ...opened, typedAmount: 310, paidNow: paid(100) }, opened);
  const sale = save('sale', { ...opened, notes: 'Ring twice', dueDateFlag: 1, dueDate: date }, opened);
  expect(sale).toMatchObject({ amount: 310, notes: 'Ring twice', dueDateFlag: 1 });
  expect(books.facts.sums.sumsOf(party)).toMatchObject({ debit: 31000, credit: 10000 });
  expect(openOf('s')).toBe(210);
  expect(tell).not.toHaveBeenCalled();
});

test('a lone Enter is no note, and takes none away that somebody else has written', () => {
  const blank = { ...invoice(), notes: '\n', paidNow: [{ ...paid(50)[0], note: ' ' }] };
  expect(save('sale', blank, invoice())).toMatchObject({ notes: '' });
  expect(books.rows('payment')).toMatchObject([{ note: '' }]);
  const opened = { ...invoice(), notes: '\n' };
  save('sale', { ...opened, notes: 'Ring twice' }, opened);
  expect(save('sale', { ...opened, dueDateFlag: 1, dueDate: date }, opened)).toMatchObject({ notes: 'Ring twice' });
  // Phones store it.
  books.write((draft) => draft.put('sale', { ...books.row('sale', 's'), notes: '\n' }));
  const shown = invoice();
  expect(save('sale', { ...shown, notes: 'Ring once' }, shown)).toMatchObject({ notes: 'Ring once' });
  expect(tell, 'Nobody else has written anything').not.toHaveBeenCalled();
});

test('a payment keeps what it settles now when only its day or its note is changed', () => {
  const form = { key: 'p', side: 1, party, account: cash, date, note: '' };
  save('payment', { ...form, amount: 50, settles: [{ record: 's', amount: 50 }] });
  const opened = payment();
  save('payment', { ...opened, amount: 120, settles: [{ record: 's', amount: 120 }] }, opened);
  const changes = { note: 'by cheque', date: opened.date + 864e5 };
  expect(save('payment', { ...opened, ...changes }, opened)).toMatchObject({
    amount: 120,
    note: 'by cheque',
    dateOfPayment: changes.date,
  });
  expect(openOf('s')).toBe(65);
});

test('terms that one window rewrites and another puts on every document are both', () => {
  const terms = (form: object, opened?: object) => save('terms', form, opened, 'termsAndConditionList');
  const opened = termsFormOf(terms({ text: ' Net 30 ', isDefault: false }) as never);
  terms({ ...opened, isDefault: true }, opened);
  expect(terms({ ...opened, text: 'Net 15' }, opened)).toMatchObject({
    termsAndCondition: 'Net 15',
    defaultTerms: true,
  });
});

const [till, bank, owner, prizes] = [11, 7, 15, 6].map(
  (type) => getDefaultAccounts(1).find(({ accountType }) => accountType === type)!.uniqueKeyOfAccount,
);
test.each([
  ['capital', 'capitalTransaction', capitalFormOf, { kind: 'owner-add-money', account: owner, counterpart: till }],
  ['income', 'otherIncome', incomeFormOf, { kind: 'other-income', account: prizes, counterpart: till }],
  ['transfer', 'fundTransfer', transferFormOf, { from: till, to: bank }],
] as const)(
  '%s: a note joins the amount that somebody else has changed, unless the record is gone',
  (kind, store, formOf, on) => {
    const first = save(
      kind,
      { key: 'k', number: null, date, notes: '', ...on, amount: 100 },
      undefined,
      `${store}List`,
    );
    const opened = formOf(first as never);
    save(kind, { ...opened, amount: 250 }, opened, `${store}List`);
    const joined = save(kind, { ...opened, notes: 'Ring twice' }, opened, `${store}List`);
    expect([joined['narration'], joined['ledgerEntity'].ledgerDetailList[0].amount]).toEqual(['Ring twice', 250]);
    void services().delete([[store, ['k']]]);
    const late = { kind, form: { ...formOf(joined as never), notes: 'Too late' }, opened };
    expect(services().save({ id: 'late', ...late })).toEqual({ status: 0, refusal: 'DELETED_MEANWHILE' });
    const again = services().save({ id: 'again', ...late, evenIfGone: true }) as { data: Record<string, Row[]> };
    const [made] = again.data[`${store}List`];
    expect([made['narration'], made['ledgerEntity'].ledgerDetailList[0].amount]).toEqual(['Too late', 250]);
    expect(made['formatNo']).not.toBe(first['formatNo']);
    expect(books.row(store, 'k')).toBeUndefined();
  },
);

test('what was deleted while its form was open stays deleted', () => {
  const late = (kind: string, form: object, opened?: object) =>
    expect(services().save({ id: kind, kind, form, opened })).toEqual({ status: 0, refusal: 'DELETED_MEANWHILE' });
  const opened = invoice();
  void services().delete([['sale', ['s']]]);
  late('sale', { ...opened, notes: 'Ring twice' }, opened);
  expect(books.row('sale', 's')).toBeUndefined();

  const tea = productFormOf(save('product', { productName: 'Tea' }) as never);
  const found = { product: tea.uniqueKeyProduct, qty: 3, comment: '', date };
  const count = save('counts', [found], undefined, 'reconcileList')['uniqueKeyReconcileEntity'];
  void services().delete([['reconcile', [count]]]);
  late('counts', [{ ...found, key: count }]);
  save('noProduct', [{ product: tea.uniqueKeyProduct }], undefined, 'productList');
  late('product', { ...tea, rate: 5 }, tea);
  expect(books.rows('reconcile')).toEqual([]);
});

test('an invoice that was deleted while its form was open delivers its order again, as another one', () => {
  const figures = { qty: 2, rate: 50, gross: 100, discount: null, discountAmount: 0, total: 100 };
  const line = {
    product: 'tea',
    productName: 'Tea',
    productCode: '',
    taxes: [],
    unit: '',
    ...figures,
    description: '',
  };
  const ordered = { ...emptyDocument('saleOrder'), key: 'o', party, createDate: date, lines: [{ ...line, key: 'ol' }] };
  save('saleOrder', ordered);
  const lines = [{ ...line, key: 'l', orderLine: 'ol' }];
  save('sale', { ...invoice(), key: 'd', number: null, typedAmount: null, order: 'o', lines, paidNow: paid(40) });
  const opened = inEditor('sale', openDocument('sale', books.row('sale', 'd')!, office()), office());
  void services().delete([['sale', ['d']]]);
  const status = () =>
    orderFactOf(
      'saleOrder',
      books.row('saleOrder', 'o')!,
      (store) => books.naming(store, 'o'),
      () => true,
    );
  expect(status()).toMatchObject({ status: 1 });

  const form = { ...opened, notes: 'Ring twice' };
  const again = services().save({ id: 'again', kind: 'sale', form, opened, evenIfGone: true });
  const [sale] = (again as { data: Record<string, Row[]> }).data['saleList'];
  expect(sale).toMatchObject({ amount: 100, balance: 100, notes: 'Ring twice', salesFormatNumber: 'INV-3' });
  expect(status()).toMatchObject({ status: 3 });
  expect(books.row('sale', 'd')).toBeUndefined();
  const delivered = { status: 0, refusal: 'DELIVERED_MEANWHILE', of: { name: 'INV-3' } };
  expect(services().save({ id: 'twice', kind: 'sale', form, opened, evenIfGone: true })).toEqual(delivered);
});

test('an estimate that was invoiced anew is not invoiced twice with the invoice that was deleted before', () => {
  const made = { ...invoice(), number: null, estimate: 'e' };
  save('estimate', { ...emptyDocument('estimate'), key: 'e', party, createDate: date, typedAmount: 185 });
  save('sale', { ...made, key: 'd' });
  const opened = inEditor('sale', openDocument('sale', books.row('sale', 'd')!, office()), office());
  void services().delete([['sale', ['d']]]);
  const { salesFormatNumber: number } = save('sale', { ...made, key: 'n' });
  const again = services().save({ id: 'again', kind: 'sale', form: opened, opened, evenIfGone: true });
  expect(again).toEqual({ status: 0, refusal: 'ESTIMATE_INVOICED_BEFORE', of: { number } });
});

test('what two windows have chosen of an order comes once; more than was ordered comes only on purpose', () => {
  const line = { key: 'ol', product: 'tea', productName: 'Tea', productCode: '', description: '', unit: '' };
  const figures = { ...lineAmounts({ qty: 10, rate: 5 }, office().settings), discount: null, listItemCustomField: '' };
  const ordered = { ...emptyDocument('saleOrder'), key: 'o', party, createDate: date };
  const order = save('saleOrder', { ...ordered, lines: [{ ...line, ...figures }] });
  const chosen = (key: string, qty: number, awaited: number) => {
    const row = { ...order['orderProductList'][0], qty, awaited };
    const bill = deliveredBill('sale', 'saleOrder', order, [row], office());
    const lines = bill.lines.map((row) => ({ ...row, key: `${key} 1` }));
    return { ...bill, key, number: null, goodsAccount: cash, order: 'o', lines };
  };
  const { salesFormatNumber: name } = save('sale', chosen('one', 6, 10));
  // Its window was loaded anew since.
  const late = services().save({ id: 'late', kind: 'sale', form: chosen('other', 6, 10) });
  expect(late).toEqual({ status: 0, refusal: 'DELIVERED_MEANWHILE', of: { name } });
  save('sale', chosen('more', 5, 4));
});

test.each(['sale', 'payment'] as const)(
  '%s: what was deleted is saved again once, however many have it open',
  (kind) => {
    const form = { key: 'p', side: 1, party, account: cash, date, note: '', amount: 5, settles: [] };
    save('payment', form);
    const [opened, key] = kind === 'sale' ? [invoice(), 's'] : [payment(), 'p'];
    const stored = books.row(kind, key)!;
    const windows = services();
    const again = (id: string) => windows.save({ id, kind, form: opened, opened, evenIfGone: true });
    const made = () => books.rows(kind)[0][kind === 'sale' ? 'uniqueKeySales' : 'uniqueKeyPayment'];
    void windows.delete([[kind, [key]]]);
    expect(again('first')).toMatchObject({ status: 200 });
    const name = kind === 'sale' ? 'INV-2' : 'PAY-IN:2';
    expect(again('second')).toEqual({ status: 0, refusal: 'SAVED_AGAIN_MEANWHILE', of: { name } });
    expect(again('first'), 'Its answer was lost').toMatchObject({ status: 200 });
    void windows.delete([[kind, [made()]]]);
    expect(again('third'), 'That one is gone, too').toMatchObject({ status: 200 });
    expect(books.rows(kind)).toHaveLength(1);
    books.write((draft) => draft.put(kind, stored));
    const edit = { kind, form: { ...opened, note: 'Ring twice' }, opened };
    expect(windows.save({ id: 'back', ...edit }), 'Another device had changed the first').toMatchObject({
      status: 200,
    });
  },
);

test.each(['sale', 'purchase', 'saleReturn', 'estimate', 'saleOrder', 'payment'] as const)(
  '%s: what is made again of a deleted one comes to the same as before',
  (kind) => {
    const back = { typedAmount: 100, returned: 's', setOffs: [{ record: 's', amount: 100 }] };
    const settles = [{ record: 's', amount: 60 }];
    const form =
      kind === 'payment'
        ? { key: 'k', side: 1, party, account: cash, amount: 100, date, note: '', settles }
        : {
            ...emptyDocument(kind),
            key: 'k',
            party,
            createDate: date,
            goodsAccount: cash,
            typedAmount: 100,
            ...(kind === 'saleReturn' && back),
          };
    const made = save(kind, form);
    const opened = forms[kind]!(made as never, office(), emptyDocument('sale') as never, undefined as never);
    const standing = () => [books.facts.sums.sumsOf(party), openOf('s')];
    const before = standing();
    void services().delete([[kind, ['k']]]);
    const again = services().save({ id: 'again', kind, form: opened, opened, evenIfGone: true });
    expect(again).toMatchObject({ status: 200 });
    expect(standing()).toEqual(before);
  },
);

test('a payment that is made again pays nothing that somebody else has paid since', () => {
  const form = { side: 1, party, account: cash, date, note: '', amount: 100, settles: [{ record: 's', amount: 100 }] };
  save('payment', { ...form, key: 'p' });
  const opened = payment();
  void services().delete([['payment', ['p']]]);
  save('payment', { ...form, key: 'q', amount: 150, settles: [{ record: 's', amount: 150 }] });
  const asked = { id: 'again', kind: 'payment', form: opened, opened, evenIfGone: true };
  const [{ uniqueKeyPayment: key }] = (services().save(asked) as { data: Record<string, Row[]> }).data['paymentList'];
  expect([openOf('s'), openOf(key)]).toEqual([0, 65]);
});

test('a customer who was deleted while somebody wrote in the form is only back when that is wanted', () => {
  const ben = save('account', {
    accountName: 'Ben',
    accountType: 12,
    narration: '',
    openingBalance: null,
    balanceType: 1,
  });
  const opened = accountFormOf(ben as never);
  save('noAccount', { key: opened.key }, undefined, 'accountList');
  const asked = { kind: 'account', form: { ...opened, contact: { ...opened.contact, address: 'Quay' } }, opened };
  expect(services().save({ id: 'late', ...asked })).toEqual({ status: 0, refusal: 'DELETED_MEANWHILE' });
  expect(services().save({ id: 'again', ...asked, evenIfGone: true })).toMatchObject({ status: 200 });
  expect(books.row('account', opened.key!)).toMatchObject({ enable: 0, clientEntity: { address: 'Quay', enable: 0 } });
});

test('what was made one with another while its form was open comes back without what counts there by now', () => {
  const opening = { accountType: 12, narration: '', openingBalance: 30, balanceType: 1 };
  const stock = { inventoryEnable: true, openingStockQty: 5, openingStockRate: 2 };
  const [ben, bea] = ['Ben', 'Bea'].map((accountName) => save('account', { ...opening, accountName }));
  const [tea, chai] = ['Tea', 'Chai'].map((productName) => save('product', { ...stock, productName }));
  const [account, product] = [accountFormOf(bea as never), productFormOf(chai as never)];
  const merge = (kind: string, kept: Row, gone: Row, duplicate: unknown, list: string) =>
    save(kind, { kept: forms[kind]!(kept as never, office(), {} as never, gone as never), duplicate }, undefined, list);
  merge('mergedAccounts', ben, bea, account.key, 'accountList');
  merge('mergedProducts', tea, chai, product.uniqueKeyProduct, 'productList');

  const again = (kind: string, form: object, opened: object) =>
    expect(services().save({ id: kind, kind, form, opened, evenIfGone: true })).toMatchObject({ status: 200 });
  // Another 10 were forgotten when the books began.
  again('account', { ...account, openingBalance: 40 }, account);
  again('product', { ...product, rate: 4 }, product);
  const openings = books.rows('account').map((row) => row['accountOpeningBalance']?.openingBalance ?? 0);
  expect(openings.filter((amount) => amount)).toEqual([60, 10]);
  expect(books.rows('product').map((row) => row['openingStockQty'])).toEqual([10, 0]);
});

test('what another window has done since a form was looked through is looked at again', () => {
  const account = { narration: '', openingBalance: null, balanceType: 1 };
  const refused = (kind: string, form: object, refusal: string, of: object) =>
    expect(services().save({ id: kind, kind, form })).toEqual({ status: 0, refusal, of });
  refused('account', { ...account, accountName: 'asha', accountType: 13 }, 'NAME_IS_USED', { name: 'asha' });

  const savings = save('account', { ...account, accountName: 'Savings', accountType: 7 })['uniqueKeyOfAccount'];
  services().save({ id: 'gone', kind: 'noAccount', form: { key: savings } });
  const header = { key: 'k', number: null, date, notes: '', amount: 5 };
  const gone = ['ACCOUNT_NAMED_IS_GONE', { name: 'Savings' }] as const;
  refused('transfer', { ...header, from: till, to: savings }, ...gone);
  refused('capital', { ...header, kind: 'owner-add-money', account: owner, counterpart: savings }, ...gone);

  const ben = save('account', { ...account, accountName: 'Ben', accountType: 12 })['uniqueKeyOfAccount'];
  const [kept, other] = [party, ben].map((key) => office().account(key)!);
  save('mergedAccounts', { kept: accountFormOf(kept, other), duplicate: ben }, undefined, 'accountList');
  for (const kind of ['sale', 'expense', 'saleOrder'] as const) {
    const form = { ...emptyDocument(kind), party: ben, createDate: date, typedAmount: 5 };
    refused(kind, form, 'ACCOUNT_NAMED_IS_GONE', { name: 'Ben' });
  }

  const paid = { key: 'p', side: 1, party, account: till, amount: 5, date, note: '', settles: [] };
  save('payment', { ...paid, number: 'PAY-IN:7' });
  refused('payment', { ...paid, key: 'q', number: 'PAY-IN:7' }, 'NUMBER_IS_GIVEN', { number: 'PAY-IN:7' });
  const { salesFormatNumber: number } = books.row('sale', 's')!;
  refused('sale', { ...invoice(), key: 't', number }, 'NUMBER_IS_GIVEN', { number });
});

test.each([
  ['does not know', 1],
  ['knows', 3],
])('a slip of one window stays when another books on it and the server %s of its deletion', (_, syncFlag) => {
  const fuel = save('account', { accountName: 'Fuel', accountType: 5, narration: '', openingBalance: null });
  const key: string = fuel['uniqueKeyOfAccount'];
  services().save({ id: 'closed', kind: 'strays', form: [{ ...fuel, key }] });
  expect(books.row('account', key)).toBeUndefined();
  books.write((draft) => draft.put('deleteRecord', { ...books.row('deleteRecord', key)!, syncFlag }));
  spendOn(fuel);
  expect(books.row('account', key)).toMatchObject({ nameOfAccount: 'Fuel', syncFlag: 2 });
});

test.each([
  ['product', { productName: 'Fuel' }, 'estimate'],
  ['account', { accountName: 'Fuel', accountType: 5, narration: '', openingBalance: null }, 'expense'],
])('a slip of one window that has been made anew since is the same %s for another', (kind, form, document) => {
  const [slip, key] = [save(kind, form), `uniqueKey${kind === 'product' ? 'Product' : 'OfAccount'}`];
  services().save({ id: 'closed', kind: 'strays', form: [{ ...slip, key: slip[key] }] });
  const fuel = save(kind, form);
  const figures = { qty: 1, rate: 50, gross: 50, discount: null, discountAmount: 0, total: 50 };
  const line = { key: 'l', product: slip[key], productName: 'Fuel', taxes: [], ...figures, description: '' };
  const written = { ...emptyDocument(document as 'expense'), key: 'd', party, createDate: date, lines: [line] };
  const saved = save(document, written);
  expect(books.rows(kind as 'product').filter((row) => Object.values(row).includes('Fuel'))).toEqual([fuel]);
  expect(JSON.stringify(saved)).toContain(fuel[key]);
});

test('a product that was deleted here, and kept by another device, is not taken for one that was made anew', () => {
  const tea = save('product', { productName: 'Tea' });
  const product: string = tea['uniqueKeyProduct'];
  services().save({ id: 'closed', kind: 'strays', form: [{ ...tea, key: product }] });
  save('product', { productName: 'Tea' });
  books.write((draft) => {
    draft.put('deleteRecord', { ...books.row('deleteRecord', product)!, syncFlag: 3 });
    draft.put('product', { ...tea, openingStockQty: 5, syncFlag: 3 });
  });
  const figures = { qty: 1, rate: 50, gross: 50, discount: null, discountAmount: 0, total: 50 };
  const lines = [{ key: 'l', product, productName: 'Tea', taxes: [], ...figures, description: '' }];
  const { saleProductList } = save('sale', { ...invoice(), key: 't', number: null, lines });
  expect(saleProductList).toMatchObject([{ uniqueKeyFKProduct: product }]);
});

test('a payment entered in an open invoice pays for what the invoice has become', () => {
  const opened = invoice();
  save('sale', { ...opened, typedAmount: 310 }, opened);
  expect(save('sale', { ...opened, paidNow: paid(185) }, opened)).toMatchObject({ amount: 310 });
  expect(openOf('s')).toBe(125);
  expect(tell).not.toHaveBeenCalled();
});

test('settings and names that have changed since are no edit of the document', () => {
  const shown = { discountOnFlag: 1, customFields: [{ key: 'Route', value: '' }] };
  const opened = { ...invoice(), ...shown };
  save('sale', { ...opened, typedAmount: 200 }, opened);

  const rent = save('account', { accountName: 'Rent', accountType: 5, narration: '', openingBalance: null });
  spendOn(rent);
  const expense = inEditor('expense', openDocument('expense', books.row('expense', 'e')!, office()), office());
  save('account', { ...accountFormOf(rent as never), accountName: 'Office rent' });
  save('expense', { ...expense, lines: [{ ...expense.lines[0], gross: 60, rate: 60, total: 60 }] }, expense);
  expect(books.row('expense', 'e')).toMatchObject({ amount: 60 });
  expect(tell).not.toHaveBeenCalled();
});

test('customers with many documents go in portions, at once: others save between, and nothing is lost', async () => {
  const add = (accountName: string) =>
    save('account', { accountName, accountType: 12, narration: '', balanceType: 1 }) as unknown as Account;
  const [ben, cleo, dora] = ['Ben', 'Cleo', 'Dora'].map(add);
  const { goodsAccount } = invoice();
  const sell = ({ uniqueKeyOfAccount }: Account, key: string, amount = 0) => {
    const bill = { ...emptyDocument('sale'), key, party: uniqueKeyOfAccount, goodsAccount, createDate: date };
    save('sale', { ...bill, typedAmount: 10, paidNow: amount ? paid(amount) : [] });
  };
  for (const customer of [ben, cleo]) {
    const { uniqueKeyOfAccount: key, nameOfAccount: name } = customer;
    for (let place = 0; place < 120; place++) {
      // Each payment pays the end of one invoice and the beginning of another.
      sell(customer, `${name}${place}`, place % 9 ? 0 : 85);
    }
    save('mapping', { side: 1, parties: [key] }, undefined, 'paymentLinkList');
  }
  const open = () => sumOf(books.rows('sale'), ({ uniqueKeySales: key }) => openOf(key) * 100);
  const before = open() + 1000;
  const merge = (id: string, kept: Row, gone: Account) => {
    const form = { kept: accountFormOf(kept as Account, gone), duplicate: gone.uniqueKeyOfAccount };
    return services().save({ id, kind: 'mergedAccounts', form });
  };
  const asha = office().account(party)!;
  // The second time because the answer was lost. The last one names whom another merge is still giving its invoices to.
  const all = [merge('1', asha, ben), merge('1', asha, ben), merge('2', dora, cleo), merge('3', asha, dora)];
  sell(ben, 'late');
  const between = new Set<number>();
  books.onChange(() => {
    between.add(books.holding(ben.uniqueKeyOfAccount).length);
    expect.soft(open()).toBe(before);
  });
  expect(await Promise.all(all)).toMatchObject(all.map(() => ({ status: 200 })));
  expect(between.size).toBeGreaterThan(2);
  for (const { uniqueKeyOfAccount: gone } of [ben, cleo, dora]) expect(books.row('account', gone)).toBeUndefined();
  expect(new Set(books.rows('sale').map((row) => row['uniqueKeyFKAccount']))).toEqual(new Set([party]));
  expect(open()).toBe(before);
  const facts = books.facts.dump();
  books.facts.makeAnew();
  expect(books.facts.dump()).toEqual(facts);
});

test('a merge that is cut off leaves figures that are the same on every device', async () => {
  const ben = save('account', {
    accountName: 'Ben',
    accountType: 12,
    narration: '',
    balanceType: 1,
  }) as never as Account;
  const bill = { ...emptyDocument('sale'), party: ben.uniqueKeyOfAccount, goodsAccount: invoice().goodsAccount };
  for (let place = 0; place < 120; place++)
    save('sale', { ...bill, key: `s${place}`, createDate: date, typedAmount: 10, paidNow: place % 9 ? [] : paid(85) });
  save('mapping', { side: 1, parties: [ben.uniqueKeyOfAccount] }, undefined, 'paymentLinkList');
  const form = { kept: accountFormOf(office().account(party)!, ben), duplicate: ben.uniqueKeyOfAccount };
  void Promise.resolve(services().save({ id: 'm', kind: 'mergedAccounts', form })).catch(() => undefined);
  books.close();
  books = new StoredBooks(join(folder, '1.db'), 1);
  expect(books.holding(party).length).toBeGreaterThan(9);
  const facts = books.facts.dump();
  books.facts.makeAnew();
  expect(books.facts.dump()).toEqual(facts);
});

test('a merge keeps what was saved of both accounts while its page was open', () => {
  const form = { accountName: 'Ben', accountType: 12, narration: '', openingBalance: 30, balanceType: 1 };
  const duplicate = save('account', form) as unknown as Account;
  const kept = accountFormOf(office().account(party)!, duplicate);
  const merge = { kept, duplicate: duplicate.uniqueKeyOfAccount };
  save('account', { ...accountFormOf(office().account(party)!), openingBalance: 80, contact: { address: 'Quay' } });
  save('account', { ...accountFormOf(duplicate), openingBalance: 40 });
  expect(save('mergedAccounts', merge, merge, 'accountList')).toMatchObject({
    clientEntity: { address: 'Quay' },
    accountOpeningBalance: { openingBalance: 120 },
  });
});

test('a tax keeps the rates that it was given while its dialog was open', () => {
  const rates = (taxValue: number) => ({ taxRateList: [{ taxValue, isDefault: true }] });
  const made = save('tax', { ...emptyTaxForm(1), taxName: 'VAT', ...rates(18) }, undefined, 'accountList');
  const opened = { ...taxFormOf(made as never), key: made['uniqueKeyOfAccount'] };
  save('tax', { ...opened, ...rates(20) }, opened, 'accountList');
  const tax = save('tax', { ...opened, initiallyChecked: true }, opened, 'accountList');
  expect(taxFormOf(tax as never)).toMatchObject({ initiallyChecked: true, ...rates(20) });
});

test.each([
  [
    'claimed',
    'inputCredit',
    (amount: number) => ({
      payableAccountList: [{ account: party, amount }],
      receiveAccountList: [{ account: cash, amount }],
    }),
  ],
  [
    'paid',
    'taxPayment',
    (amount: number) => ({ formType: 'payment-sale-tax', taxAccount: party, account: cash, amount }),
  ],
])('tax that was %s keeps what it was changed to elsewhere, and stays deleted', (_, kind, sides) => {
  const form = { key: 't', number: null, date, notes: '', ...sides(40) };
  const { formatNo: number } = save(kind, form, undefined, 'taxTransactionList');
  const opened = { ...form, number };
  save(kind, { ...opened, ...sides(45) }, opened, 'taxTransactionList');
  const noted = { ...opened, notes: 'For April' };
  expect(save(kind, noted, opened, 'taxTransactionList')).toMatchObject({
    narration: 'For April',
    ledgerEntity: { ledgerDetailList: [{ amount: 45 }, { amount: 45 }] },
  });
  expect(tell).not.toHaveBeenCalled();
  save(kind, { ...opened, ...sides(50) }, opened, 'taxTransactionList');
  const name = `${number} (45.00 → 50.00)`;
  expect(tell.mock.calls).toMatchObject([['device-notice', { textKey: 'EDITS_MET', of: { name } }]]);

  void services().delete([['taxTransaction', ['t']]]);
  expect(services().save({ id: 'late', kind, form: noted, opened })).toEqual({
    status: 0,
    refusal: 'DELETED_MEANWHILE',
  });
  expect(books.row('taxTransaction', 't')).toBeUndefined();
});

test("a customer's address is no change of the opening balance", () => {
  const opened = accountFormOf(office().account(party)!);
  save('account', { ...opened, openingBalance: 70, balanceType: 2 }, opened);
  const account = save('account', { ...opened, contact: { ...opened.contact, address: 'Quay' } }, opened);
  expect(account['clientEntity']).toMatchObject({ address: 'Quay', openingBalanceAmount: 70 });
  expect(account['accountOpeningBalance']).toMatchObject({ openingBalance: 70, crDrType: 2 });
});

test.each([
  ['here is told at once', {}, 1, undefined],
  ['on another device is told there', { syncFlag: 3, editedOn: 'phone', serverUpdatedTime: 7 }, 0, { phone: 7 }],
])('whose money gives way %s', (_, marks, notices, yieldedOn) => {
  const opened = invoice();
  save('sale', { ...opened, typedAmount: 310 }, opened);
  books.write((draft) => draft.put('sale', { ...books.row('sale', 's')!, ...marks }));
  // A run may begin with the first change that it hears of, and sends what stands there.
  const sent: unknown[] = [];
  books.onChange((changes) => changes.has('sale') && sent.push(books.row('sale', 's')!['yieldedOn']));
  save('sale', { ...opened, typedAmount: 200 }, opened);
  expect(books.row('sale', 's')).toMatchObject({ amount: 200, syncFlag: 2 });
  expect(sent).toEqual([yieldedOn]);
  const notice = { textKey: 'EDITS_MET', of: { name: 'INV-1 (310.00 → 200.00)' } };
  expect(tell.mock.calls).toMatchObject(Array(notices).fill(['device-notice', notice]));
});

test('whoever adds goods to those that were counted is asked whether they were among them', () => {
  const deviceSettings = JSON.stringify({ ...office().settings, inventoryEnable: true });
  books.write((draft) => draft.put('setting', { ...books.singleton('setting'), deviceSettings }));
  const soap = save('product', { productName: 'Soap', inventoryEnable: true });
  const product: string = soap['uniqueKeyProduct'];
  const found = (qty: number, day = date) =>
    save('counts', [{ product, qty, comment: '', date: day }], undefined, 'reconcileList');
  const figures = { qty: 100, rate: 1, gross: 100, discount: null, discountAmount: 0, total: 100 };
  const lines = [{ key: 'l', product, productName: 'Soap', taxes: [], ...figures, description: '' }];
  const bill = { ...emptyDocument('purchase'), key: 'b', party, goodsAccount: cash, lines };
  const at = (time: string) => vi.setSystemTime(new Date(`2026-04-${time}:00`));

  at('18T12:00');
  const { uniqueKeyReconcileEntity: count } = found(80);
  at('18T13:00');
  save('sale', { ...bill, key: 'sold', createDate: date, lines: [{ ...lines[0], qty: 30, gross: 30, total: 30 }] });
  save('purchase', { ...bill, key: 'next', createDate: date + 864e5 });
  expect(tell).not.toHaveBeenCalled();
  save('purchase', { ...bill, createDate: date });
  save('purchase', { ...bill, createDate: date, notes: 'Came early' });
  at('19T09:00');
  save('purchase', { ...bill, key: 'late', createDate: date });
  const others = [{ ...lines[0], product: 'fitting', productName: 'Fitting' }];
  save('purchase', { ...bill, key: 'late', createDate: date, lines: others });
  save('purchase', { ...bill, key: 'late', createDate: date });
  services().delete([['purchase', ['late', 'next']]]);
  // The first count goes along with these, and the next one has them.
  const { uniqueKeyReconcileEntity: next } = found(70, date + 864e5);
  services().delete([['purchase', ['b']]]);
  vi.useRealTimers();
  const way = { titleKey: 'OPEN_THE_COUNT', address: `/inventory/${product}/${count}/edit-physical-stock-take` };
  const of = { name: 'Soap' };
  expect(tell.mock.calls).toEqual([
    ['notice', { key: 'COUNT_FOLLOWS_GOODS', of, way }],
    ...Array(4).fill(['notice', { key: 'COUNT_HOLDS_GOODS', of, way }]),
    ['notice', { key: 'COUNT_HOLDS_GOODS', of, way: { ...way, address: way.address.replace(count, next) } }],
  ]);
  expect(books.row('reconcile', count)).toMatchObject({ counted: 80, physicalStock: 50 });
  expect(books.row('reconcile', next)).toMatchObject({ counted: 70, physicalStock: 70 });
});
