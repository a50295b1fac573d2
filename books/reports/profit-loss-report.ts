/*
 * Lays out the profit and loss statement for a period, with the period before it alongside where
 * there is one to compare. Each section is described by a `Part`, which knows its title and how to
 * pick its figures from a `ProfitAndLoss`, so the same description serves both periods. `make`
 * works out the figures, chooses the parts, and has `partRows` turn each into a heading with its
 * rows. A long statement starts with headings alone and leaves the full rows to be made on
 * request.
 */
import { addDays } from '../core/days/days.ts';
import type { ListFilter } from '../core/tables/list-filter.ts';
import { neighbour, spanLabel } from '../core/days/periods.ts';
import type { ReportRow, Wording } from '../core/tables/table.ts';
import { profitsAndLosses, type ProfitAndLoss, type Span } from './profit-loss.ts';
import { once, type ProfitRow, type ProfitSection } from './profit-sections.ts';
import { mostOpen, type Report } from './report.ts';

const allTime = 1;
const custom = 7;

/** The period beside which another one is looked at: as long as that, and right before it. */
function spanBefore({ duration, from, to }: ListFilter): Span {
  // Other durations leave it to `neighbour` to find the period one step back; a custom one has its
  // days counted below.
  if (duration !== custom) {
    const { startDate, endDate } = neighbour(duration, from, -1);
    return { from: startDate, to: endDate };
  }
  // Both ends belong to the span, so the difference is one less than its length. From the 11th to
  // the 20th it is 9: the earlier span then starts 10 days before the 11th, on the 1st, and ends
  // on the 10th, which makes ten days again.
  const days = (Date.parse(to) - Date.parse(from)) / 86_400_000;
  return { from: addDays(from, -days - 1), to: addDays(from, -1) };
}

interface Part {
  titleKey: string;
  of: (figures: ProfitAndLoss) => ProfitSection;
  /** Left out where it has nothing to say, but in workbooks. */
  isSpare?: true;
  /**
   * Sections within this one. `partRows` and `isFilled` call themselves for each of them.
   */
  parts?: readonly Part[];
}

const sale: Part = { titleKey: 'SALES_ADDED', of: ({ sale: section }) => section };
const saleReturn: Part = { titleKey: 'SALE_RETURNS_TAKEN', of: (figures) => figures.saleReturn, isSpare: true };
const purchase: Part = { titleKey: 'PURCHASES_TAKEN', of: (figures) => figures.purchase };
const expense: Part = { titleKey: 'EXPENSES_TAKEN', of: (figures) => figures.expense };
const openingStock: Part = { titleKey: 'OPENING_STOCK_TAKEN', of: (figures) => figures.openingStock };
const closingStock: Part = { titleKey: 'CLOSING_STOCK_ADDED', of: (figures) => figures.closingStock };
const cost: Part = {
  titleKey: 'COST_OF_GOODS_TAKEN',
  // The total is known by itself, and the rows stand in the inner parts, so this section has none
  // of its own.
  of: (figures) => ({ rows: [], total: figures.cost.total }),
  parts: [
    { titleKey: 'INVENTORY_MANAGED_ITEM', of: (figures) => figures.cost.tracked, isSpare: true },
    { titleKey: 'INVENTORY_UNMANAGED_ITEM', of: (figures) => figures.cost.others, isSpare: true },
    { titleKey: 'INV_LOSSES', of: (figures) => figures.cost.losses, isSpare: true },
  ],
};
const otherIncome: Part = { titleKey: 'OTHER_INCOME_ADDED', of: (figures) => figures.otherIncome };
const otherExpense: Part = { titleKey: 'INDIRECT_EXPENSES_TAKEN', of: (figures) => figures.otherExpense };

/**
 * Matches a row with its counterpart in the other period. A row with neither product nor account
 * must have a `say` name, as those for rounding and for amounts without products do.
 */
const keyOf = ({ product, account, name }: ProfitRow) => product ?? account ?? (name as { say: string }).say;

/**
 * Digits are compared as numbers, so "Item 2" comes before "Item 10".
 */
const { compare } = new Intl.Collator(undefined, { numeric: true });
/** What has no name of its own comes last. */
const byName = (a: ProfitRow['name'], b: ProfitRow['name']) =>
  Number(typeof a === 'object') - Number(typeof b === 'object') || compare(String(a), String(b));

const headingOf = ({ titleKey, of }: Part, now: ProfitAndLoss, before: ProfitAndLoss | undefined): ReportRow => ({
  look: 'group',
  key: titleKey,
  name: { say: titleKey },
  amount: of(now).total,
  before: before && of(before).total,
});

/** Whether anything stands in a section. What comes to something has rows, which need not be made to know that. */
const isFilled = (part: Part, periods: readonly ProfitAndLoss[]): boolean =>
  periods.some((figures) => part.of(figures).total || part.of(figures).rows.length) ||
  !!part.parts?.some((inner) => isFilled(inner, periods));

/** A section of both periods, row beside row. */
function partRows(
  part: Part,
  now: ProfitAndLoss,
  before: ProfitAndLoss | undefined,
  words: Wording['words'],
  within?: string,
): ReportRow[] {
  const [section, earlier] = [part.of(now), before && part.of(before)];
  // Empty means that neither period has a row. A part with inner parts is not called empty here,
  // since they speak for themselves.
  const isEmpty = !part.parts && !section.rows.length && !earlier?.rows.length;
  // Without an earlier period this is an empty map.
  const known = new Map(earlier?.rows.map((row) => [keyOf(row), row.amount]));
  const own = new Set(section.rows.map(keyOf));
  // What was there earlier but is missing now still gets a row: a product that sold for 80 before
  // and not at all since shows 0 beside 80. Without these rows the earlier column would not add up
  // to its heading.
  const gone = (earlier?.rows ?? []).filter((row) => !own.has(keyOf(row)));
  // Names are put into the reader's words before sorting, so that the order fits what is shown.
  const shown = [...section.rows, ...gone.map((row) => ({ ...row, qty: undefined, unit: '', amount: 0 }))]
    .map((row) => ({ row, name: typeof row.name === 'string' ? (words[row.name] ?? row.name) : row.name }))
    .sort((a, b) => byName(a.name, b.name));
  const { titleKey: key } = part;
  // The heading has to come first, because `numbered` takes the first row for it. The rows below
  // point back to it through `within`.
  return [
    { ...headingOf(part, now, before), within, isSpare: isEmpty ? part.isSpare : undefined },
    ...(isEmpty ? [{ within: key, isDeep: !!within, isSpare: true, qty: { say: 'NOTHING_IN_PERIOD' } }] : []),
    ...(part.parts ?? []).flatMap((inner) => partRows(inner, now, before, words, key)),
    ...shown.map(({ row, name }) => ({
      within: key,
      isDeep: !!within,
      name,
      qty: row.qty,
      unit: row.unit,
      amount: row.amount,
      before: before && (known.get(keyOf(row)) ?? 0),
      ...(now.short.has(row.product ?? '') && { marks: ['LESS_THAN_NONE'] as const }),
    })),
  ];
}

/**
 * The current amount alone picks the title, and zero counts as a gain. With -50 now and 200
 * before, the title is that of a loss and both amounts keep their signs.
 */
const result = (titles: [gain: string, loss: string], amount: number, before: number | undefined): ReportRow => ({
  look: 'result',
  name: { say: titles[amount < 0 ? 1 : 0] },
  amount,
  before,
});

const titleOf = ({ duration }: ListFilter, { from, to }: Span, wording: Wording) =>
  spanLabel(duration, from, to, wording);

/** What was sold, what that has cost, and what is left of it: in one period, and in the one before. */
const statement = (byCost: boolean): Report => ({
  titleKey: 'PROFIT_LOSS',
  windowTitle: 'Profit & Loss',
  workbook: 'Profit-Loss Report',
  file: 'Profit-loss-report',
  ...(byCost && { group: 'BUSINESS' }),
  filters: { showDurationList: true },
  folding: 'whenLong',
  switches: [
    { name: 'profit-loss/1', titleKey: 'COST_OF_GOODS' },
    { name: 'profit-loss/2', titleKey: 'OPENING_CLOSING_BALANCE' },
  ],
  make(books, { filter, wording }) {
    const span = { from: filter.from, to: filter.to };
    const earlier = filter.duration === allTime ? undefined : spanBefore(filter);
    // An earlier period that ends before the books begin is dropped. One that merely starts before
    // them is kept, and counts from their first day.
    const compared = earlier && earlier.to >= books.firstDay ? earlier : undefined;
    // Both periods go into one call, so that the accounts and products they share are read once.
    const periods = profitsAndLosses(books, [span, ...(compared ? [compared] : [])]);
    const [now, before] = periods as [ProfitAndLoss, ProfitAndLoss?];
    const tracks = !!books.office.settings.inventoryEnable;
    // Where stock is kept, the goods appear either as one cost or as purchases with opening and
    // closing stock. Otherwise purchases stand alone.
    const parts = [
      ...[sale, saleReturn, tracks && byCost ? cost : purchase, expense],
      ...(tracks && !byCost ? [openingStock, closingStock] : []),
    ];
    // The layout is the same for the full statement and for headings alone; `rowsOf` decides which
    // rows each part contributes.
    const rowsWith = (rowsOf: (part: Part) => ReportRow[]): ReportRow[] => {
      const numbered = (part: Part, place: number) => {
        const [heading, ...rows] = rowsOf(part);
        return [{ ...heading, place }, ...rows];
      };
      // Numbers go on after the sections above: four come first when goods are shown by cost, so
      // other income is 5; with both stocks there are six, and it is 7.
      return [
        ...parts.flatMap((part, index) => numbered(part, index + 1)),
        result(['GROSS_PROFIT', 'GROSS_LOSS'], now.gross, before?.gross),
        ...[otherIncome, otherExpense].flatMap((part, index) => numbered(part, (byCost ? 5 : 7) + index)),
        result(['NET_PROFIT', 'NET_LOSS'], now.net, before?.net),
      ];
    };
    // Made at most once: right away for a short statement, and for a long one when somebody calls
    // `all`.
    const all = once(() => rowsWith((part) => partRows(part, now, before, wording.words)));
    const heading = (part: Part): ReportRow => {
      // A heading with something under it in either period starts closed. An empty one has nothing
      // to open and may be left out if its part is spare.
      const isClosed = isFilled(part, periods);
      return { ...headingOf(part, now, before), ...(isClosed ? { isOpen: false } : { isSpare: part.isSpare }) };
    };
    // One section with more than `mostOpen` rows is enough; the rows of several are not added up.
    const isLong = parts.some((part) => part.of(now).rows.length > mostOpen);
    return {
      columns: [
        { field: 'name', titleKey: 'PARTICULAR', kind: 'text', hasMarks: true },
        { field: 'qty', titleKey: 'QUANTITY', kind: 'quantity', width: 110, isDashed: true },
        { field: 'unit', titleKey: 'MEASUREMENT_UNIT', kind: 'text', width: 70, weight: 'soft' },
        {
          field: 'amount',
          titleKey: 'AMT_LABEL',
          ...(compared && { title: titleOf(filter, span, wording) }),
          kind: 'money',
          width: 150,
        },
        ...(compared
          ? [
              {
                field: 'before',
                titleKey: '',
                title: titleOf(filter, compared, wording),
                kind: 'money',
                width: 150,
                weight: 'soft',
                zero: '–',
              } as const,
            ]
          : []),
      ],
      ...(isLong ? { rows: rowsWith((part) => [heading(part)]), all } : { rows: all() }),
      ...(tracks && now.short.size && { remark: { say: 'STOCK_WAS_SHORT' } }),
    };
  },
});

export const profitLossByCost = statement(true);
/**
 * Gross and net are the same as in the statement by cost: purchases of 500 plus opening stock of
 * 200 less closing stock of 300 take away the same 400 as the cost of goods.
 */
export const profitLossByStock = statement(false);
