import { dayOf } from '../../core/days/days.ts';
import { moneyKinds, moneyKindOf, type MoneyKind, type MoneyKindName } from '../../core/money/money-kinds.ts';
import { round2 } from '../../core/money/rounding.ts';
import { sumOf } from '../documents/amounts.ts';
import type { Paying } from '../documents/document-payments.ts';
import type { Office } from '../office.ts';
import { credit, opposite, type CapitalTransaction, type OtherIncome } from '../record-types.ts';
import { enteredIn, type TransactionForm } from './posting.ts';
import type { Entry } from './voucher.ts';
import { accountWorth } from './worth.ts';

/** What happened to money beside buying and selling, as it is entered. */
export interface MoneyForm extends TransactionForm, Partial<Paying> {
  kind: MoneyKindName;
  /** That of the owner, the loan, the asset and so on; interest alone has none. */
  account: string | null;
  /** The cash or bank account or, on credit, the customer or supplier. */
  counterpart: string | null;
  /** Of an asset that is sold, its book value. Of an investment that has lost worth it is negative. */
  amount: number | null;
  /** What else the kind asks for; a loss is negative. */
  extra?: number | null;
}

type Amounts = Pick<MoneyForm, 'kind' | 'amount' | 'extra'>;

/** How much money moves. */
export function movedBy({ kind, amount, extra }: Amounts): number {
  const { extra: second } = moneyKinds[kind] as MoneyKind;
  if (second === 'price') return round2(extra ?? 0);
  return round2(round2(amount ?? 0) + (second === 'interest' ? round2(extra ?? 0) : 0));
}

/** What is posted where. */
export function moneyEntries(form: MoneyForm, office: Office): Entry[] {
  const { account: type, money, withoutMoney, extra: second, system } = moneyKinds[form.kind] as MoneyKind;
  const [amount, extra] = [round2(form.amount ?? 0), round2(form.extra ?? 0)];
  const own = system && office.systemAccount(system);
  const account = type ? form.account : own;
  if (withoutMoney) {
    const entries = [
      { account, side: withoutMoney, amount },
      { account: own, side: opposite(withoutMoney), amount },
    ];
    return amount < 0 ? entries.reverse() : entries;
  }
  const side = opposite(money!);
  const moved: Entry = { account: form.counterpart, side: money!, amount: movedBy(form) };
  if (second === 'gain' && extra) {
    // All devices write what a gain leaves of the investment's share as a negative amount on the side of the money.
    const left: Entry =
      extra > 0
        ? { account, side: money!, amount: round2(extra - amount), keepsSign: true }
        : { account, side, amount: round2(amount - extra) };
    return [left, moved, { account: own, side, amount: extra }];
  }
  const main: Entry = { account, side, amount };
  if (form.kind === 'other-income') return [moved, main];
  if (!second || second === 'gain') return [main, moved];
  return [main, moved, { account: own, side, amount: second === 'price' ? round2(extra - amount) : extra }];
}

export type MoneyPlace = 'account' | 'counterpart' | 'amount' | 'extra';

/** Something that is worth nothing any more can still be sold, and only an investment is entered with what it has lost. */
function isAmount({ kind, amount }: Amounts): boolean {
  if (amount === null) return false;
  const cents = round2(amount);
  if ((moneyKinds[kind] as MoneyKind).extra === 'price') return cents >= 0;
  return kind === 'gain-loss-investment' ? cents !== 0 : cents > 0;
}

/** Why it cannot be saved, as the key of a text, and where to mend it. At places that are `begun` somebody is still to be made. */
export function moneyProblem(
  form: MoneyForm,
  office: Office,
  begun: readonly MoneyPlace[] = [],
): { place: MoneyPlace; textKey: string } | null {
  const kind: MoneyKind = moneyKinds[form.kind];
  const { account, counterpart, extra } = form;
  const second = extra ?? 0;
  const problems: [MoneyPlace, boolean, string][] = [
    ['account', !!kind.account && !account, 'ADD_A_CAPITAL_ACCOUNT'],
    ['counterpart', !!kind.money && !counterpart, 'PLEASE_ADD_CASH_BANK_ACCOUNT'],
    ['amount', !isAmount(form), 'PLEASE_ADD_AMOUNT'],
    ['extra', kind.extra === 'price' && !(round2(second) > 0), 'PLEASE_ADD_SELLING_PRICE'],
    // Whoever pays a loan back may owe no interest; what is received with interest has some.
    [
      'extra',
      kind.extra === 'interest' && (extra == null || second < 0 || (!round2(second) && kind.money !== credit)),
      'PLEASE_ADD_INTEREST_AMOUNT',
    ],
  ];
  const found = problems.find(([place, isWrong]) => isWrong && !begun.includes(place));
  if (found) return { place: found[0], textKey: found[2] };
  return kind.limitKey && !begun.includes('account') && takesTooMuch(form, office)
    ? { place: 'amount', textKey: kind.limitKey }
    : null;
}

/** How much less the main account is worth by it. */
function takenBy(form: MoneyForm, office: Office): number {
  const lines = moneyEntries(form, office).filter(({ account }) => account === form.account);
  return sumOf(lines, ({ side, amount }) => (side === credit ? amount : -amount));
}

/** Whether the account would be worth less than nothing on that day or later. What was stored may stay as it is. */
function takesTooMuch(form: MoneyForm, office: Office): boolean {
  const { account, date, key } = form;
  const taken = takenBy(form, office);
  const stored = office.row('capitalTransaction', key);
  const before = stored && capitalFormOf(stored);
  const isAsBefore = before && before.account === account && before.date === date && taken <= takenBy(before, office);
  return taken > 0 && !isAsBefore && taken > accountWorth(account!, dayOf(date), office, key).free;
}

const nothingPaid = { paidNow: [], useAdvances: false, unlinked: [], withoutWriteOffs: false };

/** The form in which a stored record is changed. */
export function capitalFormOf(stored: CapitalTransaction): MoneyForm & Paying {
  const name = moneyKindOf(stored.capitalTransactionType)!;
  const kind: MoneyKind = moneyKinds[name];
  const { uniqueKeyAccountOne: one, uniqueKeyAccountTwo: two, transactionAmount, otherAmount } = stored;
  const sign = stored.isGain === false ? -1 : 1;
  return {
    ...enteredIn(stored, stored.uniqueKeyCapitalTransaction, stored.formatNo),
    ...nothingPaid,
    kind: name,
    account: kind.account ? one : null,
    counterpart: (kind.account ? two : one) || null,
    amount: kind.extra === 'price' ? otherAmount : kind.money ? transactionAmount : sign * transactionAmount,
    extra: { price: transactionAmount, interest: otherAmount, gain: sign * otherAmount || null }[kind.extra!] ?? null,
  };
}

export const incomeFormOf = (stored: OtherIncome): MoneyForm & Paying => ({
  ...enteredIn(stored, stored.uniqueKeyOtherIncomeTransaction, stored.formatNo),
  ...nothingPaid,
  kind: 'other-income',
  account: stored.uniqueKeyIncomeAccount,
  counterpart: stored.uniqueKeyAccountTwo,
  amount: stored.transactionAmount,
  extra: null,
});
