import { Component, computed, effect, inject, input, signal, viewChild } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import {
  changedCells,
  columnsOf,
  lacksCost,
  nameOf,
  problemFinder,
  storedRows,
  type Cells,
  type UploadKind,
  type UploadRow,
} from '../../../books/records/uploaded-rows.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import { currencySigns } from '../../../books/core/settings/countries.ts';
import { Icon } from '../core/look/icon.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { saveFile } from '../core/save-file.ts';
import { Dialogs, firstNames } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { Records } from '../forms/services/records.ts';
import { TypedPage } from '../forms/typed-page.ts';
import type { Typed, TypedColumn, TypedRow, TypedRows } from '../forms/typed-table.ts';
import { UnsavedEntries } from '../forms/unsaved-entries.ts';
import type { Format } from './sheet-file.ts';

interface ReviewRow extends TypedRow {
  row: UploadRow;
  /** What stands where a figure should. */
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

  /** What is reviewed; null as long as there is nothing to review. */
  protected readonly uploaded = signal<readonly (UploadRow & { id: string })[] | null>(null);
  protected readonly typed = signal<TypedRows>(new Map());

  protected readonly columns = computed<TypedColumn<ReviewRow>[]>(() =>
    columnsOf(this.kind(), false).map(({ field, titleKey, places, isSided }, place) => ({
      field,
      titleKey,
      width: places ? 100 : place && this.widthOf(field),
      kind: places ? 'amount' : 'text',
      decimals: places && places !== 'quantityRoundOff' ? 2 : 0,
      isSigned: isSided,
      value: ({ row: { cells } }) => {
        const cell = cells[field];
        return places && typeof cell === 'string' ? null : (cell ?? null);
      },
      isWrong: ({ row: { cells } }, typed) =>
        places
          ? typed[field] === undefined && typeof cells[field] === 'string'
          : !place && !this.hasUnread(cells, typed),
    })),
  );
  /** As wide as what the file says there, so that as much as can be is in sight beside the names. */
  private widthOf(field: string): number {
    const texts = (this.uploaded() ?? []).map(({ cells }) => String(cells[field] ?? ''));
    const longest = Math.max(...texts.map(({ length }) => length));
    return this.isTypedHere() ? 152 : Math.min(Math.max(100, longest * 9 + 40), 190);
  }
  private readonly isTypedHere = computed(() => !this.uploaded()?.some(({ cells }) => nameOf(this.kind(), cells)));
  private hasUnread = (cells: Cells, typed: Typed) =>
    this.figures().some(({ field }) => typed[field] === undefined && typeof cells[field] === 'string');

  private readonly figures = computed(() => columnsOf(this.kind(), false).filter(({ places }) => places));

  protected readonly rows = computed<ReviewRow[]>(() => {
    const rows = this.uploaded() ?? [];
    const nameIn = ({ cells }: UploadRow) => nameOf(this.kind(), cells).toLowerCase();
    const named = Map.groupBy(rows, nameIn);
    const isRepeated = (row: UploadRow) => !!nameIn(row) && named.get(nameIn(row))!.length > 1;
    return rows.map((row, place) => {
      const unread = this.figures().find(({ field }) => typeof row.cells[field] === 'string');
      return {
        key: row.id,
        name: String(place + 1),
        words: nameOf(this.kind(), row.cells),
        row,
        unread: unread ? String(row.cells[unread.field]) : '',
        warningKey: isRepeated(row)
          ? 'ROW_STANDS_TWICE'
          : lacksCost(this.changedIn()(row), this.before().get(row.key))
            ? 'STOCK_WITHOUT_COST'
            : undefined,
      };
    });
  });
  private readonly stored = computed(() => storedRows(this.kind(), this.records.office()));

  private readonly before = computed(
    () => new Map<string | undefined, Cells>(this.isUpdate() ? this.stored().map((row) => [row.key, row.cells]) : []),
  );
  /** What a row says else than its record. */
  private readonly changedIn = computed(() => {
    const [kind, stored, { settings }] = [this.kind(), this.before(), this.records.office()];
    const known = new WeakMap<UploadRow, Cells>();
    return (row: UploadRow): Cells => {
      const cells = known.get(row) ?? changedCells(kind, row.cells, stored.get(row.key) ?? {}, settings);
      known.set(row, cells);
      return cells;
    };
  });
  private readonly problemOf = computed(() =>
    problemFinder({ kind: this.kind(), rows: this.uploaded() ?? [] }, this.isUpdate(), this.stored()),
  );
  /** Whether a save would store it: as a new record, or because it says something else than its own. */
  private readonly isStored = computed(() => {
    const [kind, isUpdate, changedIn, problemOf] = [this.kind(), this.isUpdate(), this.changedIn(), this.problemOf()];
    return (row: UploadRow): boolean =>
      !problemOf(row) && (isUpdate ? Object.keys(changedIn(row)).length > 0 : !!nameOf(kind, row.cells));
  });

  /** Each letter changes one row of thousands: what the others come to is what the file has brought. */
  private readonly brought = computed(() => {
    const rows = this.uploaded() ?? [];
    const problems = rows.map((row) => [row.id, this.problemOf()(row)] as const);
    return {
      rows: new Map(rows.map((row) => [row.id, row])),
      problems: new Map(problems.filter((problem): problem is [string, string] => !!problem[1])),
      count: rows.filter(this.isStored()).length,
    };
  });
  /** The rows in which something was typed, as they stand now. */
  private readonly touched = computed(() => {
    const { rows } = this.brought();
    const there = [...this.typed()].filter(([key]) => rows.has(key));
    return new Map(
      there.map(([key, typed]) => {
        const row = rows.get(key)!;
        return [key, { ...row, cells: { ...row.cells, ...typed } as Cells }];
      }),
    );
  });
  protected readonly problems = computed(() => {
    const problems = new Map(this.brought().problems);
    for (const [key, row] of this.touched()) {
      const problem = this.problemOf()(row);
      if (problem) problems.set(key, problem);
      else problems.delete(key);
    }
    return problems;
  });
  protected readonly count = computed(() => {
    const { rows, count } = this.brought();
    const countOf = (row: UploadRow) => Number(this.isStored()(row));
    return count + sumOf([...this.touched()], ([key, row]) => countOf(row) - countOf(rows.get(key)!));
  });
  /** All as it stands in the table now. */
  private readonly entered = computed(() => (this.uploaded() ?? []).map((row) => this.touched().get(row.id) ?? row));
  /** What a save stores: new records, or of those that there are only what is different. */
  private readonly changes = computed<UploadRow[]>(() =>
    this.entered()
      .filter(this.isStored())
      .map((row) => ({ key: row.key, cells: this.changedIn()(row) })),
  );

  protected choose(isUpdate: boolean): void {
    this.isUpdate.set(isUpdate);
    this.refusal.set('');
  }

  /** New ones can be typed here as well. */
  protected begin(): void {
    this.choose(false);
    this.review([]);
  }

  private review(rows: readonly UploadRow[]): void {
    const blank = Array.from({ length: this.isUpdate() ? 0 : Math.max(0, ready - rows.length) }, () => ({ cells: {} }));
    this.typed.set(new Map());
    this.visited = -1;
    this.uploaded.set([...rows, ...blank].map((row) => ({ ...row, id: crypto.randomUUID() })));
  }

  protected async take(file: File | undefined): Promise<void> {
    this.isOver.set(false);
    if (!file || this.isReading()) return;
    this.isReading.set(true);
    this.refusal.set('');
    const { mostRows, readSheet, Unusable } = await import('./sheet-file.ts');
    try {
      const { settings } = this.records.office();
      const { currencyFormat, dateFormat } = settings;
      const usualMark = [0, 1].includes(currencyFormat) ? '.' : ',';
      const dayFormat = dateFormat === 1 ? 'm/d/yyyy' : 'dd/mm/yyyy';
      const bytes = new Uint8Array(await file.arrayBuffer());
      const currency = currencySigns(settings);
      const asked = { kind: this.kind(), isUpdate: this.isUpdate(), usualMark, currency, dayFormat } as const;
      const rows = readSheet(bytes, file.name, asked);
      if (this.isUpdate() && !rows.length) throw new Unusable('ENTER_VALID_DATA');
      this.review(rows);
    } catch (error) {
      const key = error instanceof Unusable ? error.message : 'FILE_CANNOT_BE_READ';
      this.refusal.set(this.texts.translate(key, { rows: mostRows }));
    } finally {
      this.isReading.set(false);
    }
  }

  protected async download(format: Format): Promise<void> {
    this.refusal.set('');
    const { Unusable, writeSheet } = await import('./sheet-file.ts');
    const stored = this.isUpdate() ? this.stored().filter(({ isLive }) => isLive) : undefined;
    try {
      saveFile(writeSheet(this.kind(), format, stored), `${this.words().file}.${format.toLowerCase()}`);
    } catch (error) {
      if (!(error instanceof Unusable)) throw error;
      this.refusal.set(this.texts.translate(error.message));
    }
  }

  constructor() {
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
    const next = this.rows().findIndex((row, place) => place > this.visited && isWrong(row));
    this.visited = next < 0 ? this.rows().findIndex(isWrong) : next;
    const row = this.rows()[this.visited];
    const column = this.columns().find(({ isWrong }) => isWrong!(row, this.typed().get(row.key) ?? {}));
    this.page()?.focus(row.key, (column ?? this.columns()[0]).field);
  }

  protected addRow(): void {
    this.uploaded.update((rows) => [...(rows ?? []), { cells: {}, id: crypto.randomUUID() }]);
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

  protected readonly store = async (): Promise<boolean> => {
    const wrong = this.problems().size;
    if (wrong && !(this.isUpdate() && (await this.isMeant(this.rows().length - wrong, wrong)))) {
      if (!this.isUpdate()) {
        this.notices.remark('ROWS_TO_MEND', { count: wrong }, 'error');
        this.goToProblem();
      }
      return false;
    }
    // The books may have changed while it was asked.
    const rows = this.changes();
    if (!(await this.isComplete(rows))) return false;
    const saved = await this.records.save('uploaded', { kind: this.kind(), rows });
    const isStored = this.notices.outcome(saved, { key: this.words().savedKey, of: { count: rows.length } });
    if (!isStored) return false;
    this.uploaded.set(null);
    const hasStock = rows.some(({ cells }) => Number(cells['openingStockQty']) > 0);
    if (hasStock && !this.records.office().settings.inventoryEnable)
      this.notices.warn('STOCK_WAITS_TO_BE_COUNTED', true, {}, [countsStock]);
    return true;
  };

  /** What can be stored as it stands, and was hardly meant so: among hundreds of rows nobody notices it. */
  private async isComplete(rows: readonly UploadRow[]): Promise<boolean> {
    const nameIn = ({ cells }: UploadRow) => nameOf(this.kind(), cells);
    const named = Map.groupBy(rows, (row) => nameIn(row).toLowerCase());
    const twice = [...named].flatMap(([name, same]) => (name && same.length > 1 ? [same[1]] : []));
    const worthless = rows.filter(({ key, cells }) => lacksCost(cells, this.before().get(key)));
    if (!twice.length && !worthless.length) return true;
    const { cells: unfinished } = twice[0] ?? worthless[0];
    const { id } = this.entered().find((row) => this.changedIn()(row) === unfinished)!;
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
