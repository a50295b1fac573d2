import { dayOf } from '../../../../books/core/days/days.ts';
import { refusalOf, type BillAmounts } from '../../../../books/records/documents/amounts.ts';
import type { DocumentForm } from '../../../../books/records/documents/document-form.ts';
import { isReturn } from '../../../../books/records/documents/document-kinds.ts';
import { returnRefusal } from '../../../../books/records/documents/returned-bill.ts';
import type { Office } from '../../../../books/records/office.ts';
import { contradictsReturns, isMovedBehindReturn } from '../../../../books/records/documents/returned-lines.ts';
import { earliestDay } from '../../forms/services/first-date.ts';
import type { OpenKind } from '../document-screen.ts';
import { isAmountOpen } from './changes.ts';

/** A place of the editor where something can be wrong. */
export type Place =
  'party' | 'paidFrom' | 'date' | 'dueDate' | 'lines' | 'amount' | 'charges' | 'total' | 'goodsAccount';

export interface Problem {
  place: Place;
  /** The key of the text that says what is wrong. */
  textKey: string;
}

/**
 * Why a document cannot be saved as it stands: the first reason, in the order in which the eye passes them. At places
 * that are `begun` something is still to come.
 */
export function problemOf(
  kind: OpenKind,
  form: DocumentForm,
  figures: BillAmounts,
  office: Office,
  begun: readonly Place[] = [],
): Problem | undefined {
  const { asks, texts } = kind;
  const isAmountOnly = form.typedAmount !== null;
  const refusal = refusalOf(form, figures);
  const unreturnable = isReturn(kind.name) && returnRefusal(kind.name, form, office);
  const checks: [boolean, Place, string][] = [
    [!office.account(form.party) && !asks.paidFrom, 'party', texts.noParty],
    [!begun.includes('party') && !office.account(form.party ?? form.paidFrom), 'paidFrom', 'PAID_FROM_MISSING'],
    [dayOf(form.createDate) < earliestDay(office), 'date', 'DATE_BEFORE_BOOKS'],
    [form.dueDateFlag === 2 && !form.dueDate, 'dueDate', 'PLEASE_SELECT_DUE_DATE'],
    [form.dueDateFlag === 2 && dayOf(form.dueDate!) < dayOf(form.createDate), 'dueDate', 'DUE_BEFORE_DATE'],
    [isAmountOnly && !(form.typedAmount! > 0), 'amount', texts.noAmount ?? ''],
    [!isAmountOnly && !form.lines.length, 'lines', 'PLEASE_SELECT_PRODUCT_SERVICES'],
    [contradictsReturns(kind.name, form, office), 'lines', 'SHOW_ERROR_TXT_ONE'],
    [isMovedBehindReturn(kind.name, form, office), 'date', 'RETURN_BEFORE_DOCUMENT'],
    [unreturnable === 'RETURN_BEFORE_DOCUMENT', 'date', 'RETURN_BEFORE_DOCUMENT'],
    [!!unreturnable, isAmountOnly ? 'amount' : 'lines', unreturnable || ''],
    [form.charges.some(isAmountOpen), 'charges', 'CHARGE_WITHOUT_AMOUNT'],
    [refusal !== null, 'total', refusal ?? ''],
    [!!asks.goodsAccountType && !office.account(form.goodsAccount), 'goodsAccount', texts.noGoodsAccount ?? ''],
  ];
  const found = checks.find(([isWrong, place]) => isWrong && !begun.includes(place));
  return found && { place: found[1], textKey: found[2] };
}
