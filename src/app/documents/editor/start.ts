import { dayOf, stampOf, today } from '../../../../books/core/days.ts';
import { generateUUID } from '../../../../books/core/keys.ts';
import { isWanted } from '../../core/places.ts';
import type { DeviceSettings } from '../../../../books/core/settings.ts';
import { isSriLankaTaxInvoiceActive } from '../../../../books/core/sri-lanka-invoice.ts';
import { emptyDocument, openDocument, type DocumentForm } from '../../../../books/records/document-form.ts';
import { invoiceKinds } from '../../../../books/records/document-kinds.ts';
import type { Office } from '../../../../books/records/office.ts';
import type { SaleOrder } from '../../../../books/records/record-types.ts';
import { termsText } from '../../../../books/records/terms.ts';
import type { Row } from '../../../../protocol/rows.ts';
import type { EditorKind } from './editor-kind.ts';
import { formOfOrder, linesChosen, partOf, type ChosenLines } from './from-order.ts';
import { taxesOf, usualTaxes } from './taxes.ts';

/** What a document is made from: nothing, itself, another of its kind, an estimate, or chosen lines of an order. */
export type Source =
  | { origin: 'new' }
  | { origin: 'edit' | 'duplicate' | 'estimate'; key: string }
  | { origin: 'order'; key: string; chosen: ChosenLines };

/** The part of the system without which documents carry no taxes. */
export const usesTaxes = (settings: DeviceSettings): boolean => isWanted({ needs: 110 }, settings);

export const newLineKey = ({ name }: EditorKind): string => generateUUID(invoiceKinds[name].linePrefix);

/** Today; nothing can be dated before the books begin. */
export const firstDate = ({ settings }: Office): number =>
  Math.max(stampOf(today()), stampOf(dayOf(settings.bookKeepingStartDate)));

function newDocument(kind: EditorKind, office: Office): DocumentForm {
  const { settings } = office;
  const goodsAccounts = office
    .rows('account')
    .filter((row) => row.accountType === kind.goodsAccountType && !row.enable);
  const terms = office.rows('termsCondition').filter((row) => row.defaultTerms);
  return {
    ...emptyDocument(kind.name),
    createDate: firstDate(office),
    supply: firstSupply(kind, office),
    goodsAccount: (goodsAccounts.find((row) => row.isDefault) ?? goodsAccounts[0])?.uniqueKeyOfAccount ?? null,
    taxes: usesTaxes(settings) ? usualTaxes(taxesOf(office, kind.taxType), 0) : [],
    terms: termsText(terms.map((row) => row.termsAndCondition)),
  };
}

/** A tax invoice of Sri Lanka also says when the goods were supplied. */
const firstSupply = ({ name }: EditorKind, office: Office): DocumentForm['supply'] =>
  name === 'sale' && isSriLankaTaxInvoiceActive(office.settings)
    ? { dateOfSupply: firstDate(office), additionalInfo: '' }
    : undefined;

/** The same goods, taxes and charges again; who gets them and when is new. */
const madeFrom = (form: DocumentForm, kind: EditorKind, office: Office): DocumentForm => ({
  ...form,
  key: emptyDocument(kind.name).key,
  number: null,
  createDate: firstDate(office),
  dueDateFlag: 0,
  dueDate: null,
  lines: form.lines.map((line) => ({ ...line, key: newLineKey(kind) })),
  isFromPOSMode: false,
  supply: firstSupply(kind, office),
});

function formOf(kind: EditorKind, source: Source, office: Office): DocumentForm | null {
  if (source.origin === 'new') return newDocument(kind, office);
  const { key } = source;
  if (source.origin === 'edit' || source.origin === 'duplicate') {
    const record = office.row(kind.name, key) as Row | undefined;
    if (!record) return null;
    const form = openDocument(kind.name, record);
    if (source.origin === 'edit') return form;
    const lines = form.lines.map((line) => ({ ...line, orderLine: undefined }));
    return {
      ...madeFrom({ ...form, lines }, kind, office),
      party: null,
      poNumber: null,
      poDate: null,
      estimate: undefined,
    };
  }
  const store = source.origin === 'order' ? 'saleOrder' : 'estimate';
  const order = office.row(store, key);
  if (!order) return null;
  const { goodsAccount } = newDocument(kind, office);
  const form = { ...formOfOrder(store, order as unknown as Row, kind.name, office), goodsAccount };
  if (source.origin !== 'order') return { ...madeFrom(form, kind, office), estimate: key };
  const lines = linesChosen(source.chosen, order as SaleOrder, office);
  return { ...madeFrom(partOf(form, lines), kind, office), order: key };
}

/** Where discounts stand: where the document has some, else where the organisation usually gives them. */
const discountsOn = ({ discount, lines }: DocumentForm, { discountTypeSetting }: DeviceSettings): number =>
  discount ? 0 : lines.some((line) => line.discount) ? 1 : discountTypeSetting;

/** A document as its editor first shows it; null when the record that it is made from is gone. */
export function startOf(kind: EditorKind, source: Source, office: Office): DocumentForm | null {
  const form = formOf(kind, source, office);
  const { fieldVisibility, userCustomFields: names } = office.settings;
  // What the editor does not show gets onto no new document, either.
  const isWithoutTerms = source.origin !== 'edit' && !fieldVisibility.showTermsCondition;
  return (
    form && {
      ...form,
      terms: isWithoutTerms ? '[]' : form.terms,
      discountOnFlag: discountsOn(form, office.settings),
      customFields: withAllFields(form.customFields, names),
    }
  );
}

/** Every extra field that there is, whether something was entered or not; what was stays, also under an old name. */
export function withAllFields(
  fields: DocumentForm['customFields'],
  names: readonly string[],
): DocumentForm['customFields'] {
  const missing = names.filter((name) => !fields.some(({ key }) => key === name));
  return [...fields, ...missing.map((key) => ({ key, value: '' }))].sort((a, b) => a.key.localeCompare(b.key));
}
