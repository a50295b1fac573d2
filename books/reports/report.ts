import type { Day } from '../core/days/days.ts';
import type { FilterControls } from '../core/tables/filter-controls.ts';
import type { ListFilter } from '../core/tables/list-filter.ts';
import type { ReportRow, Said, Table, Wording } from '../core/tables/table.ts';
import type { Source } from '../records/source.ts';

/** What a report is wanted for, and in whose words. */
export interface ReportQuestion {
  filter: ListFilter;
  wording: Wording;
}

/** So many rows are looked through at a glance: of more, the groups are closed at first. */
export const mostOpen = 60;

export interface ReportAnswer extends Table {
  /** The day whose state it tells, where it is not about a period. */
  asOn?: Day | '';
  /** What stands in a group, where that is only worked out when it is opened. */
  inside?(group: string): readonly ReportRow[];
  /** Where `rows` only has the headings of groups, all of them closed: everything, once somebody opens one. */
  all?(): readonly ReportRow[];
  /** In place of its rows where there is one for each line of ten years: they are made when somebody gets there. */
  lines?: { count: number; rows(from: number, to: number): ReportRow[] };
  /** The parts of the whole, to be drawn beside the table; the rows tell what the colours mean. */
  drawn?: readonly { cents: number; colour: string }[];
  /** Something that the reader should know, and where it can be mended; what `goesAlong` is told on paper, too. */
  remark?: Said & { address?: string; linkKey?: string; goesAlong?: true };
}

/** One report: what it can be narrowed by, and how its table is made. Screen, workbook and paper follow from it. */
export interface Report {
  titleKey: string;
  /** What the window is called meanwhile. */
  windowTitle: string;
  /** What its workbook is called, in whatever language the window speaks. */
  workbook: string;
  /** The same for its file, where that is another name. */
  file?: string;
  /** The heading in the menu of reports below which it stands; without one another report leads to it. */
  group?: ReportGroup;
  filters: FilterControls;
  /** Only there while stock is tracked. */
  needs?: 'inventoryEnable';
  /** Its groups open with a click: always, or only when there is more than fits a screen. On paper they are open. */
  folding?: 'always' | 'whenLong';
  /** Where its headings are put in order. */
  arranged?: { address: string; titleKey: string };
  /** The same figures seen in several ways, this one among them: by the names of the reports. Only while stock is tracked. */
  switches?: readonly { name: string; titleKey: string }[];
  make(books: Source, question: ReportQuestion): ReportAnswer;
}

export const reportGroups = ['BUSINESS', 'SALES', 'PURCHASES_AND_COSTS', 'STOCK'] as const;
export type ReportGroup = (typeof reportGroups)[number];
