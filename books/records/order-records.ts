/*
 * Builds the one record that saves an order or estimate, with its lines, taxes, charges, discount
 * and rounding nested inside. The figures are worked out first and may refuse the form; then the
 * stored record, if there is one, is laid under the entered values, so that nested parts keep
 * their keys through an edit. The document number is taken last, when the lists are asked for.
 */
import { entityOfStore } from '../../protocol/entities.ts';
import { generateUUID } from '../core/keys.ts';
import { round2 } from '../core/rounding.ts';
import type { Row } from '../../protocol/rows.ts';
import { refusalOf, type BillAmounts } from './amounts.ts';
import { customFieldsText, lineFields, storedBefore, type DocumentForm, type DocumentLine } from './document-form.ts';
import { orderKinds, type OrderKind, type OrderKindName } from './document-kinds.ts';
import { figuresOf } from './invoice-records.ts';
import { envelope, type Office, type Saving } from './office.ts';
import { opposite } from './record-types.ts';
import { Refused } from './voucher.ts';

function storedLine(kind: OrderKind, document: string, line: DocumentLine, orgId: number, stored?: Row) {
  const named = { [kind.lineKey]: line.key, uniqueFKProduct: line.product };
  // The earlier line is looked up by its key and its product together. What it held survives only
  // where nothing below sets the field again.
  const known = storedBefore(stored?.[kind.lines], named);
  return {
    deviceCreatedDate: Date.now(),
    ...known,
    ...named,
    [kind.lineDocument]: document,
    ...lineFields(line, known, orgId),
    rateAdded: line.rateAdded ?? true,
    createTime: 0,
    listItemCustomField: line.listItemCustomField ?? '',
  };
}

function billFields(kind: OrderKind, form: DocumentForm, figures: BillAmounts, orgId: number, stored?: Row) {
  // Spread last into taxes, charges and discount, so these values win over whatever the stored
  // part held.
  const belongs = { uniqueFKEstimate: form.key, deviceCreatedDate: Date.now(), orgId };
  const { discount } = form;
  // A fresh key comes first and the stored charge over it: a charge on an account already in the
  // document keeps its key, a new one gets its own.
  const charges = form.charges.map((charge) => ({
    uniqueKeyOtherCharge: generateUUID('EstOtherChargeEntity'),
    ...storedBefore(stored?.otherChargeList, { uniqueFKOtherChargeAccountEntry: charge.account }),
    uniqueFKOtherChargeAccountEntry: charge.account,
    otherChargeName: charge.name,
    chargeAmount: round2(charge.amount),
    accountType: 1,
    transactionType: 0,
    otherChargeId: 0,
    uniqueKeyLedger: null,
    uniqueKeyLedgerEntry: null,
    uniqueKeyOtherChargeAccountEntry: null,
    uniqueKeyOtherTable: null,
    ...belongs,
  }));
  // Taxes without a rate are left out. A flat discount of 50 is stored as discFlag 1, discAmount
  // 50 and discPercentage 0; one of 10 percent as 0, 0 and 10. Rounding keeps its sign in the side
  // alone: -0.4 becomes 0.4 on the side of the kind, 0.4 the same amount on the opposite side.
  return {
    taxList: figures.taxes
      .filter((tax) => tax.rate)
      .map((tax) => ({
        uniqueKeyEstOrdTax: generateUUID('EstOrdTaxEntity'),
        ...storedBefore(stored?.taxList, { uniqueFKTaxAccountEntry: tax.account }),
        uniqueFKTaxAccountEntry: tax.account,
        calculatedTaxAmt: tax.amount,
        percentage: tax.rate,
        taxInclExcl: tax.inclusive ? 1 : 0,
        taxName: null,
        accountType: 1,
        ...belongs,
      })),
    discountEntity: discount && {
      uniqueKeyDiscId: generateUUID('EstDisEntity'),
      ...stored?.discountEntity,
      calculatedDiscount: figures.discountAmount,
      discFlag: discount.flat ? 1 : 0,
      discPercentage: discount.flat ? 0 : discount.value,
      discAmount: discount.flat ? discount.value : 0,
      ...belongs,
    },
    otherChargeList: charges.length ? charges : null,
    roundOffEntity: {
      uniqueKeyRoundOff: generateUUID('EstOrdRoundOff'),
      ...stored?.roundOffEntity,
      amount: Math.abs(round2(form.roundOff)),
      crDrType: form.roundOff > 0 ? opposite(kind.side) : kind.side,
      estOrdType: kind.roundOffType,
      uniqueKeyOtherTable: form.key,
      deviceCreatedDate: Date.now(),
      enable: 0,
      orgId,
    },
  };
}

/** An order or estimate: the same document as an invoice, but nothing is posted. */
export function orderRecords(name: OrderKindName, form: DocumentForm, office: Office): Saving {
  const kind: OrderKind = orderKinds[name];
  const { entityName, key } = entityOfStore(kind.store)!;
  const stored = office.row(name, form.key) as Row | undefined;
  const figures = figuresOf(form, office);
  const refusal = refusalOf(form, figures);
  // Thrown before anything is built, so a refused form takes no number.
  if (refusal) throw new Refused(refusal);
  // Order matters here: defaults above the stored record hold only for what it lacks, such as
  // orderStatus, while everything below it is overwritten by each save.
  const record: Row = {
    deviceCreatedDate: Date.now(),
    imageAttachments: null,
    orderStatus: 1,
    refNo: null,
    ...stored,
    ...envelope(office, stored as { serverUpdatedTime: number } | undefined),
    [key]: form.key,
    uniqueKey: form.key,
    [kind.header]: form.header,
    [kind.footer]: form.footer,
    [kind.lines]: form.lines.map((line) => storedLine(kind, form.key, line, office.orgId, stored)),
    uniqueFKClient: office.account(form.party)?.clientEntity?.uniqueKeyClient ?? '',
    createDate: form.createDate,
    poNumber: form.poNumber?.trim() ? form.poNumber : null,
    poDate: Math.max(0, form.poDate ?? 0),
    amount: figures.total,
    productAmount: figures.productAmount,
    discountOnFlag: form.discountOnFlag,
    ...billFields(kind, form, figures, office.orgId, stored),
    notes: form.notes,
    termAndCondition: form.terms,
    userCustomFields: customFieldsText(form.customFields),
    estimateStatus: 0,
    taxOnFlag: 0,
    taxType: 0,
  };
  return {
    // The number goes into a copy, since it is known only once the caller hands over its number
    // taker.
    lists: (numbers) => ({ [entityName]: [{ ...record, [kind.number]: numbers.take(kind.series, form.number) }] }),
    remove: {},
  };
}
