import { customer, supplier, tax } from '../../../../books/core/accounts/account-types.ts';
import { accountTypeList } from '../../../../books/core/accounts/account-kinds.ts';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { purchaseTax } from '../../../../books/core/accounts/tax-accounts.ts';
import type { Telling } from '../../../../books/core/tables/table.ts';
import { tellingOf } from '../../../../books/lists/ledger.ts';
import { balanceOf, signed } from '../../../../books/records/money/balances.ts';
import type { Office } from '../../../../books/records/office.ts';
import { accountFormOf, productFormOf } from '../../../../books/records/opened-forms.ts';
import { isBuiltIn } from '../../../../books/records/people/accounts.ts';
import { canMerge } from '../../../../books/records/people/merging.ts';
import type { Product, ProductCategory } from '../../../../books/records/record-types.ts';
import type { FormOf, Savings } from '../../../../books/records/savings.ts';
import type { Sums } from '../../../../books/records/source.ts';

/** A line about a record: an amount as its account tells it, a price, a text, or the key of one. */
export interface Fact {
  titleKey: string;
  amount?: number;
  told?: Telling;
  price?: number;
  text?: string;
  textKey?: string;
}

export interface Renaming<Kind extends keyof Savings = keyof Savings> {
  kind: Kind;
  form: FormOf<Kind>;
  opened?: FormOf<Kind>;
}

/** What the page has to know of records of one kind. */
export interface NamedKind<Row = never> {
  titleKey: string;
  countKey: string;
  rows: (office: Office) => readonly Row[];
  keyOf: (row: Row) => string;
  nameOf: (row: Row) => string;
  facts: (row: Row, moved?: Sums) => Fact[];
  renamed: (row: Row, name: string) => Renaming;
  /** The one that stays, and the one that goes; null when they cannot become one. */
  pair: (first: Row, second: Row) => readonly [Row, Row] | null;
  /** Where both become one; without an address that is done at once. */
  mergeAt?: (kept: string) => string;
}

const typeKeys = new Map(accountTypeList().map(({ id, translated_key }) => [id, translated_key]));
const alwaysAlike = [customer, supplier, tax];

/** One tax is often charged and paid under the same name, and those two can only be told apart by this. */
const typeKeyOf = ({ accountType, taxDetailEntity }: Account) =>
  accountType !== tax
    ? typeKeys.get(accountType)
    : taxDetailEntity?.['taxType'] === purchaseTax
      ? 'TAX_PAID_ON_PURCHASES'
      : 'TAX_CHARGED_ON_SALES';

const accounts: NamedKind<Account> = {
  titleKey: 'ACCOUNTS',
  countKey: 'ACCOUNTS_WITH_SAME_NAME_DETECTED',
  rows: (office) => office.rows('account').filter(({ enable }) => !enable),
  keyOf: ({ uniqueKeyOfAccount }) => uniqueKeyOfAccount,
  nameOf: ({ nameOfAccount }) => nameOfAccount,
  facts: (account, moved) => [
    { titleKey: 'TYPE', textKey: typeKeyOf(account) },
    { titleKey: 'OPENING_BALANCE', amount: signed(balanceOf(account)), told: tellingOf(account) },
    { titleKey: 'DEBIT', price: (moved?.debit ?? 0) / 100 },
    { titleKey: 'CREDIT', price: (moved?.credit ?? 0) / 100 },
    { titleKey: 'CLOSING_BALANCE', amount: signed(balanceOf(account, moved)), told: tellingOf(account) },
  ],
  renamed: (account, accountName) => {
    const opened = accountFormOf(account);
    return { kind: 'account', form: { ...opened, accountName }, opened };
  },
  pair: (first, second) => {
    // What was there from the start stays.
    const pair = !isBuiltIn(first) && isBuiltIn(second) ? ([second, first] as const) : ([first, second] as const);
    const isAlike = first.defaultAccount === second.defaultAccount || alwaysAlike.includes(first.accountType);
    return first.accountType === second.accountType && isAlike && canMerge(...pair) ? pair : null;
  },
  mergeAt: (kept) => `/accounts/${kept}/mergeAccount`,
};

const products: NamedKind<Product> = {
  titleKey: 'PRODUCTS',
  countKey: 'PRODUCTS_WITH_SAME_NAME_DETECTED',
  rows: (office) => office.rows('product').filter(({ enable }) => !enable),
  keyOf: ({ uniqueKeyProduct }) => uniqueKeyProduct,
  nameOf: ({ productName }) => productName,
  facts: ({ purchaseRate, rate, description }) => [
    { titleKey: 'PURCHASE_RATE', price: purchaseRate },
    { titleKey: 'SALE_RATE', price: rate },
    { titleKey: 'DESCRIPTION', text: description },
  ],
  renamed: (product, productName) => {
    const opened = productFormOf(product);
    return { kind: 'product', form: { ...opened, productName }, opened };
  },
  pair: (first, second) => [first, second],
  mergeAt: (kept) => `/products/${kept}/merge`,
};

const categories: NamedKind<ProductCategory> = {
  titleKey: 'PRODUCT_CATEGORIES',
  countKey: 'PRODUCT_CATEGORY_WITH_SAME_NAME_DETECTED',
  rows: (office) => office.rows('productCategory'),
  keyOf: ({ uniqueKeyProductCategory }) => uniqueKeyProductCategory,
  nameOf: ({ productCategoryName }) => productCategoryName,
  facts: ({ unit }) => [{ titleKey: 'MEASUREMENT_UNIT', text: unit }],
  renamed: ({ uniqueKeyProductCategory: key, unit, unitForgedFlag }, productCategoryName) => ({
    kind: 'productCategory',
    form: { key, productCategoryName, unit, unitForgedFlag },
  }),
  pair: (first, second) => [first, second],
};

const anyKind = <Row>(kind: NamedKind<Row>) => kind as unknown as NamedKind;

/** By the number in the page's address. */
export const namedKinds: Readonly<Record<string, NamedKind>> = {
  1: anyKind(accounts),
  2: anyKind(products),
  3: anyKind(categories),
};
