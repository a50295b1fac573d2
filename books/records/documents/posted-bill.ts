import type { Row } from '../../../protocol/rows.ts';
import { generateUUID } from '../../core/keys.ts';
import { round2 } from '../../core/money/rounding.ts';
import type { Entry } from '../money/voucher.ts';
import type { Office } from '../office.ts';
import { opposite, type Side } from '../record-types.ts';
import { baseRate, percentOf, sumOf, type BillAmounts } from './amounts.ts';
import { lineFields, storedBefore, type DocumentForm, type DocumentLine } from './document-form.ts';
import type { DocumentKind } from './document-kinds.ts';
import { appliedTax } from './stored-parts.ts';

/** Each tax stands on its account with what it comes to on the lines and on the bill together. */
export function taxEntries(side: Side, { lines }: DocumentForm, { taxes }: BillAmounts): Entry[] {
  const byAccount = Map.groupBy([...taxes, ...lines.flatMap((line) => line.taxes)], ({ account }) => account);
  return [...byAccount]
    .map(([account, parts]) => ({ account, side, amount: round2(sumOf(parts, ({ amount }) => amount)) }))
    .filter(({ amount }) => amount !== 0);
}

/**
 * The double entry of a document with goods. The party stands on its side with the total, discounts beside it,
 * everything else opposite; the goods take what balances.
 */
export function goodsEntries(side: Side, form: DocumentForm, figures: BillAmounts, office: Office): Entry[] {
  const other = opposite(side);
  const discounts = sumOf(form.lines, (line) => line.discountAmount) + figures.discountAmount;
  const beside: Entry[] = [
    { account: office.systemAccount('AC_DISC'), side, amount: round2(discounts) },
    ...taxEntries(other, form, figures),
    ...form.charges.map(({ account, amount }) => ({ account, side: other, amount: round2(amount) })),
    { account: office.systemAccount('AC_RNF'), side: other, amount: round2(form.roundOff) },
  ].filter(({ amount }) => amount !== 0);
  const party: Entry = { account: form.party, side, amount: figures.total };
  const goods = sumOf([party, ...beside], (entry) => (entry.side === side ? entry.amount : -entry.amount));
  return [party, { account: form.goodsAccount, side: other, amount: round2(goods) }, ...beside];
}

/** A line, as the record holds it. */
export function postedLine(
  kind: DocumentKind,
  form: DocumentForm,
  line: DocumentLine,
  figures: BillAmounts,
  orgId: number,
  stored?: Row,
) {
  const named = { [kind.line.key]: line.key, uniqueKeyFKProduct: line.product };
  const known = storedBefore(stored?.[kind.names.lines], named);
  const { returns } = kind;
  return {
    ...known,
    ...named,
    [kind.line.document]: form.key,
    ...(returns && {
      [returns.fromDocument]: !!line.returned,
      [returns.document]: line.returned?.document ?? '',
      uniqueKeyInvoiceProduct: line.returned?.line ?? '',
      ...returns.lineFields,
    }),
    ...lineFields(line, known, orgId),
    baseRate: baseRate(line, figures),
    ...(kind.mapping && { [kind.mapping.fromOrder]: !!line.orderLine, uniqueOrderLineItemId: line.orderLine ?? '' }),
    listItemCustomField: line.listItemCustomField,
  };
}

/** The taxes, discount, charges and round-off of the bill, as the record holds them. */
export function postedBill(
  kind: DocumentKind,
  form: DocumentForm,
  figures: BillAmounts,
  ledger: string,
  office: Office,
  stored: Row | undefined,
) {
  const belongs = { uniqueKeyLedger: ledger, uniqueKeyOtherTable: form.key, orgId: office.orgId };
  const deviceCreatedDate = Date.now();
  const { side } = kind;
  const { discount } = form;
  return {
    taxList: figures.taxes
      // Who must tell a rate of 0 % tells it; what comes back has none.
      .filter((tax) => tax.rate || !kind.returns)
      .map((tax) => ({
        uniqueKeyTax: generateUUID('TaxEntity'),
        uniqueKeyLedgerEntry: null,
        ...(kind.taxType === 1 && { deviceCreatedDate, serverCreatedDate: 0 }),
        ...storedBefore(stored?.taxList, { uniqueKeyTaxAccountEntry: tax.account }),
        ...appliedTax(tax),
        transactionType: kind.voucher!.taxTransactionType,
        ...belongs,
      })),
    discountEntity: discount && {
      uniqueKeyDiscount: generateUUID('DiscountEntity'),
      uniqueLedgerEntry: generateUUID('LedgerEntryEntity'),
      deviceCreatedDate,
      serverCreatedDate: 0,
      ...stored?.discountEntity,
      calculatedDiscount: figures.discountAmount,
      discountFlag: discount.flat ? 1 : 0,
      percentage: discount.flat ? 0 : percentOf(discount.value, discount, office.settings.percentRoundOff),
      discountAmount: discount.flat ? discount.value : 0,
      uniqueKeyAccountEntity: office.systemAccount('AC_DISC'),
      transactionType: 1,
      ...belongs,
    },
    otherChargeList: form.charges.map((charge) => ({
      uniqueKeyOtherCharge: generateUUID('OtherCharge'),
      uniqueKeyLedgerEntry: null,
      uniqueFKEstimate: null,
      uniqueFKOtherChargeAccountEntry: null,
      accountType: 0,
      otherChargeId: 0,
      deviceCreatedDate,
      ...storedBefore(stored?.otherChargeList, { uniqueKeyOtherChargeAccountEntry: charge.account }),
      otherChargeName: charge.name,
      chargeAmount: round2(charge.amount),
      uniqueKeyOtherChargeAccountEntry: charge.account,
      transactionType: 1,
      ...belongs,
    })),
    roundOffEntity: form.roundOff
      ? {
          ...stored?.roundOffEntity,
          amount: Math.abs(round2(form.roundOff)),
          crDrType: form.roundOff > 0 ? opposite(side) : side,
        }
      : null,
  };
}
