import * as accountTypes from '../../../books/core/accounts/account-types.ts';
import { fold } from '../../../books/core/tables/choices.ts';
import { moneyKinds, type MoneyKind, type MoneyKindName } from '../../../books/core/money/money-kinds.ts';

/** Where its records lie. */
export const storeOf = (kind: MoneyKindName | '') => (kind === 'other-income' ? 'otherIncome' : 'capitalTransaction');

/** What can have happened, the most frequent first. */
export const happenings: readonly { titleKey: string; kinds: readonly MoneyKindName[] }[] = [
  {
    titleKey: 'OFTEN',
    kinds: [
      'owner-add-money',
      'owner-withdraw-money',
      'purchase-fixed-asset',
      'other-income',
      'new-loan-liabilities',
      'paid-interest-principal',
    ],
  },
  {
    titleKey: 'VANS_MACHINES_SUPPLIES',
    kinds: ['sale-fixed-asset', 'depreciation', 'purchase-current-asset', 'sale-current-asset'],
  },
  { titleKey: 'LOANS_YOU_TOOK', kinds: ['payment-principal', 'interest-paid', 'interest-accrued'] },
  {
    titleKey: 'MONEY_YOU_LENT',
    kinds: [
      'new-loan-advance-given',
      'principal-received',
      'received-interest-principal',
      'interest-received',
      'interest-accrued-paid',
    ],
  },
  {
    titleKey: 'DEPOSITS_AND_INVESTED_MONEY',
    kinds: ['deposit', 'redeem-deposit', 'forfeit-deposit', 'investment', 'gain-loss-investment', 'redeem-investment'],
  },
];

/** What the main account is asked for by, by its type. */
export const accountKeys: Record<number, string> = {
  [accountTypes.capital]: 'WHOSE_MONEY',
  [accountTypes.fixedAsset]: 'WHAT_THING',
  [accountTypes.currentAsset]: 'WHAT_THING',
  [accountTypes.loan]: 'WHICH_LOAN',
  [accountTypes.loanGiven]: 'LENT_TO_WHOM',
  [accountTypes.deposit]: 'WHICH_DEPOSIT',
  [accountTypes.investment]: 'WHICH_INVESTMENT',
  [accountTypes.otherIncome]: 'INCOME_FOR_WHAT',
};

/** What else people look for it by: by itself, or by the type of its main account. */
const wordKeys: Partial<Record<MoneyKindName | number, string>> = {
  'owner-add-money': 'FIND_MONEY_PUT_IN',
  'owner-withdraw-money': 'FIND_MONEY_TAKEN_OUT',
  [accountTypes.fixedAsset]: 'FIND_LASTING_THINGS',
  [accountTypes.currentAsset]: 'FIND_SUPPLIES',
  [accountTypes.loan]: 'FIND_LOANS',
  [accountTypes.loanGiven]: 'FIND_LENT_MONEY',
  [accountTypes.deposit]: 'FIND_DEPOSITS',
  [accountTypes.investment]: 'FIND_INVESTMENTS',
  [accountTypes.otherIncome]: 'FIND_OTHER_INCOME',
};

/**
 * What is found by its sentence, by the name that accountants have for it, or by the things that it happens to. Only
 * beginnings of words count: a van is no advance.
 */
export function findHappenings(typed: string, say: (key: string) => string): typeof happenings {
  const wanted = fold(typed).split(/\s+/);
  const isFound = (name: MoneyKindName) => {
    const { sentenceKey, textKey, account }: MoneyKind = moneyKinds[name];
    const keys = [sentenceKey, textKey, wordKeys[name] ?? wordKeys[account!] ?? []].flat();
    const words = keys.map((key) => ` ${fold(say(key))}`).join('');
    return wanted.every((word) => words.includes(` ${word}`));
  };
  return happenings
    .map(({ titleKey, kinds }) => ({ titleKey, kinds: kinds.filter(isFound) }))
    .filter(({ kinds }) => kinds.length);
}

const amountKeys: Partial<Record<MoneyKindName, string>> = {
  'purchase-fixed-asset': 'PRICE',
  'purchase-current-asset': 'PRICE',
  'sale-fixed-asset': 'BOOK_VAL',
  'sale-current-asset': 'BOOK_VAL',
  'paid-interest-principal': 'WITHOUT_INTEREST',
  'received-interest-principal': 'WITHOUT_INTEREST',
};
export const amountKeyOf = (kind: MoneyKindName): string => amountKeys[kind] ?? 'AMT_LABEL';
