import { round2 } from '../core/money/rounding.ts';
import type { Said } from '../core/tables/table.ts';
import { sumOf } from '../records/documents/amounts.ts';
import type { Posted, Sums } from '../records/source.ts';

/** A line of the statement: a product, an account, or what belongs to neither. */
export interface ProfitRow {
  name: string | Said;
  product?: string;
  account?: string;
  qty?: number;
  /** In what it is counted. */
  unit?: string;
  amount: number;
}

export interface ProfitSection {
  /** In no order. There may be one for each product, and many want only the total: they are made when they are read. */
  readonly rows: readonly ProfitRow[];
  readonly total: number;
}

/** The same while it is worked out: cents add up exactly. */
export type CentsRow = Omit<ProfitRow, 'amount'> & { cents: number };

export const toCents = (amount: number): number => Math.round(round2(amount) * 100);
export const centsOf = (rows: readonly CentsRow[]): number => sumOf(rows, ({ cents }) => cents);

/** What is worked out when it is first asked for. */
export function once<Made>(make: () => Made): () => Made {
  let made: { it: Made } | undefined;
  return () => (made ??= { it: make() }).it;
}

/** `known` is what they come to, where that is known without them. */
export function section(make: () => readonly CentsRow[], known?: number): ProfitSection {
  const total = once(() => (known ?? centsOf(make())) / 100);
  const rows = once(() =>
    make()
      .filter(({ cents, qty }) => cents || qty)
      .map(({ cents, ...row }) => ({ ...row, amount: cents / 100 })),
  );
  return {
    get rows() {
      return rows();
    },
    get total() {
      return total();
    },
  };
}

export const debitOf = ({ debit, credit }: Sums): number => debit - credit;
export const creditOf = ({ debit, credit }: Sums): number => credit - debit;

/** Documents name their products. Vouchers know the rest: mere amounts, and the cents that rounding has left. */
export function withRest(
  products: readonly CentsRow[],
  posted: readonly Posted[],
  amountOf: (sums: Sums) => number,
): CentsRow[] {
  const sum = (isItemised: boolean) => sumOf(posted, (sums) => (sums.isItemised === isItemised ? amountOf(sums) : 0));
  return [
    ...products,
    { name: { say: 'WITHOUT_PRODUCTS' }, cents: sum(false) },
    { name: { say: 'ROUNDING' }, cents: sum(true) - centsOf(products) },
  ];
}
