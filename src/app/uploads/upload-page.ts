/*
 * Takes a list of customers, products or suppliers, from a spreadsheet or typed into blank rows,
 * through a review and then saves it. `take` reads the file and `review` puts its rows into
 * `uploaded`; what is typed stays apart in `typed`, by row id, and is laid over the file's cells
 * only in computed signals. The problems, the count and the rows to save all follow from these two
 * and the stored books. A null in `uploaded` means that no review is open, and a successful
 * `store` sets it back to that.
 */
import { Component, computed, effect, inject, input, signal, viewChild } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import {
  changedCells,
  columnsOf,
  lacksCost,
  nameOf,
  problemFinder,
  storedRows,
  type Cells,
  type RowProblem,
  type UploadKind,
  type UploadRow,
} from '../../../books/records/uploaded-rows.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import { decimalMarkOf, numberText } from '../../../books/core/money/money-text.ts';
import { currencySigns } from '../../../books/core/settings/countries.ts';
import { Icon } from '../core/look/icon.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { amountFromText } from '../core/look/typed-amount.ts';
import { sameScreen } from '../core/same-screen.ts';
import { saveFile } from '../core/save-file.ts';
import { Dialogs, firstNames } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { Records } from '../forms/services/records.ts';
import { TypedPage } from '../forms/typed-page.ts';
import type { TypedColumn, TypedRow, TypedRows } from '../forms/typed-table.ts';
import { UnsavedEntries } from '../forms/unsaved-entries.ts';
import type { DecimalMark } from './decimal-mark.ts';
import type { Format } from './sheet-file.ts';

/** A row as it is in the review. */
interface EnteredRow extends UploadRow {
  id: string;
  /** The record that it updates, as it was when the file was read. */
  before?: Cells;
  /** The cells that differ from it: only they are saved. Other devices may change the record during the review. */
  changes: Cells;
}

interface ReviewRow extends TypedRow {
  row: EnteredRow;
  /** The text in the place of a number, which the problem's text quotes. */
  unread: string;
}

const ready = 15;
const countsStock = { address: '/settings/inventory', titleKey: 'COUNT_STOCK' };

const words = {
  customer: {
    address: '/batch-upload/client',
    titleKey: 'CUSTOMERS',
    file: 'clients',
    newKey: 'CREATE_NEW_CLIENTS',
    updateKey: 'UPDATE_EXISTING_CLIENTS',
    savedKey: 'CLIENT_SAVED_SUCCESS',
    noteKey: 'NOTE_INVALID_CLIENT_ENTRIES',
  },
  product: {
    address: '/batch-upload/product',
    titleKey: 'PRODUCTS',
    file: 'products',
    newKey: 'CREATE_NEW_PRODUCTS',
    updateKey: 'UPDATE_EXISTING_PRODUCTS',
    savedKey: 'PRODUCT_ADDED_SUCCESS',
    noteKey: 'NOTE_INVALID_PRODUCT_ENTRIES',
  },
  supplier: {
    address: '/batch-upload/supplier',
    titleKey: 'SUPPLIERS',
    file: 'suppliers',
    newKey: 'CREATE_NEW_SUPPLIER',
    updateKey: 'UPDATE_EXISTING_SUPPLIER',
    savedKey: 'SUPPLIER_SAVED_SUCCESS',
    noteKey: 'NOTE_INVALID_SUPPLIER_ENTRIES',
  },
} satisfies Record<UploadKind, object>;

/** A whole list of customers, suppliers or products from a spreadsheet, seen and mended before it is stored. */
@Component({
  selector: 'app-batch-upload',
  imports: [Icon, LoadingBtn, RouterLink, TranslocoPipe, TypedPage],
  templateUrl: './upload-page.html',
  styleUrl: './upload-page.css',
})
export class BatchUploadComponent {
  readonly kind = input.required<UploadKind>();

  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);
  private readonly unsaved = inject(UnsavedEntries);

  private readonly page = viewChild<TypedPage<ReviewRow>>(TypedPage);
  private visited = -1;

  protected readonly kinds = Object.values(words);
  protected readonly formats: readonly Format[] = ['XLSX', 'XLS', 'CSV'];
  protected readonly words = computed(() => words[this.kind()]);
  /** Whether the file changes what there is, or brings what is new. */
  protected readonly isUpdate = signal(false);
  protected readonly isReading = signal(false);
  protected readonly isOver = signal(false);
  protected readonly refusal = signal('');

  /** The rows as the file has them; null outside the review. */
  protected readonly uploaded = signal<readonly EnteredRow[] | null>(null);
  protected readonly typed = signal<TypedRows>(new Map());

  /**
   * The functions in a column run later than this computation, so `found` isn't among the signals
   * it depends on, and a typed letter doesn't build the columns anew. A text column in the first
   * place gets the width 0.
   */
  protected readonly columns = computed<TypedColumn<ReviewRow>[]>(() =>
    columnsOf(this.kind(), false).map(({ field, titleKey, places, isSided }, place) => ({
      field,
      titleKey,
      width: places ? 100 : place && this.widthOf(field),
      kind: places ? 'amount' : 'text',
      decimals: places && places !== 'quantityRoundOff' ? 2 : 0,
      isSigned: isSided,
      // Text in the place of a number can't be shown as an amount, so the cell stays empty and
      // `unread` carries the text.
      value: ({ row: { cells } }) => {
        const cell = cells[field];
        return places && typeof cell === 'string' ? null : (cell ?? null);
      },
      isWrong: ({ key }) => this.found().get(key)?.field === field,
    })),
  );
  /** As wide as what the file says there, so that as much as can be is in sight beside the names. */
  private widthOf(field: string): number {
    const texts = (this.uploaded() ?? []).map(({ cells }) => String(cells[field] ?? ''));
    // Ten letters come to 130, four to the least width, 100, and seventeen to the most, 190.
    // Without rows `longest` is -Infinity, but then `isTypedHere` holds and the result is 152.
    const longest = Math.max(...texts.map(({ length }) => length));
    return this.isTypedHere() ? 152 : Math.min(Math.max(100, longest * 9 + 40), 190);
  }
  private readonly isTypedHere = computed(() => !this.uploaded()?.some(({ cells }) => nameOf(this.kind(), cells)));

  protected readonly rows = computed<ReviewRow[]>(() => {
    const rows = this.uploaded() ?? [];
    const nameIn = ({ cells }: UploadRow) => nameOf(this.kind(), cells).toLowerCase();
    const named = Map.groupBy(rows, nameIn);
    // Rows without a name don't count as repeated, or all the blank ones would carry the warning.
    const isRepeated = (row: UploadRow) => !!nameIn(row) && named.get(nameIn(row))!.length > 1;
    const unreadIn = ({ id, cells }: EnteredRow) => String(cells[this.found().get(id)?.field ?? ''] ?? '');
    return rows.map((row, place) => ({
      key: row.id,
      name: String(place + 1),
      words: nameOf(this.kind(), row.cells),
      row,
      // Read when it is displayed: a row can have two wrong numbers, of which one was corrected.
      get unread() {
        // As only this getter reads `found`, `rows` doesn't depend on it and keeps its objects
        // while cells are typed.
        return unreadIn(row);
      },
      warningKey: isRepeated(row)
        ? 'ROW_STANDS_TWICE'
        : lacksCost(row.changes, row.before)
          ? 'STOCK_WITHOUT_COST'
          : undefined,
    }));
  });
  private readonly stored = computed(() => storedRows(this.kind(), this.records.office()));

  private withChanges(row: Omit<EnteredRow, 'changes'>): EnteredRow {
    const { settings } = this.records.office();
    return { ...row, changes: changedCells(this.kind(), row.cells, row.before, settings) };
  }

  /**
   * Built from the rows as uploaded, not from what is typed, so it is kept from one letter to the
   * next. Rows with typed cells are put to the same finder.
   */
  private readonly problemOf = computed(() =>
    problemFinder({ kind: this.kind(), rows: this.uploaded() ?? [] }, this.isUpdate(), this.stored()),
  );
  /** Whether a save would store the row: as a new record, or because it changes its record. */
  private readonly isStored = computed(() => {
    // An update needs at least one changed cell and a new row a name, which keeps unchanged
    // records and blank rows out of the save.
    const [kind, isUpdate, problemOf] = [this.kind(), this.isUpdate(), this.problemOf()];
    return (row: EnteredRow): boolean =>
      !problemOf(row) && (isUpdate ? Object.keys(row.changes).length > 0 : !!nameOf(kind, row.cells));
  });

  /** What the file comes to. It is worked out once, as each letter changes one row of thousands. */
  private readonly brought = computed(() => {
    const rows = this.uploaded() ?? [];
    const problems = rows.map((row) => [row.id, this.problemOf()(row)] as const);
    return {
      rows: new Map(rows.map((row) => [row.id, row])),
      problems: new Map(problems.filter((problem): problem is [string, RowProblem] => !!problem[1])),
      count: rows.filter(this.isStored()).length,
    };
  });
  /** The rows in which something was typed, as they are now. */
  private readonly touched = computed(() => {
    const { rows } = this.brought();
    // `remove` leaves the typed cells of its row in `typed`, so keys without a row are dropped
    // here; the lookup below relies on it.
    const there = [...this.typed()].filter(([key]) => rows.has(key));
    return new Map(
      there.map(([key, typed]) => {
        const row = rows.get(key)!;
        // Typed cells win over the file's. The changes have to be worked out again with them,
        // because they are what is saved.
        return [key, this.withChanges({ ...row, cells: { ...row.cells, ...typed } as Cells })];
      }),
    );
  });
  /** The problem of each row that can't be saved. */
  private readonly found = computed(() => {
    // A copy, because the loop sets and deletes entries, while the map in `brought` is kept for
    // the next letter.
    const problems = new Map(this.brought().problems);
    for (const [key, row] of this.touched()) {
      const problem = this.problemOf()(row);
      if (problem) problems.set(key, problem);
      else problems.delete(key);
    }
    return problems;
  });
  protected readonly problems = computed(() => new Map([...this.found()].map(([key, { textKey }]) => [key, textKey])));
  protected readonly count = computed(() => {
    const { rows, count } = this.brought();
    const countOf = (row: EnteredRow) => Number(this.isStored()(row));
    // Only touched rows are counted again, each against its state in the file. If `brought` counts
    // 200, two of them get wrong numbers and one blank row gets a name without a problem, this
    // gives 200 - 2 + 1 = 199.
    return count + sumOf([...this.touched()], ([key, row]) => countOf(row) - countOf(rows.get(key)!));
  });
  private readonly toSave = computed(() =>
    (this.uploaded() ?? []).map((row) => this.touched().get(row.id) ?? row).filter(this.isStored()),
  );

  protected choose(isUpdate: boolean): void {
    this.isUpdate.set(isUpdate);
    this.refusal.set('');
  }

  /** New ones can be typed here as well. */
  protected begin(): void {
    // Has to come before `review`, which looks at `isUpdate` and would add no blank rows after an
    // update.
    this.choose(false);
    this.review([]);
  }

  private review(rows: readonly UploadRow[]): void {
    // New rows are filled up to `ready`: 4 rows from a file get 11 blank ones after them, 20 get
    // none.
    const blank = Array.from({ length: this.isUpdate() ? 0 : Math.max(0, ready - rows.length) }, () => ({ cells: {} }));
    const stored = new Map<string | undefined, Cells>(
      this.isUpdate() ? this.stored().map(({ key, cells }) => [key, cells]) : [],
    );
    // What was typed belongs to the ids of the former review and `visited` to its order of rows,
    // so neither may outlive it.
    this.typed.set(new Map());
    this.visited = -1;
    this.uploaded.set(
      [...rows, ...blank].map((row: UploadRow) => this.newRow({ ...row, before: stored.get(row.key) })),
    );
  }

  private newRow = (row: Pick<EnteredRow, 'key' | 'cells' | 'before'>): EnteredRow =>
    this.withChanges({ ...row, id: crypto.randomUUID() });

  protected async take(file: File | undefined): Promise<void> {
    this.isOver.set(false);
    // A second file that comes while one is being read is dropped, so that two readings can't both
    // fill the review.
    if (!file || this.isReading()) return;
    this.isReading.set(true);
    this.refusal.set('');
    const isStillHere = sameScreen(this.router);
    const { mostRows, readSheet, Unusable } = await import('./sheet-file.ts');
    try {
      const { settings } = this.records.office();
      const bytes = new Uint8Array(await file.arrayBuffer());
      const asked = {
        kind: this.kind(),
        isUpdate: this.isUpdate(),
        usualMark: decimalMarkOf(settings),
        currency: currencySigns(settings),
        dayFormat: settings.dateFormat === 1 ? 'm/d/yyyy' : 'dd/mm/yyyy',
      } as const;
      let rows = readSheet(bytes, file.name, asked);
      if (!isStillHere()) return;
      // The first reading can't settle the decimal mark of such a file. It is read again with the
      // mark that was chosen; without a choice no review opens.
      if (rows.unclear) {
        const mark = await this.askForMark(rows.unclear, asked.currency);
        if (!mark) return;
        rows = readSheet(bytes, file.name, { ...asked, mark });
      }
      if (this.isUpdate() && !rows.length) throw new Unusable('ENTER_VALID_DATA');
      this.review(rows);
    } catch (error) {
      // An `Unusable` brings its own text key and the values for it; whatever else goes wrong is
      // told as a file that can't be read.
      const { message, of } = error instanceof Unusable ? error : new Unusable('FILE_CANNOT_BE_READ');
      this.refusal.set(this.texts.translate(message, { rows: mostRows, ...of }));
    } finally {
      // Runs after the early returns, too, or the page would take no further file.
      this.isReading.set(false);
    }
  }

  /** Asks for the decimal mark of a file in which 1,250 can be a thousand or little more than one. */
  private askForMark(figure: string, currency: readonly string[]): Promise<DecimalMark | undefined> {
    const { settings } = this.records.office();
    // Each button shows the figure as its mark would have it read: "1,250" is 1250 if the decimal
    // mark is a point, and 1.25 if it is a comma. The answer is the mark, not the number.
    return this.dialogs.ask({
      title: this.texts.translate('FIGURE_IS_UNCLEAR', { figure }),
      body: [this.texts.translate('FIGURE_IS_UNCLEAR_TXT')],
      buttons: (['.', ','] as const).map((mark) => ({
        text: numberText(amountFromText(figure, mark, currency)!, settings, 2),
        result: mark,
      })),
    });
  }

  protected async download(format: Format): Promise<void> {
    this.refusal.set('');
    const { Unusable, writeSheet } = await import('./sheet-file.ts');
    const stored = this.isUpdate() ? this.stored().filter(({ isLive }) => isLive) : undefined;
    try {
      const bytes = writeSheet(this.kind(), format, stored, decimalMarkOf(this.records.office().settings));
      saveFile(bytes, `${this.words().file}.${format.toLowerCase()}`);
    } catch (error) {
      // Only the message of an `Unusable` is used as a text key; other errors go on to the caller.
      if (!(error instanceof Unusable)) throw error;
      this.refusal.set(this.texts.translate(error.message));
    }
  }

  constructor() {
    // The map of problems is made anew with each letter, but its size often stays the same. An
    // equal number doesn't run the effect again, so the remarks end only when the number of wrong
    // rows changes.
    const wrong = computed(() => this.problems().size);
    // Some were corrected since they were counted.
    effect(() => {
      wrong();
      this.notices.endRemarks();
    });
  }

  /** To the next row that is wrong, and from the last one back to the first. */
  protected goToProblem(): void {
    const isWrong = ({ key }: ReviewRow) => this.problems().has(key);
    // With wrong rows at places 2 and 7, repeated calls go to 2, to 7 and to 2 again. At least one
    // row has to be wrong: otherwise both searches give -1 and there is no row to focus.
    const next = this.rows().findIndex((row, place) => place > this.visited && isWrong(row));
    this.visited = next < 0 ? this.rows().findIndex(isWrong) : next;
    const row = this.rows()[this.visited];
    this.page()?.focus(row.key, this.found().get(row.key)!.field);
  }

  protected addRow(): void {
    this.uploaded.update((rows) => [...(rows ?? []), this.newRow({ cells: {} })]);
  }

  protected remove(key: string): void {
    const rows = this.uploaded()!.filter(({ id }) => id !== key);
    this.uploaded.set(rows.length ? rows : null);
  }

  protected clear(): void {
    this.review([]);
  }

  protected async leave(): Promise<void> {
    if (await this.unsaved.mayLeave()) this.uploaded.set(null);
  }

  /**
   * An arrow function in a field, so that it keeps `this` when it is passed on as a value. It
   * gives true only once the rows are saved.
   */
  protected readonly store = async (): Promise<boolean> => {
    const wrong = this.problems().size;
    // New rows all have to be right, but an update may go without its wrong ones after a question:
    // with 3 wrong of 40 it names 37 and 3. The 37 include rows without changes, which `toSave`
    // still leaves out.
    if (wrong && !(this.isUpdate() && (await this.isMeant(this.rows().length - wrong, wrong)))) {
      if (!this.isUpdate()) {
        this.notices.remark('ROWS_TO_MEND', { count: wrong }, 'error');
        this.goToProblem();
      }
      return false;
    }
    // The books may have changed during the question.
    const entered = this.toSave();
    if (!(await this.isComplete(entered))) return false;
    const rows = entered.map(({ key, changes }) => ({ key, cells: changes }));
    const saved = await this.records.save('uploaded', { kind: this.kind(), rows });
    const isStored = this.notices.outcome(saved, { key: this.words().savedKey, of: { count: rows.length } });
    if (!isStored) return false;
    this.uploaded.set(null);
    const hasStock = rows.some(({ cells }) => Number(cells['openingStockQty']) > 0);
    if (hasStock && !this.records.office().settings.inventoryEnable)
      this.notices.warn('STOCK_WAITS_TO_BE_COUNTED', true, {}, [countsStock]);
    return true;
  };

  /** Asks about rows that can be saved, but are probably mistakes: nobody notices them among hundreds. */
  private async isComplete(rows: readonly EnteredRow[]): Promise<boolean> {
    // Looks at the changes, not at all cells: in an update a name that stays as it was isn't
    // compared here.
    const nameIn = ({ changes }: EnteredRow) => nameOf(this.kind(), changes);
    const named = Map.groupBy(rows, (row) => nameIn(row).toLowerCase());
    // The second row stands for each repeated name: "Oil", "oil" and "OIL" give one entry. Rows
    // without a name share a group, which is skipped.
    const twice = [...named].flatMap(([name, same]) => (name && same.length > 1 ? [same[1]] : []));
    const worthless = rows.filter(({ changes, before }) => lacksCost(changes, before));
    if (!twice.length && !worthless.length) return true;
    // One of the two lists has an entry, as the return above took the case of none. Repeated names
    // go first, here and in the choice of the column to focus.
    const { id } = twice[0] ?? worthless[0];
    const say = (text: string, of?: object) => this.texts.translate<string>(text, of);
    const isMeant = await this.dialogs.confirm({
      title: say('WARNING'),
      text: [
        ...(twice.length ? [say('NAMES_STAND_TWICE'), { list: firstNames(twice.map(nameIn)) }] : []),
        ...(worthless.length ? [say('STOCK_IS_WORTH_NOTHING', { count: worthless.length })] : []),
      ],
      confirmButtonText: say('SAVE_ANYWAY'),
    });
    if (!isMeant) this.page()?.focus(id, twice.length ? this.columns()[0].field : 'openingStockRate');
    return isMeant;
  }

  /** Of changes those that can be applied may go alone. */
  private isMeant(valid: number, invalid: number): Promise<boolean> {
    const say = (key: string) => this.texts.translate<string>(key);
    return this.dialogs.confirm({
      title: say('ALERT'),
      text: [`${say('VALID_ENTRIES')}: ${valid}`, `${say('INVALID_ENTRIES')}: ${invalid}`, say(this.words().noteKey)],
      confirmButtonText: say('OK'),
    });
  }
}
