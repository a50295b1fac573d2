import type { IconName } from '../core/look/icons.ts';
import type { FilterControls } from './filter-controls.ts';
import type { ListName, RowOf } from '../../../books/lists/lists.ts';
import type { WrittenTable } from './list-report.ts';

/** Something that can be done with one row, from its menu or by keys on the focused one. */
export interface RowAction<Row> {
  titleKey: string;
  icon: IconName;
  /** Such as "Ctrl+Shift+D". */
  keys?: string;
  /** Only offered for these rows. */
  fits?: (row: Row) => boolean;
  run: (row: Row) => void;
}

/** What makes one list differ from the others. */
export interface ListScreen<Name extends ListName = ListName, Row = RowOf<Name>> {
  list: Name;
  titleKey: string;
  /** Names what can be searched for. */
  searchKey: string;
  controls: FilterControls;
  /** The columns by which the list can be sorted; it begins with the first. */
  sorts: readonly (keyof Row & string)[];
  /** The address of the form for a new record, and what its button says. */
  create: { address: string; titleKey: string };
  /** Of an empty list: what belongs here, and how to begin. */
  emptyTitleKey: string;
  emptyTextKey: string;
  actions: readonly RowAction<Row>[];
  /** Enter or a click on a row. */
  open: (row: Row) => void;
  /** Answers whether the rows are gone; it has asked before. */
  remove: (rows: readonly Row[]) => Promise<boolean>;
  /** The workbook and the printed list. */
  report: {
    titleKey: string;
    /** The name of the sheet, and of its file. */
    name: string;
    fields: readonly (keyof Row & string)[];
  };
  print: (table: WrittenTable) => void;
  /** Under this name the window remembers whether the list shows notes. */
  notesKey: string;
}
