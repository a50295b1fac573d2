import type { EntityStore, StoreName } from '../../protocol/entities.ts';
import { capitalTypes, moneyTypes, owedTypes, parties } from '../core/accounts/account-types.ts';
import type { Account } from '../core/accounts/accounts.ts';
import { isNotClaimed } from '../core/accounts/tax-accounts.ts';
import { addDays, closingDay, dayNumbered, dayOf, type Day } from '../core/days/days.ts';
import { shownFeatures } from '../core/settings/features.ts';
import type { DeviceSettings } from '../core/settings/settings.ts';
import type { Column, RowLook, Said, Table, Telling, Wording } from '../core/tables/table.ts';
import { ledgerAccountList } from '../core/accounts/ledger-titles.ts';
import { translateTitle } from '../core/tables/translate-title.ts';
import { balanceOf, signed } from '../records/money/balances.ts';
import { credit, debit, type Voucher } from '../records/record-types.ts';
import { nothingMoved, type PostedLine, type Source, type Sums } from '../records/source.ts';
import { voucherOwners } from '../records/money/vouchers.ts';

/** An account's ledger, as a bank writes it down. */
export interface LedgerQuestion {
  account: string;
  /** Empty ends are open. */
  from: Day | '';
  to: Day | '';
  newestFirst: boolean;
  wording: Wording;
}

export interface LedgerRow {
  look?: RowLook;
  /** The record that bears the voucher; lines of one voucher are ticked together. */
  key: string;
  day: Day | '';
  what: string | Said;
  /** What kind of voucher it is. */
  title: string | Said;
  number: string;
  debit: number | null;
  credit: number | null;
  /** After this line: positive in debit. */
  balance: number;
  notes: string;
  isDeletable: boolean;
}

export interface LedgerAnswer extends Table<LedgerRow> {
  account: string;
  /** The place of the first row, and how many there are in all. */
  from: number;
  found: number;
  closing: number;
  closedOn: Day;
  /** Its vouchers are only looked at. */
  isLocked: boolean;
}

const titles = new Map(ledgerAccountList().map(({ id, title }) => [id, translateTitle(title, (key) => key)]));
export const titleOf = ({ ledgerType }: Voucher): string | Said => {
  const say = titles.get(ledgerType);
  return say ? { say } : '';
};

/** By this key a ledger knows the record that bears a voucher. */
const voucherKey = ({ store, record }: PostedLine): string => `${store} ${record}`;
export const ownerOf = (key: string): [EntityStore, string] => key.split(' ') as [EntityStore, string];

/** The user's words for an account that the system brought along; people are called as they are. */
export function nameOf(account: Account | undefined, { words }: Pick<Wording, 'words'>): string {
  const name = account?.nameOfAccount ?? '';
  return account?.clientEntity && !account.systemAccountKey ? name : (words[name] ?? name);
}

const capital = 109;
const capitalAccounts = ['AC_DEP', 'AC_INT_P'];

/** Whoever has put away capital accounts does not change them by accident. */
const isLocked = (account: Account, settings: DeviceSettings): boolean =>
  (capitalTypes.includes(account.accountType) || capitalAccounts.includes(account.systemAccountKey ?? '')) &&
  !shownFeatures(settings).some(({ id }) => id === capital);

/** Whether its record can go: nothing was made against it that would be left behind. */
function isFree(store: StoreName, key: string, source: Source): boolean {
  const { staysFor } = voucherOwners[store] ?? {};
  return !staysFor || !source.isNamed(key, staysFor.store);
}

const isPerson = ({ accountType }: Account): boolean => parties.includes(accountType);

/** How the balance of an account is told, wherever people read it. */
export function tellingOf(account: Account): Telling {
  // Nobody owes what is a cost.
  if (moneyTypes.includes(account.accountType) || isNotClaimed(account)) return { kind: 'money' };
  if (!owedTypes.includes(account.accountType)) return { kind: 'balance' };
  return isPerson(account) ? { kind: 'owed' } : { kind: 'owed', isUnnamed: true };
}

/** What the two sides of an account are called. */
function sidesFor(account: Account): readonly [debit: string, credit: string] {
  if (moneyTypes.includes(account.accountType)) return ['MONEY_IN', 'MONEY_OUT'];
  return isPerson(account) ? ['WE_GAVE', 'WE_GOT'] : ['DEBIT', 'CREDIT'];
}

/** Money comes in and goes out, people get and give; only other accounts are for who knows debit and credit. */
function columnsFor(account: Account): Column<LedgerRow>[] {
  const [debitKey, creditKey] = sidesFor(account);
  return [
    { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
    ...(isPerson(account)
      ? [{ field: 'what', titleKey: 'WHAT_HAPPENED', kind: 'text' } as const]
      : ([
          { field: 'title', titleKey: 'TYPE', kind: 'text', isLong: true },
          { field: 'what', titleKey: 'PARTICULAR', kind: 'text' },
        ] as const)),
    {
      field: 'number',
      titleKey: 'TRANSACTION_NO',
      kind: 'text',
      width: 112,
      weight: 'soft',
      isWhole: true,
      givesWay: 'what',
    },
    { field: 'debit', titleKey: debitKey, kind: 'money', width: 96 },
    { field: 'credit', titleKey: creditKey, kind: 'money', width: 96 },
    { field: 'balance', titleKey: 'BALANCE', ...tellingOf(account), width: 112 },
    { field: 'notes', titleKey: 'NOTE', kind: 'text', isLong: true },
  ];
}

const neutralTitles: Partial<Record<string, string>> = { WE_GAVE: 'DEBIT', WE_GOT: 'CREDIT' };

/**
 * What is taken along of a customer's ledger, on paper or as a workbook, goes to the customer: "we gave" would be read the
 * other way round there, and notes are private.
 */
export const onPaper = (columns: readonly Column<LedgerRow>[]): readonly Column<LedgerRow>[] =>
  columns.some(({ kind, isUnnamed }) => kind === 'owed' && !isUnnamed)
    ? columns
        .filter(({ field }) => field !== 'notes')
        .map(({ titleKey, kind, ...column }) => ({
          ...column,
          titleKey: neutralTitles[titleKey] ?? titleKey,
          kind: kind === 'owed' ? 'balance' : kind,
        }))
    : columns;

/** What an account's vouchers have moved in a period. */
function movedIn(source: Source, account: Account, from: Day, to: Day | ''): Sums {
  const posted = source.postedBetween([account.uniqueKeyOfAccount], from, to);
  return {
    debit: posted.reduce((sum, part) => sum + part.debit, 0),
    credit: posted.reduce((sum, part) => sum + part.credit, 0),
  };
}

/** An account that is there, with what it began a period with: in cents, positive in debit. */
function opened(source: Source, { account: key, from: wanted }: LedgerQuestion) {
  const account = source.office.account(key);
  if (!account) return null;
  const { firstDay } = source;
  const from = wanted > firstDay ? wanted : firstDay;
  const before = from > firstDay ? movedIn(source, account, firstDay, addDays(from, -1)) : nothingMoved;
  return { account, from, opening: Math.round(signed(balanceOf(account, before)) * 100) };
}

/** The rows that a window shows; or, by their keys, those that were ticked. */
export function ledgerRows(
  source: Source,
  question: LedgerQuestion & { view: { from: number; to: number }; keys?: readonly string[] },
): LedgerAnswer | null {
  const { to, newestFirst, view, wording } = question;
  const ledger = opened(source, question);
  if (!ledger) return null;
  const { account, from, opening } = ledger;
  const moved = movedIn(source, account, from, to);
  const closing = opening + moved.debit - moved.credit;
  const count = source.countPosted(account.uniqueKeyOfAccount, from, to);
  const canChange = !isLocked(account, source.office.settings);

  /** The accounts on the other lines of a voucher, each of them once. */
  const others = ({ ledgerDetailList }: Voucher): string => {
    const keys = new Set(ledgerDetailList.map((line) => line.uniqueKeyAccount));
    keys.delete(account.uniqueKeyOfAccount);
    return [...keys].map((key) => nameOf(source.office.account(key), wording)).join(', ');
  };
  const rowOf = (line: PostedLine): LedgerRow => {
    const { store, record: key, side, cents } = line;
    const record = source.record(store, key)!;
    // Of a damaged one there is what was posted.
    const voucher: Voucher = record['ledgerEntity'] ?? { ledgerType: line.kind, ledgerDetailList: [] };
    const own = side === debit ? cents : -cents;
    return {
      key: voucherKey(line),
      day: dayNumbered(line.day),
      what: (!isPerson(account) && others(voucher)) || titleOf(voucher),
      title: titleOf(voucher),
      number: voucher.transactionNo ?? '',
      debit: side === debit ? cents / 100 : null,
      credit: side === credit ? cents / 100 : null,
      // From the newest line back it is what all later ones have not moved yet.
      balance: (newestFirst ? closing - line.moved + own : opening + line.moved) / 100,
      notes: voucher.narration || record['notes'] || '',
      isDeletable: canChange && isFree(store, key, source),
    };
  };
  const linesAt = (skip: number, end: number): LedgerRow[] =>
    source
      .postedOn(account.uniqueKeyOfAccount, from, to, { newestFirst, skip, count: Math.max(0, end - skip) })
      .map(rowOf);

  const blank = { key: '', title: '', number: '', debit: null, credit: null, notes: '', isDeletable: false };
  const first: LedgerRow = {
    ...blank,
    look: 'sum',
    day: from,
    what: { say: 'BROUGHT_FORWARD' },
    debit: opening > 0 ? opening / 100 : null,
    credit: opening < 0 ? -opening / 100 : null,
    balance: opening / 100,
  };
  const [newest] = source.postedOn(account.uniqueKeyOfAccount, from, to, { newestFirst: true, count: 1 });
  const newestDay = newest ? dayNumbered(newest.day) : from;
  const [end, known] = [closingDay(to, newestDay), closingDay('', newestDay)];
  const last: LedgerRow = {
    ...blank,
    look: 'result',
    day: end,
    what: { say: 'CARRIED_FORWARD' },
    // With what was brought forward both sides add up, and differ by the balance.
    debit: (moved.debit + Math.max(0, opening)) / 100,
    credit: (moved.credit + Math.max(0, -opening)) / 100,
    balance: closing / 100,
  };

  const answer = {
    account: question.account,
    columns: columnsFor(account),
    found: count + 2,
    closing: closing / 100,
    // Nobody knows yet how it will stand at the end of this month.
    closedOn: end < known ? end : known,
    isLocked: !canChange,
  };
  if (question.keys) {
    const keys = new Set(question.keys);
    return { ...answer, from: 0, rows: linesAt(0, count).filter(({ key }) => keys.has(key)) };
  }
  // One row brings the balance along, and one carries it on.
  const place = Math.max(0, Math.min(view.from, count + 1));
  const [top, bottom] = newestFirst ? [last, first] : [first, last];
  const rows = [
    ...(place === 0 ? [top] : []),
    ...linesAt(Math.max(0, place - 1), Math.min(view.to - 1, count)),
    ...(view.to > count + 1 ? [bottom] : []),
  ];
  return { ...answer, from: place, rows };
}

/** All vouchers that can be ticked. */
export function ledgerKeys(source: Source, question: LedgerQuestion): string[] {
  const ledger = opened(source, question);
  if (!ledger || isLocked(ledger.account, source.office.settings)) return [];
  const { account, from } = ledger;
  const lines = source.postedOn(account.uniqueKeyOfAccount, from, question.to);
  const free = lines.filter(({ store, record }) => isFree(store, record, source));
  return [...new Set(free.map(voucherKey))];
}

/** A voucher with all its lines, whoever met one of them. */
export interface VoucherAnswer extends Table<VoucherRow> {
  title: string | Said;
  number: string;
  notes: string;
  /** Where it is changed; nothing when it cannot be. */
  editor: string | null;
  /** Why it cannot be changed, and why it cannot go, as keys of texts. */
  fixedKey: string | null;
  refusalKey: string | null;
}
export interface VoucherRow {
  day: Day;
  account: string;
  debit: number | null;
  credit: number | null;
}

export function voucherAnswer(
  source: Source,
  { key, wording }: { key: string; wording: Wording },
): VoucherAnswer | null {
  const [store, record] = ownerOf(key);
  const row = source.record(store, record);
  const voucher: Voucher | undefined = row?.['ledgerEntity'];
  if (!row || !voucher) return null;
  const { editor, fixedKey, staysFor } = voucherOwners[store] ?? {};
  const day = dayOf(voucher.createDate);
  return {
    title: titleOf(voucher),
    number: voucher.transactionNo ?? '',
    notes: voucher.narration || row['notes'] || '',
    editor: editor?.(row, source.office.linksPayments)?.replace(':', record) ?? null,
    fixedKey: fixedKey ?? null,
    refusalKey: isFree(store, record, source) ? null : staysFor!.refusalKey,
    columns: [
      { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
      { field: 'account', titleKey: 'PARTICULAR', kind: 'text' },
      { field: 'debit', titleKey: 'DEBIT', kind: 'money', width: 106 },
      { field: 'credit', titleKey: 'CREDIT', kind: 'money', width: 106 },
    ],
    rows: voucher.ledgerDetailList.map((line) => ({
      day,
      account: nameOf(source.office.account(line.uniqueKeyAccount), wording),
      debit: line.drCrType === debit ? line.amount : null,
      credit: line.drCrType === credit ? line.amount : null,
    })),
  };
}
