import { entities } from '../protocol/entities.ts';
import type { Row } from '../protocol/rows.ts';
import { getDefaultAccounts } from '../books/core/accounts/default-accounts.ts';
import { newAccount, newOpeningBalance } from '../books/core/accounts/accounts.ts';
import { balanceSheetSubCategory, builtInCategories } from '../books/core/accounts/balance-sheet-categories.ts';
import { stampOf } from '../books/core/days/days.ts';
import { credit, debit } from '../books/core/money/sides.ts';
import { lineAmounts, type Line } from '../books/records/documents/amounts.ts';
import { emptyDocument, type DocumentForm, type DocumentLine } from '../books/records/documents/document-form.ts';
import {
  orderNames,
  documentKind,
  documentNames,
  isReturn,
  type DocumentKindName,
} from '../books/records/documents/document-kinds.ts';
import { returnables, returnedBill, returnedLine } from '../books/records/documents/returned-bill.ts';
import { Office } from '../books/records/office.ts';
import { savings, type FormOf, type Savings } from '../books/records/savings.ts';
import { choose } from '../books/store/choices.ts';
import { StoredBooks } from '../books/store/stored-books.ts';

const date = stampOf('2026-11-12');
const builtIn = getDefaultAccounts(1);
const [sales, purchases, cash, bank] = builtIn.map((row) => row.uniqueKeyOfAccount);

const account = (accountType: number, name: string, more: object = {}) =>
  newAccount({ accountType, nameOfAccount: name, uniqueKeyOfAccount: name, orgId: 1, ...more });
const party = (accountType: number, name: string, crDrType: number) =>
  account(accountType, name, {
    uniqueKeyFKOtherTable: `client ${name}`,
    clientEntity: { uniqueKeyClient: `client ${name}`, orgName: name, clientType: accountType - 11, number: '0171' },
    accountOpeningBalance: newOpeningBalance({
      uniqueKeyAccountEntity: name,
      createDate: stampOf('2026-01-01'),
      openingBalance: 250.5,
      crDrType,
    }),
  });
const tax = (name: string, taxType: number) => account(8, name, { taxDetailEntity: { taxType, taxInclExcl: 0 } });

/** What a small shop has written, with records of every kind, by their lists. */
export function oneOfEach(): Record<string, Row[]> {
  const books = new StoredBooks(':memory:', 1);
  choose(books, { settings: { bookKeepingStartDate: stampOf('2026-01-01') } });
  const office = () => new Office(books);
  const store = (lists: Parameters<StoredBooks['storeMultipleDataToDB']>[0], remove = {}) => {
    const saved = books.storeMultipleDataToDB(lists, remove);
    if (saved.status !== 200) throw saved.error;
  };
  function save<Kind extends keyof Savings>(kind: Kind, form: FormOf<Kind>): void {
    const make = savings[kind] as (form: FormOf<Kind>, office: Office) => ReturnType<Savings['sale']>;
    const { lists, remove } = make(form, office());
    store(lists, remove);
  }
  const line = (key: string, product: string, entered: Line): DocumentLine => ({
    key,
    product,
    productName: 'Tea pot',
    productCode: 'T1',
    description: 'green',
    unit: 'pcs',
    discount: entered.discount ?? null,
    listItemCustomField: '[{"Colour":"blue"}]',
    ...lineAmounts(entered, office().settings),
  });

  function write(name: DocumentKindName): void {
    const { taxType, lineAccounts, asks, returns, madeFrom } = documentKind(name);
    const order = madeFrom?.order;
    const who = taxType === 1 ? 'Anna' : 'Bert';
    const taxes = [{ account: `tax ${taxType}`, rate: 10, inclusive: false }];
    const text = { notes: 'Note', header: 'Header', footer: 'Footer', reference: 'REF', terms: '["Pay soon"]' };
    const form: DocumentForm = {
      ...emptyDocument(name),
      ...text,
      key: name,
      party: who,
      createDate: date,
      taxes,
      goodsAccount: taxType === 1 ? sales : purchases,
      customFields: [{ key: 'Van', value: 'AB 12' }],
    };
    if (isReturn(name)) {
      const find = returnables(name, office());
      const [sold] = find(returns!.kind)!.form.lines;
      const lines = [returnedLine(sold, returns!.kind, `${name} 1`, 1)];
      const { totals, ...bill } = returnedBill({ ...form, lines }, find);
      return save(name, { ...form, ...bill, setOffs: [] });
    }
    if (lineAccounts) {
      const lines = [100, 50].map((rate) => line(`${name} ${rate}`, 'Rent', { qty: 1, rate, taxes }));
      save(name, { ...form, lines });
      return save(name, { ...form, key: `${name} at once`, party: null, paidFrom: cash, lines });
    }
    const sold = [
      line(`${name} 1`, 'pot', { qty: 3, rate: 33.33, discount: { flat: false, value: 5 }, taxes }),
      line(`${name} 2`, 'pot', { qty: 2, rate: 12.5 }),
    ];
    const lines = order ? sold.map((row, place) => ({ ...row, orderLine: `${order} ${place + 1}` })) : sold;
    const charges = [{ account: 'Postage', name: 'Postage', amount: 5 }];
    const bill = { ...form, order, lines, charges, discountOnFlag: 1, roundOff: 0.56 };
    save(name, asks.payments ? { ...bill, paidNow: [{ account: cash, amount: 20, date, note: 'Note' }] } : bill);
  }

  store({
    accountList: [
      ...builtIn,
      ...[party(12, 'Anna', debit), party(13, 'Bert', credit), tax('tax 1', 1), tax('tax 2', 2)],
      ...[account(6, 'Postage'), account(5, 'Rent'), account(16, 'Van'), account(20, 'Fund')],
    ],
    balanceSheetCategoryList: builtInCategories(1, 1),
    balanceSheetSubCategoryChildList: balanceSheetSubCategory(1),
    emailTemplateList: [{ uniqueKeyEmailTemplate: 'template', subject: 'Your invoice' }],
    ecommSaleOrderList: [
      {
        uniqueKeyEcomSaleOrder: 'store order',
        saleOrderNumber: 'OSO-1',
        createDate: date,
        amount: 40,
        orderProductList: [{ productName: 'Tea pot', qty: 1, rate: 40 }],
      },
    ],
  });
  save('productCategory', { productCategoryName: 'Pots', unit: 'pcs', unitForgedFlag: 1 });
  const stock = { inventoryEnable: true, openingStockQty: 40, openingStockRate: 7.5, minStockQty: 2 };
  save('product', {
    uniqueKeyProduct: 'pot',
    productName: 'Tea pot',
    rate: 33.33,
    purchaseRate: 12.5,
    description: 'green',
    ...stock,
  });
  save('storeProducts', ['pot']);
  save('terms', { text: 'Pay soon', isDefault: false });
  const count = { product: 'pot', comment: 'Note', date };
  save('counts', [
    { ...count, qty: 41 },
    { ...count, qty: 2, lossReason: 'Broken' },
  ]);
  // What is made of another one comes after it.
  const others = documentNames.filter((name) => !orderNames.some((other) => other === name) && !isReturn(name));
  for (const name of [...orderNames, ...others, ...documentNames.filter(isReturn)]) write(name);

  const entered = { number: null, date, notes: 'Note' };
  const paid = { account: cash, amount: 50, date, note: 'Note' };
  save('payment', { ...paid, key: 'received', side: debit, party: 'Anna', settles: [{ record: 'sale', amount: 50 }] });
  save('receipt', {
    key: 'receipt',
    number: null,
    payment: 'received',
    clientName: 'Anna',
    description: 'Thank you',
    proposal: '',
  });
  save('writeOff', { party: 'Anna', amount: 8, date, document: 'sale' });
  save('capital', {
    ...entered,
    key: 'van',
    kind: 'purchase-fixed-asset',
    account: 'Van',
    counterpart: cash,
    amount: 300,
  });
  save('capital', {
    ...entered,
    key: 'van owed',
    kind: 'purchase-fixed-asset',
    account: 'Van',
    counterpart: 'Bert',
    amount: 200,
  });
  save('income', {
    ...entered,
    key: 'income',
    kind: 'other-income',
    account: 'Postage',
    counterpart: cash,
    amount: 80,
  });
  save('transfer', { ...entered, key: 'transfer', from: cash, to: bank, amount: 70 });
  save('journal', {
    ...entered,
    key: 'journal',
    selectedAccounts: [
      { uniqueKeyOfAccount: 'Rent', amount: 30, crDrType: debit },
      { uniqueKeyOfAccount: 'Postage', amount: 30, crDrType: credit },
    ],
  });
  const [payableAccountList, receiveAccountList] = ['tax 1', 'tax 2'].map((name) => [{ account: name, amount: 6 }]);
  save('inputCredit', { ...entered, key: 'input credit', payableAccountList, receiveAccountList });
  save('taxPayment', {
    ...entered,
    key: 'tax paid',
    formType: 'payment-sale-tax',
    taxAccount: 'tax 1',
    account: cash,
    amount: 5,
  });
  return Object.fromEntries(entities.map(({ store: name, entityName }) => [entityName, [...books.rows(name)]]));
}
