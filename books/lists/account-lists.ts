import { fold } from '../core/tables/choices.ts';
import { round2 } from '../core/money/rounding.ts';
import type { RowLook, Said } from '../core/tables/table.ts';
import type { Source } from '../records/source.ts';
import { accountPart, accountRows, type AccountRow, type WantedAccounts } from './accounts.ts';
import type { Query } from './prepared-list.ts';
import { plainAmount } from './row-texts.ts';

/** An account in a list, or the name of a group above its accounts. */
export interface ShownAccount extends Omit<AccountRow, 'name' | 'balance'> {
  look?: RowLook;
  name: string | Said;
  balance: number | null;
}

export interface AccountsQuestion extends WantedAccounts {
  term: string;
  sort: Query['sort'];
  /** The account whose ledger is open beside the list. */
  chosen: string;
  view: { from: number; to: number };
}

export interface AccountsAnswer {
  rows: readonly ShownAccount[];
  /** The place of the first row, and how many there are in all. */
  from: number;
  found: number;
  /** Of the whole part: its accounts, and what they come to. */
  count: number;
  sum: number;
  /** The account that was open when this was asked. */
  wanted: string;
  /** The same one as long as it is found, or else the first one; and its place. */
  chosen: string;
  place: number;
}

/** The lists of accounts, each worked out once for every state of the books. */
export class AccountLists {
  private readonly source: Source;
  private readonly kept = new Map<string, readonly AccountRow[]>();

  constructor(source: Source) {
    this.source = source;
  }

  /** Something is different now. */
  forget(): void {
    this.kept.clear();
  }

  answer(question: AccountsQuestion): AccountsAnswer {
    const all = this.rowsOf(question);
    const { sign = 1 } = accountPart(question.part);
    const lines = withGroups(found(all, question));
    const isOpen = ({ key, look }: ShownAccount) => !look && key === question.chosen;
    const place = lines.findIndex(lines.some(isOpen) ? isOpen : ({ look }) => !look);
    const from = Math.max(0, Math.min(question.view.from, lines.length - 1));
    return {
      rows: lines
        .slice(from, question.view.to)
        .map((row) => (row.balance === null ? row : { ...row, balance: sign * row.balance })),
      from,
      found: lines.length,
      count: all.length,
      sum: sign * round2(all.reduce((sum, { balance }) => sum + balance, 0)),
      wanted: question.chosen,
      chosen: lines[place]?.key ?? '',
      place,
    };
  }

  private rowsOf({ part, to, wording }: WantedAccounts): readonly AccountRow[] {
    const name = `${part} ${to} ${wording.language}`;
    const rows = this.kept.get(name) ?? accountRows(this.source, { part, to, wording });
    this.kept.set(name, rows);
    return rows;
  }
}

function found(all: readonly AccountRow[], { term, sort, wording }: AccountsQuestion): readonly AccountRow[] {
  const wanted = fold(term.trim());
  const amount = plainAmount(wanted, wording.currencyFormat);
  const fits = ({ name, number, balance }: AccountRow) =>
    fold(name).includes(wanted) || number.includes(wanted) || Math.abs(balance).toFixed(2).includes(amount);
  const rows = wanted ? all.filter(fits) : all;
  // By their names they stand already.
  const sorted = sort.field === 'name' ? rows : rows.toSorted((a, b) => Math.abs(a.balance) - Math.abs(b.balance));
  return sort.ascending ? sorted : sorted.toReversed();
}

/** Each group's name stands above its accounts. */
const withGroups = (rows: readonly AccountRow[]): ShownAccount[] =>
  rows.flatMap((row, place): ShownAccount[] => {
    if (!row.group || rows[place - 1]?.group === row.group) return [row];
    return [{ ...row, look: 'group', key: '', name: { say: row.group }, number: '', balance: null }, row];
  });
