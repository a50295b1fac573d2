import type { StoreName } from '../../protocol/entities.ts';
import { bank, cash, expenseTypes, parties, tax } from '../core/accounts/account-types.ts';
import type { Account } from '../core/accounts/accounts.ts';
import type { Wording } from '../core/tables/table.ts';
import { isCostlyTax, purchaseTax, saleTax } from '../core/accounts/tax-accounts.ts';
import { nameOf } from '../lists/ledger.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { balanceOf, signed } from '../records/money/balances.ts';
import { orderStatus } from '../records/documents/deliveries.ts';
import { credit, debit } from '../records/record-types.ts';
import { nothingMoved, type Source, type Turnover } from '../records/source.ts';
import { expenseVoucher, profitAndLoss, type Span } from './profit-loss.ts';
import { debitOf, toCents } from './profit-sections.ts';
import { settlesTaxes } from './taxes.ts';

/** What was invoiced, less what came back. */
export interface Invoiced {
  total: number;
  paid: number;
  unpaid: number;
}
export interface Ordered {
  total: number;
  pending: number;
  completed: number;
}
export interface NamedAmount {
  name: string;
  amount: number;
}
interface Counted {
  count: number;
  total: number;
}

/** How the business does: what a period has brought, and how things stood at its end. */
export interface Dashboard {
  sales: Invoiced;
  purchases: Invoiced;
  payments: { received: number; paid: number };
  owed: { byCustomers: number; toSuppliers: number };
  /** The largest first. */
  expenses: { total: number; rows: readonly NamedAmount[] };
  money: readonly NamedAmount[];
  /**
   * Of all time, how the taxes stand, less what was settled with the authority; of a period, only what it has brought,
   * whenever that is settled. `due` is negative for what comes back.
   */
  tax: { collected: number; input: number; settled: number; due: number };
  saleOrders: Ordered;
  purchaseOrders: Ordered;
  estimates: { pending: Counted; approved: Counted };
}

export interface DashboardQuestion extends Span {
  wording: Wording;
}

const centsOf = (rows: readonly Turnover[]) => sumOf(rows, ({ cents }) => cents);
const countOf = (rows: readonly Turnover[]) => sumOf(rows, ({ count }) => count);

/** What documents and payments of the period come to; each figure is that of the list behind it. */
function dealings(turnover: readonly Turnover[]) {
  const of = (store: StoreName, ...statuses: number[]) =>
    turnover.filter((row) => row.store === store && (!statuses.length || statuses.includes(row.status)));
  const invoiced = (store: StoreName, broughtBack: StoreName): Invoiced => {
    const total = centsOf(of(store)) - centsOf(of(broughtBack));
    const rest = sumOf(of(store), (row) => row.rest) - sumOf(of(broughtBack), (row) => row.rest);
    // What came back may have paid for what was written before.
    return { total: total / 100, paid: Math.max(0, total - rest) / 100, unpaid: rest / 100 };
  };
  const { pending, partlyDelivered, delivered, completedByHand } = orderStatus;
  const ordered = (store: StoreName): Ordered => ({
    total: centsOf(of(store)) / 100,
    pending: countOf(of(store, pending, partlyDelivered)),
    completed: countOf(of(store, delivered, completedByHand)),
  });
  const counted = (rows: readonly Turnover[]): Counted => ({ count: countOf(rows), total: centsOf(rows) / 100 });
  return {
    sales: invoiced('sale', 'saleReturn'),
    purchases: invoiced('purchase', 'purchaseReturn'),
    payments: { received: centsOf(of('payment', debit)) / 100, paid: centsOf(of('payment', credit)) / 100 },
    saleOrders: ordered('saleOrder'),
    purchaseOrders: ordered('purchaseOrder'),
    estimates: { pending: counted(of('estimate', pending)), approved: counted(of('estimate', delivered)) },
  };
}

/** What the period has cost beside its goods, account by account. */
function expensesOf(books: Source, accounts: readonly Account[], { from, to }: Span, wording: Wording) {
  const moved = books.movedBetween(from, to);
  const taxes = accounts.filter(isCostlyTax).map((account) => account.uniqueKeyOfAccount);
  const onExpenses = books.postedBetween(taxes, from, to).filter(({ kind }) => kind === expenseVoucher);
  const rows = accounts.flatMap((account) => {
    const key = account.uniqueKeyOfAccount;
    const cents = expenseTypes.includes(account.accountType)
      ? debitOf(moved.get(key) ?? nothingMoved)
      : sumOf(onExpenses, (sums) => (sums.account === key ? debitOf(sums) : 0));
    return cents ? [{ name: nameOf(account, wording), cents }] : [];
  });
  return {
    total: sumOf(rows, ({ cents }) => cents) / 100,
    rows: rows.sort((a, b) => b.cents - a.cents).map(({ name, cents }) => ({ name, amount: cents / 100 })),
  };
}

function taxesOf(books: Source, accounts: readonly Account[], { from, to }: Span, isAllTime: boolean) {
  const taxes = (taxType: number) =>
    accounts.filter(
      ({ accountType, taxDetailEntity }) => accountType === tax && taxDetailEntity?.['taxType'] === taxType,
    );
  const onSales = taxes(saleTax);
  const claimable = taxes(purchaseTax).filter(({ taxDetailEntity }) => taxDetailEntity!['taxCredit']);
  const keys = [...onSales, ...claimable].map(({ uniqueKeyOfAccount }) => uniqueKeyOfAccount);
  const posted = books.postedBetween(keys, from, to);
  const charged = Map.groupBy(
    posted.filter((sums) => !settlesTaxes(sums)),
    ({ account }) => account,
  );
  const chargedOn = (account: Account) =>
    (isAllTime ? toCents(signed(balanceOf(account))) : 0) +
    sumOf(charged.get(account.uniqueKeyOfAccount) ?? [], debitOf);
  const collected = sumOf(onSales, (account) => -chargedOn(account));
  const input = sumOf(claimable, chargedOn);
  // What was claimed stands on either side, and is nothing here.
  const settled = isAllTime ? sumOf(posted.filter(settlesTaxes), debitOf) : 0;
  return {
    collected: collected / 100,
    input: input / 100,
    settled: settled / 100,
    due: (collected - input - settled) / 100,
  };
}

/** What accounts come to at the end of the period. */
function balances(books: Source, accounts: readonly Account[], { to }: Span, wording: Wording) {
  const moved = books.movedBetween(books.firstDay, to);
  const centsOn = (account: Account) => toCents(signed(balanceOf(account, moved.get(account.uniqueKeyOfAccount))));
  const used = accounts.filter((account) => !account.enable || centsOn(account));
  const people = used.filter(({ accountType }) => parties.includes(accountType)).map(centsOn);
  return {
    // Whoever has paid ahead is owed something, whatever he is called.
    owed: {
      byCustomers: sumOf(people, (cents) => Math.max(0, cents)) / 100,
      toSuppliers: sumOf(people, (cents) => Math.max(0, -cents)) / 100,
    },
    money: [cash, bank].flatMap((type) =>
      used
        .filter(({ accountType }) => accountType === type)
        .map((account) => ({ name: nameOf(account, wording), amount: centsOn(account) / 100 })),
    ),
  };
}

const fromTheBeginning = ({ firstDay }: Source, { from, to }: Span): Span => ({
  from: from > firstDay ? from : firstDay,
  to,
});

export function dashboard(books: Source, { wording, ...asked }: DashboardQuestion): Dashboard {
  const span = fromTheBeginning(books, asked);
  const accounts = books.office.rows('account');
  return {
    ...dealings(books.turnoverBetween(span.from, span.to)),
    ...balances(books, accounts, span, wording),
    expenses: expensesOf(books, accounts, span, wording),
    tax: taxesOf(books, accounts, span, !asked.from && !asked.to),
  };
}

/** What was earned, and how it came about. Where stock is tracked it takes longer than all else, so it is asked by itself. */
export interface ProfitFigures {
  net: number;
  sales: number;
  /** What was sold; without tracked stock, what was bought. */
  goods: number;
  expenses: number;
  otherIncome: number;
  otherExpenses: number;
}

export function profitFigures(books: Source, { from, to }: Span): ProfitFigures {
  const { net, sale, saleReturn, cost, expense, otherIncome, otherExpense } = profitAndLoss(books, from, to);
  return {
    net,
    sales: (toCents(sale.total) - toCents(saleReturn.total)) / 100,
    goods: cost.total,
    expenses: expense.total,
    otherIncome: otherIncome.total,
    otherExpenses: otherExpense.total,
  };
}
