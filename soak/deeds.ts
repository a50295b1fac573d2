/** What somebody does all day with the program's own forms. */
import { entityOfStore, type EntityStore } from '../protocol/entities.ts';
import type { Row } from '../protocol/rows.ts';
import {
  bank,
  cash,
  customer,
  deposit,
  expense,
  fixedAsset,
  otherIncome,
  purchase,
  sale,
  supplier,
} from '../books/core/accounts/account-types.ts';
import type { Account } from '../books/core/accounts/accounts.ts';
import { dayOf } from '../books/core/days/days.ts';
import { generateUUID } from '../books/core/keys.ts';
import { round2 } from '../books/core/money/rounding.ts';
import { lineAmounts } from '../books/records/documents/amounts.ts';
import { emptyDocument, openDocument, type DocumentForm } from '../books/records/documents/document-form.ts';
import { documentKind, type DocumentKindName } from '../books/records/documents/document-kinds.ts';
import { returnables, returnedBill, returnedLine } from '../books/records/documents/returned-bill.ts';
import { returnedLines } from '../books/records/documents/returned-lines.ts';
import { capitalFormOf, incomeFormOf } from '../books/records/money/money-form.ts';
import { openItems } from '../books/records/money/open-items.ts';
import { accountWorth } from '../books/records/money/worth.ts';
import type { MoneyPaid } from '../books/records/money/payment-records.ts';
import { accountFormOf, inEditor, paymentFormOf, productFormOf } from '../books/records/opened-forms.ts';
import {
  credit,
  debit,
  type CapitalTransaction,
  type ListedProduct,
  type OtherIncome,
  type Payment,
  type Product,
  type Side,
} from '../books/records/record-types.ts';
import {
  storeProductFormOf,
  unlistedProducts,
  withImages,
  type StoreProductForm,
} from '../books/records/stock/store-products.ts';
import type { Till } from './till.ts';

const amount = ({ world }: Till, most = 500) => round2(world.random() * most + 0.01);

/** One of a few, so that the devices often meet at one record. */
function one<Item>({ world }: Till, rows: readonly Item[]): Item | undefined {
  return world.pick(world.chance(0.7) ? rows.slice(-5) : rows);
}

const accountsOf = (till: Till, type: number) =>
  till.office.rows('account').filter(({ accountType, enable }) => accountType === type && !enable);
const partyOf = (till: Till, side: Side) => one(till, accountsOf(till, side === debit ? customer : supplier))!;
const keyOfType = (till: Till, type: number) => accountsOf(till, type)[0].uniqueKeyOfAccount;

const money = (till: Till): MoneyPaid => ({
  account: keyOfType(till, cash),
  amount: amount(till),
  date: till.today,
  note: '',
});

function line(till: Till): DocumentForm['lines'][number] {
  const { uniqueKeyProduct: product, productName } = one(till, till.office.rows('product'))!;
  const typed = { qty: 1 + till.world.upTo(9), rate: amount(till, 90), discount: null, taxes: [] };
  const texts = { productName, productCode: '', description: '', unit: '', listItemCustomField: '' };
  return { key: generateUUID('Line'), product, ...texts, ...typed, ...lineAmounts(typed, till.office.settings) };
}

const sides: Partial<Record<DocumentKindName, Side>> = { purchase: credit, expense: credit, purchaseOrder: credit };

/** Whoever is paid at once, or later. */
const payerOf = (till: Till, side: Side): string =>
  till.world.chance(0.5) ? keyOfType(till, cash) : partyOf(till, side).uniqueKeyOfAccount;

/** What was bought without goods, from a supplier or for cash. */
const costs = (till: Till): Partial<DocumentForm> => {
  const isOwed = till.world.chance(0.5);
  const typed = { qty: 1, rate: amount(till), taxes: [] };
  const account = one(till, accountsOf(till, expense))!;
  const texts = { productName: account.nameOfAccount, productCode: '', description: '', unit: '' };
  const cost = { ...texts, discount: null, listItemCustomField: '', ...lineAmounts(typed, till.office.settings) };
  return {
    ...(isOwed
      ? { party: partyOf(till, credit).uniqueKeyOfAccount, paidFrom: null }
      : { party: null, paidFrom: keyOfType(till, cash), paidNow: [], useAdvances: false }),
    lines: [{ key: generateUUID('Line'), product: account.uniqueKeyOfAccount, ...cost }],
  };
};

function write(till: Till, kind: DocumentKindName): void {
  const { world } = till;
  const side = sides[kind] ?? debit;
  const isPaid = ['sale', 'purchase', 'expense'].includes(kind);
  till.save(kind as 'sale', {
    ...emptyDocument(kind),
    createDate: till.today,
    party: partyOf(till, side).uniqueKeyOfAccount,
    goodsAccount: keyOfType(till, side === debit ? sale : purchase),
    lines: world.chance(0.5) ? [line(till)] : [line(till), line(till)],
    paidNow: isPaid && world.chance(0.4) ? [money(till)] : [],
    useAdvances: isPaid && world.chance(0.5),
    ...(kind === 'expense' && costs(till)),
  });
}

function deliver(till: Till): void {
  const order = one(till, till.office.rows('saleOrder'));
  if (!order) return;
  const ordered = openDocument('saleOrder', order as never, till.office);
  const { settings } = till.office;
  const lines = ordered.lines.map((row) => {
    const part = { ...row, qty: Math.max(1, till.world.upTo(row.qty + 1)) };
    return { ...part, ...lineAmounts(part, settings), key: generateUUID('Line'), orderLine: row.key };
  });
  const document = { ...emptyDocument('sale'), createDate: till.today, goodsAccount: keyOfType(till, sale) };
  till.save('sale', { ...document, party: ordered.party, order: ordered.key, lines });
}

/** Some of the goods of an invoice or bill come back. */
function takeBack(till: Till): void {
  const name = till.world.pick(['saleReturn', 'purchaseReturn'] as const);
  const { kind } = documentKind(name).returns!;
  const row = one(till, till.books.rows(kind));
  if (!row) return;
  const document = openDocument(kind, row, till.office);
  const left = returnedLines(kind, document.key, till.office);
  const lines = document.lines
    .map((line) => ({ line, qty: Math.min(1 + till.world.upTo(9), line.qty - (left.get(line.key)?.['qty'] ?? 0)) }))
    .filter(({ qty }) => qty > 0)
    .map(({ line, qty }) => returnedLine(line, document.key, generateUUID('Line'), qty));
  if (!lines.length) return;
  const back = { ...emptyDocument(name), createDate: till.today, party: document.party, setOffs: [], lines };
  const { totals, ...bill } = returnedBill(back, returnables(name, till.office, back.key));
  till.save(name, { ...back, ...bill });
}

function keepDeposit(till: Till): void {
  const account = one(till, accountsOf(till, deposit))!.uniqueKeyOfAccount;
  const header = { key: generateUUID('Transaction'), number: null, date: till.today, notes: '' };
  const { free } = accountWorth(account, dayOf(till.today), till.office);
  const kind = free > 0 ? 'redeem-deposit' : 'deposit';
  const counterpart = keyOfType(till, cash);
  till.save('capital', { ...header, kind, account, counterpart, amount: free > 0 ? free : amount(till) });
}

function pay(till: Till): void {
  const side = till.world.pick([debit, credit]);
  const party = partyOf(till, side).uniqueKeyOfAccount;
  till.save('payment', { ...money(till), key: generateUUID('PaymentEntity'), side, party, settles: null });
}

/** Something open is paid in part, and nobody expects the rest any more. */
function giveUp(till: Till): void {
  const party = partyOf(till, debit);
  const item = one(till, openItems(party, debit, till.office));
  if (!item) return;
  const paid = till.world.chance(0.4) && item.open > 1 ? { ...money(till), amount: round2(item.open / 2) } : null;
  const form = { party: party.uniqueKeyOfAccount, side: debit, record: item.record, advances: [], paid };
  till.save('documentPayment', { ...form, writeOff: { date: till.today } });
}

function match(till: Till): void {
  const side = till.world.pick([debit, credit]);
  till.save('mapping', { side, parties: [partyOf(till, side).uniqueKeyOfAccount] });
}

function mergeParties(till: Till): void {
  const type = till.world.pick([customer, supplier]);
  const [kept, duplicate] = [0, 1].map(() => till.world.pick(accountsOf(till, type)));
  if (kept === duplicate || accountsOf(till, type).length < 4) return;
  till.save('mergedAccounts', { kept: accountFormOf(kept, duplicate), duplicate: duplicate.uniqueKeyOfAccount });
}

function mergeProducts(till: Till): void {
  const products = till.office.rows('product').filter(({ enable }) => !enable);
  const [kept, duplicate] = [0, 1].map(() => till.world.pick(products));
  if (kept === duplicate || products.length < 4) return;
  till.save('mergedProducts', { kept: productFormOf(kept), duplicate: duplicate.uniqueKeyProduct });
}

function count(till: Till): void {
  const { uniqueKeyProduct: product } = one(till, till.office.rows('product'))!;
  const counted = { product, qty: till.world.upTo(50), comment: '', date: till.today };
  till.save('counts', [till.world.chance(0.5) ? counted : { ...counted, lossReason: 'Damaged' }]);
}

export function addParty(till: Till, accountType: number = till.world.pick([customer, supplier])): void {
  const accountName = `Party ${till.name} ${till.world.history.length}`;
  const openingBalance = till.world.chance(0.5) ? amount(till, 900) : null;
  till.save('account', { accountName, accountType, narration: '', openingBalance, balanceType: debit });
}

export function addProduct(till: Till): void {
  const productName = `Product ${till.name} ${till.world.history.length}`;
  till.save('product', {
    productName,
    inventoryEnable: true,
    openingStockQty: till.world.upTo(50),
    openingStockRate: 2,
  });
}

function correctOpening(till: Till): void {
  const { uniqueKeyOfAccount: key } = partyOf(till, till.world.pick([debit, credit]));
  const opening = {
    key,
    amount: till.world.chance(0.3) ? 0 : amount(till, 900),
    side: till.world.pick([debit, credit]),
  };
  till.save('openings', { accounts: [opening], products: [] });
}

function postOther(till: Till): void {
  const header = { key: generateUUID('Transaction'), number: null, date: till.today, notes: '' };
  const income = {
    kind: 'other-income',
    account: keyOfType(till, otherIncome),
    counterpart: payerOf(till, debit),
  } as const;
  if (till.world.chance(0.4)) return till.save('income', { ...header, ...income, amount: amount(till) });
  const asset = { account: keyOfType(till, fixedAsset), counterpart: payerOf(till, credit), amount: amount(till) };
  if (till.world.chance(0.5)) return till.save('capital', { ...header, kind: 'purchase-fixed-asset', ...asset });
  till.save('transfer', { ...header, from: keyOfType(till, cash), to: keyOfType(till, bank), amount: amount(till) });
}

function offerInStore(till: Till): void {
  const product = one(till, unlistedProducts(till.office));
  if (product) till.save('storeProducts', [product.uniqueKeyProduct]);
}

function addField(till: Till): void {
  const { userCustomFields } = till.office.settings;
  const name = `Field ${till.name} ${till.world.history.length}`;
  till.fields.push(name);
  till.choose('settings', { userCustomFields: [...userCustomFields, name] }, { userCustomFields });
}

const documents = ['sale', 'purchase', 'expense', 'saleOrder', 'estimate'] as const;

/** What can be open in an editor, and the form that this shows. */
const opening: Partial<Record<EntityStore, (row: Row, till: Till) => object>> = {
  ...Object.fromEntries(
    documents.map((kind) => [
      kind,
      (row: Row, { office }: Till) => inEditor(kind, openDocument(kind, row, office), office),
    ]),
  ),
  payment: (row, { office }) => paymentFormOf(row as unknown as Payment, office),
  account: (row) => accountFormOf(row as unknown as Account),
  product: (row) => productFormOf(row as unknown as Product),
  otherIncome: (row) => incomeFormOf(row as unknown as OtherIncome),
  capitalTransaction: (row) => capitalFormOf(row as unknown as CapitalTransaction),
  ecommProduct: (row) => storeProductFormOf(row as unknown as ListedProduct),
};
/** The forms that are not called like their record. */
const formNames: Partial<Record<EntityStore, string>> = {
  otherIncome: 'income',
  capitalTransaction: 'capital',
  ecommProduct: 'storeProduct',
};

function openEditor(till: Till): void {
  const kind = till.world.pick<EntityStore>([
    'sale',
    'sale',
    'expense',
    'otherIncome',
    'capitalTransaction',
    ...(Object.keys(opening) as EntityStore[]),
  ]);
  const isEditable = (row: Row) =>
    kind === 'account' ? row['clientEntity'] && !row['systemAccountKey'] : !row['transactionType'];
  const row = one(till, till.books.rows(kind).filter(isEditable));
  if (row) till.editors.push({ kind: (formNames[kind] ?? kind) as 'sale', opened: opening[kind]!(row, till) });
}

/** Whatever has become of the record since, the form is saved as it was filled in. */
function saveEditor(till: Till): void {
  const [editor] = till.editors.splice(till.world.upTo(till.editors.length), 1);
  if (!editor) return;
  const { kind, opened } = editor;
  const note = `changed by ${till.name} at ${till.world.history.length}.`;
  const changes: Record<string, () => object> = {
    payment: () => till.world.pick([{ note }, { amount: amount(till), settles: null }]),
    account: () => ({ narration: note }),
    product: () => till.world.pick([{ description: note }, { rate: amount(till) }]),
    expense: () => till.world.pick([{ notes: note }, costs(till)]),
    income: () => till.world.pick([{ notes: note }, { amount: amount(till) }, { counterpart: payerOf(till, debit) }]),
    capital: () => till.world.pick([{ notes: note }, { amount: amount(till) }, { counterpart: payerOf(till, credit) }]),
    storeProduct: () => {
      const { imageAttachments } = opened as StoreProductForm;
      return till.world.pick([{ description: note }, { imageAttachments: withImages(imageAttachments, [], [note]) }]);
    },
  };
  const ofDocument = () =>
    till.world.pick([
      { notes: note },
      { lines: [...(opened as DocumentForm).lines, line(till)] },
      { lines: [line(till)], withoutWriteOffs: true },
      { party: partyOf(till, sides[kind as 'sale'] ?? debit).uniqueKeyOfAccount },
    ]);
  const change = (changes[kind] ?? ofDocument)() as Partial<DocumentForm>;
  const wrote = change.lines?.at(-1)!.key ?? (JSON.stringify(change).includes(note) ? note : undefined);
  till.save(kind, { ...opened, ...change } as never, opened, wrote);
}

const deletable: EntityStore[] = [
  ...['sale', 'purchase', 'expense', 'saleOrder', 'estimate', 'payment', 'writeOff', 'otherIncome', 'fundTransfer'],
  ...['reconcile', 'sale', 'payment', 'writeOff', 'capitalTransaction'],
] as EntityStore[];

function remove(till: Till): void {
  const store = till.world.pick(deletable);
  const row = one(till, till.books.rows(store));
  if (row) till.delete(store, row[entityOfStore(store)!.key]);
}

function removeLasting(till: Till): void {
  if (till.world.chance(0.5)) return till.save('noAccount', { key: partyOf(till, debit).uniqueKeyOfAccount });
  const { uniqueKeyProduct: product } = one(till, till.office.rows('product'))!;
  till.save('noProduct', [{ product, endsStock: till.world.chance(0.5) }]);
}

const renumber = (till: Till) =>
  till.choose('numbering', { saleFormatName: till.world.pick(['INV-', 'A/', `${till.name}-`]) });

/** How often each happens. */
export const deeds: readonly [number, (till: Till) => void][] = [
  [20, (till) => write(till, 'sale')],
  [8, (till) => write(till, 'purchase')],
  [5, (till) => write(till, 'expense')],
  [4, (till) => write(till, 'saleOrder')],
  [2, (till) => write(till, 'estimate')],
  [5, deliver],
  [5, takeBack],
  [2, keepDeposit],
  [10, pay],
  [7, giveUp],
  [3, match],
  [3, mergeParties],
  [2, mergeProducts],
  [4, count],
  [3, (till) => addParty(till)],
  [2, addProduct],
  [2, correctOpening],
  [6, postOther],
  [2, offerInStore],
  [1, addField],
  [20, openEditor],
  [20, saveEditor],
  [9, remove],
  [1, removeLasting],
  [1, renumber],
];
