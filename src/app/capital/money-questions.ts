import * as accountTypes from '../../../books/core/accounts/account-types.ts';
import { fold } from '../../../books/core/tables/choices.ts';
import { moneyKinds, type MoneyKind, type MoneyKindName } from '../../../books/core/money/money-kinds.ts';
import { placeNamed, type Place } from '../core/places.ts';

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
const wordKeys: Partial<Record<MoneyKindName | number, string | readonly string[]>> = {
  'owner-add-money': 'FIND_MONEY_PUT_IN',
  'owner-withdraw-money': 'FIND_MONEY_TAKEN_OUT',
  depreciation: ['FIND_LASTING_THINGS', 'FIND_LOSS_OF_WORTH'],
  [accountTypes.fixedAsset]: 'FIND_LASTING_THINGS',
  [accountTypes.currentAsset]: 'FIND_SUPPLIES',
  [accountTypes.loan]: 'FIND_LOANS',
  [accountTypes.loanGiven]: 'FIND_LENT_MONEY',
  [accountTypes.deposit]: 'FIND_DEPOSITS',
  [accountTypes.investment]: 'FIND_INVESTMENTS',
  [accountTypes.otherIncome]: 'FIND_OTHER_INCOME',
};

type Say = (key: string) => string;

/** Only beginnings of words count: a van is no advance. */
const wordFinder = (typed: string, say: Say) => {
  const wanted = fold(typed).split(/\s+/);
  return (...keys: readonly string[]): boolean => {
    const words = keys.map((key) => ` ${fold(say(key))}`).join('');
    return wanted.every((word) => words.includes(` ${word}`));
  };
};

/** What is found by its sentence, by the name that accountants have for it, or by the things that it happens to. */
export function findHappenings(typed: string, say: Say): typeof happenings {
  const isNamed = wordFinder(typed, say);
  const isFound = (name: MoneyKindName) => {
    const { sentenceKey, textKey, account }: MoneyKind = moneyKinds[name];
    return isNamed(...[sentenceKey, textKey, wordKeys[name] ?? wordKeys[account!] ?? []].flat());
  };
  return happenings
    .map(({ titleKey, kinds }) => ({ titleKey, kinds: kinds.filter(isFound) }))
    .filter(({ kinds }) => kinds.length);
}

/** What has a screen of its own, and is looked for among what happens to money. */
const elsewhere = [
  { place: placeNamed('TAX_ACCOUNTS'), wordKey: 'FIND_TAX_SETTLING' },
  { place: placeNamed('EXPENSES'), wordKey: 'FIND_EXPENSES' },
  { place: placeNamed('TRANSFERS'), wordKey: 'FIND_TRANSFERS' },
];

export function findElsewhere(typed: string, say: Say): Place[] {
  if (!typed.trim()) return [];
  const isNamed = wordFinder(typed, say);
  return elsewhere.filter(({ place, wordKey }) => isNamed(place.titleKey, wordKey)).map(({ place }) => place);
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
