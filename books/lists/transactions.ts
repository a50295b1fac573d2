import { supplier } from '../core/accounts/account-types.ts';
import { dayOf, dayOfMoment } from '../core/days/days.ts';
import { fromToAccountNames } from '../core/accounts/from-to-accounts.ts';
import { moneyKindOf, moneyKinds, type MoneyKind, type MoneyKindName } from '../core/money/money-kinds.ts';
import { moneyText, numberText } from '../core/money/money-text.ts';
import { round2 } from '../core/money/rounding.ts';
import type { Wording } from '../core/tables/table.ts';
import type { Row } from '../../protocol/rows.ts';
import { sumOf } from '../records/documents/amounts.ts';
import type { Office } from '../records/office.ts';
import { credit, debit, type Side, type Voucher } from '../records/record-types.ts';
import { nameOf } from './ledger.ts';
import type { ListKind, ListRow } from './prepared-list.ts';

/** What happened to money beside buying and selling, by its day, its number and its accounts. */
interface TransactionRow extends ListRow {
  number: string;
  amount: number;
}

export interface MoneyRow extends TransactionRow {
  kind: MoneyKindName | '';
  /** Its sentence. */
  what: string;
  from: string;
  to: string;
}

export interface TransferRow extends TransactionRow {
  from: string;
  to: string;
}

export interface JournalRow extends TransactionRow {
  /** The first account of a side, and how much stands on the others. */
  debited: string;
  credited: string;
  /** All accounts of a side, each with its amount. */
  debits: string;
  credits: string;
}

interface Posted {
  nameOfAccount: string;
  ledgerAmount: number;
}

const common = (record: Row, key: string, number: string) => ({
  key,
  number,
  party: '',
  status: 0,
  marks: [],
  isDeletable: true,
  day: dayOf(record['createdDate']),
  created: record['deviceCreatedDate'] ?? 0,
  modifiedOn: dayOfMoment(record['device_modified_on'] ?? 0),
  accounts: (record['ledgerEntity'] as Voucher).ledgerDetailList.map((line) => line.uniqueKeyAccount),
  notes: record['narration'] ?? '',
});

/** How much money moved: what is paid for a loan goes with its interest. */
export function moneyMoved(record: Row): number {
  const name = moneyKindOf(record['capitalTransactionType'] ?? record['otherIncomeTransactionType']);
  const isWithInterest = !!name && (moneyKinds[name] as MoneyKind).extra === 'interest';
  return round2(record['transactionAmount'] + (isWithInterest ? record['otherAmount'] : 0));
}

/** One side of a voucher. What is less than nothing there is read as what it means: an amount on the other one. */
function postedOn(side: Side, { ledgerDetailList }: Voucher, office: Office, wording: Wording): Posted[] {
  return ledgerDetailList
    .filter(({ drCrType, amount }) => (amount < 0 ? drCrType !== side : drCrType === side))
    .map(({ uniqueKeyAccount, amount }) => ({
      nameOfAccount: nameOf(office.account(uniqueKeyAccount), wording),
      ledgerAmount: Math.abs(amount),
    }))
    .filter(({ nameOfAccount }) => nameOfAccount);
}

const resultText = (result: number, wording: Wording): string =>
  `${wording.words[result < 0 ? 'LOSS' : 'PROFIT']} ${numberText(result, wording, 2)}`;

/** What the owner, lenders, assets and investments bring in and take out, and income beside sales. */
export const money: ListKind<MoneyRow> = {
  stores: ['capitalTransaction', 'otherIncome'],
  rowOf: (store, record, { office }, wording) => {
    const isIncome = store === 'otherIncome';
    const type = record[isIncome ? 'otherIncomeTransactionType' : 'capitalTransactionType'];
    const name = moneyKindOf(type);
    const kind: MoneyKind | undefined = name && moneyKinds[name];
    const key = record[isIncome ? 'uniqueKeyOtherIncomeTransaction' : 'uniqueKeyCapitalTransaction'];
    const isSold = kind?.extra === 'price';
    // What an asset was sold below or above its worth is told as that: on its account a loss would read like income.
    const result = isSold ? round2(record['transactionAmount'] - record['otherAmount']) : 0;
    const told = isSold ? nameOf(office.account(record['defaultCreatedAccountUniqueKey']), wording) : '';
    const namesOn = (side: Side) => {
      const posted = postedOn(side, record['ledgerEntity'], office, wording);
      const others = posted.filter(({ nameOfAccount }) => nameOfAccount !== told);
      return fromToAccountNames(others, office.settings, type);
    };
    const isFromSupplier = isIncome && office.account(record['uniqueKeyAccountTwo'])?.accountType === supplier;
    return {
      ...common(record, key, record['formatNo'] ?? ''),
      status: type,
      isDeletable: !isFromSupplier,
      kind: name ?? '',
      what: (kind ? wording.words[kind.sentenceKey] : '') + (result ? `: ${resultText(result, wording)}` : ''),
      from: namesOn(credit),
      to: namesOn(debit),
      amount: moneyMoved(record),
    };
  },
  columns: [
    { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
    { field: 'number', titleKey: 'TRANSACTION_NO', kind: 'text', width: 122, weight: 'strong', isWhole: true },
    { field: 'what', titleKey: 'WHAT_HAPPENED', kind: 'text' },
    { field: 'from', titleKey: 'FROM_ACC', kind: 'text', weight: 'soft' },
    { field: 'to', titleKey: 'TO_ACC', kind: 'text', weight: 'soft' },
    { field: 'amount', titleKey: 'AMT_LABEL', kind: 'money', width: 116 },
    { field: 'notes', titleKey: 'NOTE', kind: 'text', isLong: true, onlyIn: 'workbook' },
  ],
  alsoSearched: ['notes'],
};

export const transfers: ListKind<TransferRow> = {
  stores: ['fundTransfer'],
  rowOf: (_, record, { office }, wording) => ({
    ...common(record, record['uniqueKeyBankCashTransferEntity'], record['formatNo'] ?? ''),
    from: nameOf(office.account(record['uniqueKeyFKAccountKeyCR']), wording),
    to: nameOf(office.account(record['uniqueKeyFKAccountKeyDR']), wording),
    amount: round2(record['amount']),
  }),
  columns: [
    { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
    {
      field: 'number',
      titleKey: 'TRANSACTION_NO',
      kind: 'text',
      width: 122,
      weight: 'strong',
      isWhole: true,
      onlyIn: 'workbook',
    },
    { field: 'from', titleKey: 'FROM_ACC', kind: 'text' },
    { field: 'to', titleKey: 'TO_ACC', kind: 'text' },
    { field: 'amount', titleKey: 'AMT_LABEL', kind: 'money', width: 116, isSummed: true },
    { field: 'notes', titleKey: 'NOTE', kind: 'text', isLong: true },
  ],
  alsoSearched: [],
};

const below = ',\n';

export const journals: ListKind<JournalRow> = {
  stores: ['journal'],
  rowOf: (_, record, { office }, wording) => {
    const sides = [debit, credit].map((side) => {
      const { ledgerDetailList } = record['ledgerEntity'] as Voucher;
      const lines = ledgerDetailList.filter(({ drCrType }) => drCrType === side);
      const plain = (amount: number) => `(${moneyText(amount, wording, false, 2, false)})`;
      const texts = lines.map(
        ({ uniqueKeyAccount, amount }) => `${nameOf(office.account(uniqueKeyAccount), wording)} ${plain(amount)}`,
      );
      const others = lines.slice(1);
      const more = `+${others.length} ${wording.words['MORE']} ${plain(sumOf(others, ({ amount }) => amount))}`;
      const total = round2(sumOf(lines, ({ amount }) => amount));
      return { first: others.length ? `${texts[0]}, ${more}` : texts[0], all: texts.join(below), total };
    });
    const [debits, credits] = sides;
    if (!debits.first || !credits.first) return null;
    return {
      ...common(record, record['uniqueKeyJournal'], record['journalNo'] ?? ''),
      debited: debits.first,
      credited: credits.first,
      debits: debits.all,
      credits: credits.all,
      amount: debits.total,
    };
  },
  columns: [
    { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
    { field: 'number', titleKey: 'TRANSACTION_NO', kind: 'text', width: 122, weight: 'strong', isWhole: true },
    { field: 'debited', titleKey: 'DEBIT_ACC_NAME', kind: 'text' },
    { field: 'credited', titleKey: 'CREDIT_ACC_NAME', kind: 'text' },
    { field: 'debits', titleKey: 'DEBIT_ACC_NAME', kind: 'text', isLong: true },
    { field: 'credits', titleKey: 'CREDIT_ACC_NAME', kind: 'text', isLong: true },
    { field: 'notes', titleKey: 'NOTE', kind: 'text', isLong: true },
  ],
  alsoSearched: [],
};
