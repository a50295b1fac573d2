import type { FilterControls } from '../../../books/core/tables/filter-controls.ts';
import type { ListName, RowOf } from '../../../books/lists/lists.ts';
import type { Query } from '../../../books/lists/prepared-list.ts';
import type { EntityStore, SingletonStore } from '../../../protocol/entities.ts';
import type { IconName } from '../core/look/icons.ts';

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

/** A screen beside this one, with another part of the same things. */
export interface Tab {
  titleKey: string;
  /** What a user has called it stands instead. */
  title?: string;
  address: string;
  /** Nothing is there before the organisation has such settings. */
  needs?: SingletonStore;
}

/** What makes one list differ from the others. */
export interface ListScreen<Name extends ListName = ListName, Row = RowOf<Name>> {
  list: Name;
  /** The part of the list that belongs here, and what it is about, such as an account. */
  part?: string;
  of?: string;
  tabs?: readonly Tab[];
  titleKey: string;
  /** Names what can be searched for. */
  searchKey: string;
  controls?: FilterControls;
  /** Without a wish the newest come first. */
  firstSort?: Query['sort'];
  /** The address of the form for a new record, and what its button says. */
  create?: { address: string; titleKey: string };
  /** Something that is done with all rows that are ticked or, without ticks, with all that are found. */
  handles?: { titleKey: string; icon: IconName; run: (keys: readonly string[]) => Promise<void> };
  /** Of an empty list: what belongs here, and how to begin. */
  emptyTitleKey: string;
  emptyTextKey: string;
  /** What people look for here and find elsewhere. */
  seeAlso?: { address: string; titleKey: string };
  /** Where a whole list of them is brought in from a spreadsheet. */
  upload?: string;
  /** Where its records come from, when it has no form for new ones. */
  source?: { address: string; titleKey: string };
  emptyIcon?: IconName;
  actions: readonly RowAction<Row>[];
  /** Enter or a click on a row. */
  open: (row: Row) => void;
  /** Where its rows lie, for whoever deletes them, and why some of them cannot go. */
  deletes?: { stores: readonly EntityStore[]; refusalKey?: string };
  /** The same for rows that go in a way of their own: answers whether they are gone, and has asked before. */
  remove?: (rows: readonly Row[]) => Promise<boolean>;
  /** The same where they go one by one: none can be ticked for that. */
  removeOne?: (row: Row) => Promise<boolean>;
  /** The workbook and the printed list; without fields it has all columns. */
  report: {
    titleKey: string;
    /** The name of the sheet, and of its file if that has none of its own. */
    name: string;
    file?: string;
    fields?: readonly (keyof Row & string)[];
    /** On paper, too, its rows are numbered. */
    isNumbered?: true;
  };
  /** Under this name the window remembers whether the list shows notes; without one it has none. */
  notesKey?: string;
  /** What they are, where they are no notes. */
  notesTitleKey?: string;
}
