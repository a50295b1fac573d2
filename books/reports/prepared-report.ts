import { today } from '../core/days/days.ts';
import { spanLabel } from '../core/days/periods.ts';
import { dayLabel } from '../core/days/typed-day.ts';
import { hasSides, said, type ReportRow, type Said, type Say, type TitledTable } from '../core/tables/table.ts';
import type { Source } from '../records/source.ts';
import { watched } from '../records/watched-source.ts';
import { mostOpen, type Report, type ReportAnswer, type ReportQuestion } from './report.ts';

/** Whoever waits for all of a report hears so often how far it is. */
const toldAfter = 500;

/** In place of a group's key: all of them were turned. */
export const everyGroup = '*';

export interface ReportPartQuestion extends ReportQuestion {
  report: string;
  /** The rows in view; without it everything is wanted, with all groups open, as for a workbook. */
  view?: { from: number; to: number };
  /** The keys of the groups that were clicked, and are now the other way. */
  turned?: readonly string[];
}

/** What a window shows of a report. */
export interface ReportPart extends Omit<ReportAnswer, 'all' | 'lines' | 'inside' | 'asOn'> {
  /** Of which days its figures are. They come together, so that no month stands above the figures of another. */
  period: Said | string;
  /** The place of the first row, and how many there are in all. */
  from: number;
  found: number;
  /** Whether the groups are closed at first, and whether any is closed now. */
  isClosed: boolean;
  isAllOpen: boolean;
  /** Whether there is any group to open or close. */
  hasGroups: boolean;
}

function periodOf({ filters }: Report, { asOn }: ReportAnswer, { filter, wording }: ReportQuestion): Said | string {
  if (asOn) return { say: 'AS_ON', of: { day: dayLabel(asOn, wording.dateFormat === 1, wording.language) } };
  const code = filters.groupDurationOptions ? filter.stepDuration : filter.duration;
  return spanLabel(code, filter.from, filter.to, wording) || { say: 'SHOWING_FOR_ALL_TIME' };
}

/** Whether the filter shows already of which days the figures are: the day of a state only where it has a field for it. */
export const isSaidByFilter = (
  { filters }: Pick<Report, 'filters'>,
  { period }: Pick<ReportPart, 'period'>,
): boolean =>
  typeof period === 'object' && period.say === 'AS_ON'
    ? !!filters.isSingleDateFilter
    : !!(filters.showDurationList || filters.groupDurationOptions || filters.showFinancialYearFilter);

/** To be taken along under the heading that came with it. */
export const titled = (
  { titleKey, workbook: name, file }: Report,
  { period, remark, columns, rows }: ReportPart,
  say: Say,
): TitledTable => ({
  name,
  file,
  title: say(titleKey),
  period: said(period, say),
  // What can be mended stands in a row of its own, too.
  ...(remark && (!remark.address || remark.goesAlong) && { remark: said(remark, say) }),
  columns,
  rows,
});

const withoutSpares = (rows: readonly ReportRow[]) => rows.filter(({ isSpare }) => !isSpare);

/** What stands in a closed group, or in a group within one, is not there. */
function shownRows(
  rows: readonly ReportRow[],
  { inside }: Pick<ReportAnswer, 'inside'>,
  isOpenAt: (key: string) => boolean,
  hear: (share: number) => void = () => undefined,
): ReportRow[] {
  const filled = new Set(rows.map(({ within }) => within));
  const open = new Set<string>();
  const shown: ReportRow[] = [];
  for (const [at, row] of rows.entries()) {
    if (at % toldAfter === 0) hear(at / rows.length);
    const { key, within } = row;
    if (within && !open.has(within)) continue;
    if (!key || !(inside || filled.has(key))) {
      shown.push(row);
      continue;
    }
    const isOpen = isOpenAt(key);
    shown.push({ ...row, isOpen });
    if (!isOpen) continue;
    open.add(key);
    for (const part of inside?.(key) ?? []) shown.push(part);
  }
  return shown;
}

/** The report that was made last, for whoever scrolls in it or opens its groups. */
export class PreparedReport {
  private readonly source: Source;
  private readonly read: (what: string) => void;
  private readonly reportNamed: (name: string) => Report;
  private readonly hear: (share: number) => void;
  private made: {
    name: string;
    answer: Omit<ReportAnswer, 'asOn'> & Pick<ReportPart, 'period'>;
    given: readonly ReportRow[];
    reads: ReadonlySet<string>;
  } | null = null;
  private folded: { name: string; rows: readonly ReportRow[] } | null = null;

  /** `read` hears of what an answer was made, and `hear` how much is done of one that holds everything. */
  constructor(
    source: Source,
    read: (what: string) => void,
    reportNamed: (name: string) => Report,
    hear: (share: number) => void = () => undefined,
  ) {
    this.hear = hear;
    this.source = source;
    this.read = read;
    this.reportNamed = reportNamed;
  }

  /** Something is different now. */
  forget(): void {
    this.made = this.folded = null;
  }

  part(question: ReportPartQuestion): ReportPart {
    const part = this.partOf(question);
    this.made!.reads.forEach(this.read);
    return part;
  }

  private partOf({ view, turned = [], ...question }: ReportPartQuestion): ReportPart {
    const { answer, given } = this.answerTo(question);
    const { all, lines, inside, ...rest } = answer;
    const { folding } = this.reportNamed(question.report);
    if (!view) {
      const whole = inside ? shownRows(answer.rows, answer, () => true, this.hear) : (all?.() ?? answer.rows);
      const rows = lines ? this.allOf(lines) : whole;
      return { ...rest, rows, from: 0, found: rows.length, isClosed: false, isAllOpen: true, hasGroups: false };
    }
    const isClosed = folding === 'always' || (folding === 'whenLong' && (!!all || given.length > mostOpen));
    const name = String([isClosed, ...turned]);
    if (this.folded?.name !== name) {
      const keys = new Set(turned);
      const isOpenAt = (key: string) => (keys.has(everyGroup) !== keys.has(key)) === isClosed;
      const rows = all && keys.size ? withoutSpares(all()) : given;
      this.folded = { name, rows: folding ? shownRows(rows, answer, isOpenAt) : rows };
    }
    const { rows } = this.folded;
    const found = lines?.count ?? rows.length;
    // What can be looked through at a glance comes whole, with what it all comes to.
    const isShort = found <= mostOpen;
    const from = isShort ? 0 : Math.max(0, Math.min(view.from, found - 1));
    const to = isShort ? found : view.to;
    return {
      ...rest,
      from,
      found,
      isClosed,
      isAllOpen: rows.every(({ isOpen }) => isOpen !== false),
      hasGroups: rows.some(({ isOpen }) => isOpen !== undefined),
      rows: lines ? lines.rows(from, Math.min(to, found)) : rows.slice(from, to),
    };
  }

  private allOf({ count, rows }: NonNullable<ReportAnswer['lines']>): ReportRow[] {
    const all: ReportRow[] = [];
    for (let from = 0; from < count; from += toldAfter) {
      this.hear(from / count);
      all.push(...rows(from, Math.min(from + toldAfter, count)));
    }
    return all;
  }

  private answerTo({ report, ...question }: ReportQuestion & { report: string }) {
    const name = JSON.stringify([today(), report, question]);
    if (this.made?.name !== name) {
      const reads = new Set<string>();
      const source = watched(this.source, (what) => reads.add(what));
      const described = this.reportNamed(report);
      const { asOn, ...answer } = described.make(source, question);
      const { currencySymbol: currency } = question.wording;
      const columns = answer.columns.map((column) =>
        column.kind === 'money' || hasSides(column) ? { ...column, currency } : column,
      );
      const period = periodOf(described, { asOn, ...answer }, question);
      this.folded = null;
      this.made = {
        name,
        answer: { ...answer, columns, period },
        given: withoutSpares(answer.rows),
        reads,
      };
    }
    return this.made;
  }
}
