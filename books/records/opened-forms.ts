import type { EntityStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import type { Account } from '../core/accounts.ts';
import { joinEdits } from '../core/joining.ts';
import { round2 } from '../core/rounding.ts';
import type { DeviceSettings } from '../core/settings.ts';
import { emptyTaxForm, rulesOf, saleTax, taxFormOf } from '../core/tax-accounts.ts';
import { getBalanceType, type AccountForm } from './accounts.ts';
import type { ClientPaymentForm, Settled } from './client-payments.ts';
import { openDocument, type DocumentForm } from './document-form.ts';
import { documentKind, documentNames, type DocumentKindName } from './document-kinds.ts';
import type { Office } from './office.ts';
import type { ProductForm } from './product-records.ts';
import type { Payment, Product, RecordStore, Side } from './record-types.ts';

/** Whoever pays at once mostly does it from the same account: cash first, then the bank. */
function usualMoney(name: DocumentKindName, office: Office): string | null {
  if (!documentKind(name).asks.paidFrom) return null;
  const accounts = office.rows('account').filter((row) => !row.enable);
  const ofType = (type: number) => accounts.find((row) => row.accountType === type);
  return (ofType(11) ?? ofType(7))?.uniqueKeyOfAccount ?? null;
}

/** Where discounts stand: where the document has some, else where the organisation usually gives them. */
const discountsOn = ({ discount, lines }: DocumentForm, { discountTypeSetting }: DeviceSettings): number =>
  discount ? 0 : lines.some((line) => line.discount) ? 1 : discountTypeSetting;

/** Every extra field that there is, whether something was entered or not; what was stays, also under an old name. */
export function withAllFields(
  fields: DocumentForm['customFields'],
  names: readonly string[],
): DocumentForm['customFields'] {
  const missing = names.filter((name) => !fields.some(({ key }) => key === name));
  return [...fields, ...missing.map((key) => ({ key, value: '' }))].sort((a, b) => a.key.localeCompare(b.key));
}

/** A document as its editor shows it, with what is usual where it says nothing. */
export const inEditor = (name: DocumentKindName, form: DocumentForm, office: Office): DocumentForm => ({
  ...form,
  paidFrom: form.paidFrom ?? usualMoney(name, office),
  discountOnFlag: documentKind(name).lineAccounts ? 0 : discountsOn(form, office.settings),
  customFields: withAllFields(form.customFields, office.settings.userCustomFields),
});

export function accountFormOf(account: Account): AccountForm {
  const { accountOpeningBalance: opening, clientEntity, taxDetailEntity } = account;
  const tax = rulesOf(taxDetailEntity ? taxFormOf(account) : emptyTaxForm(saleTax));
  return {
    key: account.uniqueKeyOfAccount,
    accountName: account.nameOfAccount,
    accountType: account.accountType,
    narration: account.narration ?? '',
    openingBalance: opening?.openingBalance ?? null,
    balanceType: (opening?.crDrType as Side | undefined) ?? getBalanceType(account.accountType, tax.taxType),
    contact: clientEntity ?? {},
    tax,
    switchedOff: account.enable === 1,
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
export const settledBy = (amounts: ReadonlyMap<string, number>): Settled[] =>
  [...amounts].sort(([one], [other]) => (one < other ? -1 : 1)).map(([record, amount]) => ({ record, amount }));

export function paymentFormOf(payment: Payment, office: Office): ClientPaymentForm {
  const key = payment.uniqueKeyPayment;
  const settled = new Map<string, number>();
  for (const link of office.linksPayments ? office.linksOf([key]).of(key) : []) {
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
    settles: settledBy(settled),
  };
}

/** The form in which a stored record is changed, by the name under which it is saved. */
const forms: Partial<Record<string, (row: never, office: Office) => object>> = {
  account: accountFormOf,
  product: productFormOf,
  payment: paymentFormOf,
  ...Object.fromEntries(
    documentNames.map((name) => [
      name,
      (row: Row, office: Office) => inEditor(name, openDocument(name, row, office), office),
    ]),
  ),
};

export interface JoinedForm {
  form: unknown;
  /** The record as it is stored, when something in it gives way. */
  overtaken?: { store: EntityStore; row: Row };
}

/**
 * Joins an edit with what has become of its record since the form was opened. Links, vouchers and figures are made of
 * what comes out, so that they fit it.
 */
export function joinForm(kind: string, form: unknown, opened: unknown, office: Office): JoinedForm {
  const formOf = forms[kind];
  if (!opened || !formOf) return { form };
  const store = kind as RecordStore & EntityStore;
  const { key, uniqueKeyProduct = key } = form as Row;
  const row: Row | undefined = office.row(store, uniqueKeyProduct);
  if (!row) return { form };
  const joined = joinEdits(opened, form as Row, formOf(row as never, office), true);
  return { form: joined.row, ...(joined.yielded && { overtaken: { store, row } }) };
}
