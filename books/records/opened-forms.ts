import type { EntityStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { usualMoney } from '../core/accounts/default-accounts.ts';
import { joinEdits } from './joining.ts';
import { round2 } from '../core/money/rounding.ts';
import { discountPlace } from '../core/settings/settings.ts';
import { emptyTaxForm, purchaseTax, rulesOf, saleTax, taxFormOf } from '../core/accounts/tax-accounts.ts';
import { contactFields, getBalanceType, type AccountForm } from './people/accounts.ts';
import type { ClientPaymentForm } from './money/client-payments.ts';
import type { Settled } from './money/open-items.ts';
import { openDocument, type DocumentForm } from './documents/document-form.ts';
import { documentKind, documentNames, type DocumentKindName } from './documents/document-kinds.ts';
import { termsFormOf } from './documents/kept-terms.ts';
import { madeAgain } from './made-again.ts';
import { filledFrom, joinedOpening } from './people/merging.ts';
import { sameBesideTexts, withoutBlankNotes } from './noted-edits.ts';
import type { Office } from './office.ts';
import { joinedProduct, type ProductForm } from './stock/product-records.ts';
import { storeProductFormOf } from './stock/store-products.ts';
import type { Payment, Product, RecordStore, Side } from './record-types.ts';
import { capitalFormOf, incomeFormOf } from './money/money-form.ts';
import { inputCreditFormOf, journalFormOf, taxPaymentFormOf, transferFormOf } from './money/transactions.ts';
import { Refused } from './money/voucher.ts';

/** Every extra field that there is, whether something was entered or not; what was stays, also under an old name. */
export function withAllFields(
  fields: DocumentForm['customFields'],
  names: readonly string[],
): DocumentForm['customFields'] {
  const missing = names.filter((name) => !fields.some(({ key }) => key === name));
  return [...fields, ...missing.map((key) => ({ key, value: '' }))].sort((a, b) => a.key.localeCompare(b.key));
}

/** What an editor shows of a document that says nothing about it. */
const usual = (name: DocumentKindName, office: Office) => ({
  paidFrom: documentKind(name).asks.paidFrom ? usualMoney(office.rows('account')) : null,
  discountOnFlag: discountPlace(office.settings, documentKind(name).taxType === purchaseTax),
  customFields: office.settings.userCustomFields.map((key) => ({ key })),
  lines: [] as DocumentForm['lines'],
});

/**
 * A document as its editor shows it, with what is usual where it says nothing. An editor that is open goes on showing
 * what it has shown: settings and names that change meanwhile are no change of the document.
 */
export function inEditor(
  name: DocumentKindName,
  form: DocumentForm,
  office: Office,
  shown: ReturnType<typeof usual> | DocumentForm = usual(name, office),
): DocumentForm {
  const { lineAccounts } = documentKind(name);
  const accounts = new Map(shown.lines.map(({ product, productName }) => [product, productName]));
  const lines = form.lines.map((line) => ({ ...line, productName: accounts.get(line.product) ?? line.productName }));
  const hasLineDiscount = form.lines.some((line) => line.discount);
  return {
    ...form,
    ...(lineAccounts && { lines }),
    // What somebody is to be paid for comes from no account yet.
    paidFrom: form.party ? null : (form.paidFrom ?? shown.paidFrom),
    discountOnFlag: lineAccounts || form.discount ? 0 : hasLineDiscount ? 1 : shown.discountOnFlag,
    customFields: withAllFields(
      form.customFields,
      shown.customFields.map(({ key }) => key),
    ),
  };
}

/** An account as its form shows it, with the opening balance of one that it takes in, and what was only written there. */
export function accountFormOf(stored: Account, duplicate?: Account): AccountForm {
  const account = duplicate ? filledFrom(stored, duplicate, ['narration']) : stored;
  const { accountOpeningBalance: opening, clientEntity, taxDetailEntity } = account;
  const other = duplicate?.clientEntity;
  const tax = rulesOf(taxDetailEntity ? taxFormOf(account) : emptyTaxForm(saleTax));
  return {
    key: account.uniqueKeyOfAccount,
    accountName: account.nameOfAccount,
    accountType: account.accountType,
    narration: account.narration ?? '',
    openingBalance: opening?.openingBalance ?? null,
    balanceType: (opening?.crDrType as Side | undefined) ?? getBalanceType(account.accountType, tax.taxType),
    contact: clientEntity && other ? filledFrom(clientEntity, other, contactFields) : (clientEntity ?? {}),
    tax,
    switchedOff: account.enable === 1,
    ...(duplicate && joinedOpening(account, duplicate)),
  };
}

export const productFormOf = (product: Product): ProductForm => ({
  uniqueKeyProduct: product.uniqueKeyProduct,
  productName: product.productName,
  productCode: product.productCode,
  unit: product.unit,
  rate: product.rate,
  purchaseRate: product.purchaseRate,
  description: product.description,
  inventoryEnable: Boolean(product.enableInvoice),
  openingStockQty: product.openingStockQty,
  openingStockRate: product.openingStockRate,
  minStockQty: product.minStockQty,
  categoryName: product.categoryName ?? '',
  uniqueFKCategory: product.uniqueFKCategory ?? '',
  isFractionEnabled: product.isFractionEnabled ?? false,
  isUnitEditable: product.isUnitEditable ?? true,
  imagePath: product.imagePath ?? '',
});

/** What a payment settles, in an order that does not depend on who asks. */
export const asSettled = (amounts: ReadonlyMap<string, number>): Settled[] =>
  [...amounts].sort(([one], [other]) => (one < other ? -1 : 1)).map(([record, amount]) => ({ record, amount }));

export function paymentFormOf(payment: Payment, office: Office): ClientPaymentForm & { settles: Settled[] } {
  const key = payment.uniqueKeyPayment;
  const settled = new Map<string, number>();
  for (const link of office.linksOf([key]).of(key)) {
    const record = link.uniqueKeyLinkWithAccountEntity;
    settled.set(record, round2((settled.get(record) ?? 0) + link.amount));
  }
  return {
    key,
    side: payment.crDrType,
    party: office.accountOfClient(payment.uniqueKeyClient)?.uniqueKeyOfAccount ?? '',
    account: payment.uniqueKeyFKAccount,
    amount: payment.amount,
    date: payment.dateOfPayment,
    note: payment.note ?? '',
    number: payment.paymentNo,
    settles: asSettled(settled),
  };
}

type FormOf = (row: never, office: Office, opened: never, duplicate: never) => object;

/** The form in which a stored record is changed or, with a duplicate, takes that one in. */
export const forms: Partial<Record<string, FormOf>> = {
  account: (row: Account) => accountFormOf(row),
  mergedAccounts: (row: Account, _office, _opened, duplicate: Account) => accountFormOf(row, duplicate),
  product: productFormOf,
  mergedProducts: (row: Product, _office, _opened, duplicate: Product) => productFormOf(joinedProduct(row, duplicate)),
  storeProduct: storeProductFormOf,
  tax: (row: Account) => ({ ...taxFormOf(row), key: row.uniqueKeyOfAccount }),
  payment: paymentFormOf,
  terms: termsFormOf,
  capital: capitalFormOf,
  income: incomeFormOf,
  transfer: transferFormOf,
  journal: journalFormOf,
  inputCredit: inputCreditFormOf,
  taxPayment: taxPaymentFormOf,
  ...Object.fromEntries(
    documentNames.map((name) => [
      name,
      (row: Row, office: Office, opened: DocumentForm) =>
        inEditor(name, openDocument(name, row, office), office, opened),
    ]),
  ),
};

/** The stores of forms that are not called like their record. */
const stores: Partial<Record<string, string>> = {
  mergedAccounts: 'account',
  mergedProducts: 'product',
  storeProduct: 'ecommProduct',
  tax: 'account',
  terms: 'termsCondition',
  capital: 'capitalTransaction',
  income: 'otherIncome',
  transfer: 'fundTransfer',
  inputCredit: 'taxTransaction',
  taxPayment: 'taxTransaction',
};

export const storeOfForm = (kind: string): EntityStore => (stores[kind] ?? kind) as EntityStore;

/** A record as it is stored, something of which gives way to an edit. */
export interface Overtaken {
  store: EntityStore;
  row: Row;
}

/** Accounts and products that are deleted live on where something names them. */
const isOff = (kind: string, row: Row, opened: Row): boolean =>
  !!row['enable'] && (kind === 'product' || (kind === 'account' && !opened['switchedOff']));

/**
 * Joins an edit with what has become of its record since the form was opened. Links, vouchers and figures are made of
 * what comes out, so that they fit it. What was deleted meanwhile is only there again when the user wants it so.
 */
export function joinForm(
  kind: string,
  form: Row,
  opened: Row | undefined,
  office: Office,
  evenIfGone = false,
): { form: Row; overtaken?: Overtaken; noted?: { store: EntityStore; before: Row } } {
  const store = storeOfForm(kind) as RecordStore & EntityStore;
  const formOf = forms[kind];
  const { kept = form, duplicate } = form;
  const { key, uniqueKeyProduct = key } = kept;
  // Accounts and products have no key before they are stored.
  if (!opened || !formOf || !uniqueKeyProduct) return { form };
  const [stored, other]: (Row | undefined)[] = [uniqueKeyProduct, duplicate].map((name) => office.row(store, name));
  const isBack = !!stored && isOff(kind, stored, opened);
  const again = evenIfGone ? madeAgain[kind] : undefined;
  if (((!stored || isBack) && !again) || (duplicate && !other)) throw new Refused('DELETED_MEANWHILE');
  if (!stored) return { form: again!(form as never, office, opened as never) };
  const row = isBack ? { ...stored, enable: 0 } : stored;
  const before = opened['kept'] ?? opened;
  const now = withoutBlankNotes(formOf(row as never, office, before as never, other as never));
  const joined = joinEdits(before, kept, now, { isForm: true });
  return {
    form: duplicate ? { kept: joined.row, duplicate } : joined.row,
    ...(joined.yielded && { overtaken: { store, row } }),
    ...(!duplicate && !isBack && sameBesideTexts(now, joined.row) && { noted: { store, before: now } }),
  };
}
