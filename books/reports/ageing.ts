import { parties } from '../core/accounts/account-types.ts';
import { addDays, dayNumber, dayNumbered, today, type Day } from '../core/days/days.ts';
import { moneyKinds } from '../core/money/money-kinds.ts';
import { moneyText } from '../core/money/money-text.ts';
import type { Column } from '../core/tables/table.ts';
import { sumOf } from '../records/documents/amounts.ts';
import { credit, debit } from '../records/record-types.ts';
import type { Source } from '../records/source.ts';
import { assetBoxes } from './choices.ts';
import { partyName } from './dealings.ts';
import { toCents } from './profit-sections.ts';
import type { Report } from './report.ts';

interface Ageing {
  report: Pick<Report, 'titleKey' | 'windowTitle' | 'workbook' | 'file' | 'group'>;
  store: 'sale' | 'purchase';
  partyKey: string;
  /** The list of all that is owed, however old it is. */
  owed: string;
  asset: { type: number };
  hasAssets: 'hasSoldAssets' | 'hasBoughtAssets';
}

const { compare } = new Intl.Collator(undefined, { numeric: true });
const fields = ['normal', 'overdue', 'longOverdue'] as const;

/** What is open of assets that customers or suppliers settle like invoices. */
function* openAssets(books: Source, type: number): Generator<{ account: string; day: Day; cents: number }> {
  for (const record of books.records('capitalTransaction')) {
    const account = record['uniqueKeyAccountTwo'];
    if (record['capitalTransactionType'] !== type) continue;
    if (!parties.includes(books.office.account(account)?.accountType ?? 0)) continue;
    const day = dayNumbered(dayNumber(record['createdDate']));
    yield { account, day, cents: toCents(books.restOf(record['uniqueKeyCapitalTransaction'])) };
  }
}

/** What is still open with whom, by how long ago it was written: the day of the document counts, not the due day. */
const ageing = ({ report, store, partyKey, owed, asset, hasAssets }: Ageing): Report => ({
  ...report,
  filters: { showAgeingDays: true, boxes: [assetBoxes[hasAssets]] },
  make(books, { filter, wording }) {
    const { overdueAfter, longOverdueAfter } = filter;
    const now = today();
    const ends = [now, addDays(now, -overdueAfter), addDays(now, -longOverdueAfter)];
    const people = new Map<string, number[]>();
    const add = (account: string, place: number, cents: number) => {
      if (!cents) return;
      const sums = people.get(account) ?? [0, 0, 0];
      sums[place] += cents;
      people.set(account, sums);
    };
    // Whoever does not link payments to invoices sees what customers owe for each of them, whatever they have paid.
    const isWhole = store === 'sale' && !books.office.linksPayments;
    for (const [place, end] of ends.entries()) {
      const start = ends[place + 1] ? addDays(ends[place + 1], 1) : books.firstDay;
      if (start > end) continue;
      const first = start > books.firstDay ? start : books.firstDay;
      for (const { party, cents, rest } of books.dealtBetween([store], first, end, { days: false, things: true })) {
        const account = books.office.accountOfClient(party);
        if (account) add(account.uniqueKeyOfAccount, place, isWhole ? cents : rest);
      }
    }
    for (const { account, day, cents } of filter[hasAssets] ? openAssets(books, asset.type) : []) {
      if (day <= now)
        add(
          account,
          ends.findLastIndex((end) => day <= end),
          cents,
        );
    }

    const nameOf = partyName(books, wording);
    const total = (sums: readonly number[]) => sumOf(sums, (cents) => cents);
    const valuesOf = (sums: readonly number[]) => ({
      ...Object.fromEntries(fields.map((field, place) => [field, sums[place] / 100])),
      total: total(sums) / 100,
    });
    const rows = [...people]
      .map(([account, sums]) => ({
        name: nameOf(account),
        ...valuesOf(sums),
        address: `/view-ledger?accountKey=${encodeURIComponent(account)}`,
      }))
      .sort((a, b) => b.total - a.total || compare(a.name, b.name));
    const whole = fields.map((_, place) => sumOf([...people.values()], (sums) => sums[place]));
    const days = { from: overdueAfter, to: longOverdueAfter };
    const money = { kind: 'money', width: 150, zero: '–' } as const;
    // Nobody knows how old that is.
    const owing = store === 'sale' ? debit : credit;
    const openings = sumOf(books.dealtBetween(['account'], '', '', { days: false, things: true }), ({ party, rest }) =>
      books.office.accountOfClient(party)?.accountOpeningBalance?.crDrType === owing ? rest : 0,
    );
    return {
      asOn: now,
      ...(openings && {
        remark: {
          say: 'WITHOUT_OPENING_BALANCES',
          of: { amount: moneyText(openings / 100, wording) },
          linkKey: 'WHO_OWES_WHOM',
          address: owed,
          goesAlong: true,
        },
      }),
      columns: [
        { field: 'name', titleKey: partyKey, kind: 'text' },
        { ...money, field: 'normal', titleKey: 'NORMAL_DUE', titleOf: days },
        { ...money, field: 'overdue', titleKey: 'OVERDUE_BETWEEN', titleOf: days },
        { ...money, field: 'longOverdue', titleKey: 'LONG_OVERDUE_AFTER', titleOf: days },
        { ...money, field: 'total', titleKey: 'SUB_TOT_LABEL', weight: 'strong' },
      ] satisfies Column[],
      rows: rows.length ? [...rows, { look: 'result', name: { say: 'SUB_TOT_LABEL' }, ...valuesOf(whole) }] : [],
    };
  },
});

export const owedByCustomers = ageing({
  report: {
    titleKey: 'INVOICE_AGING_SALES',
    windowTitle: 'Invoice Aging Sales',
    workbook: 'Invoice Aging Sales Report',
    file: 'Invoice-aging-sales-report',
    group: 'SALES',
  },
  store: 'sale',
  partyKey: 'CUSTOMER',
  owed: '/accounts/receivable-payable/1',
  asset: moneyKinds['sale-fixed-asset'],
  hasAssets: 'hasSoldAssets',
});

export const owedToSuppliers = ageing({
  report: {
    titleKey: 'INVOICE_AGING_SUPPLIER_PURCHASE',
    windowTitle: 'Invoice Aging Supplier/Purchase',
    workbook: 'Invoice Aging Supplier-Purchase',
    file: 'Invoice-aging-purchase-reports',
    group: 'PURCHASES_AND_COSTS',
  },
  store: 'purchase',
  partyKey: 'SUPPLIER',
  owed: '/accounts/receivable-payable/2',
  asset: moneyKinds['purchase-fixed-asset'],
  hasAssets: 'hasBoughtAssets',
});
