import { Component, computed, inject, input, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { stampOf, today, type Day } from '../../../books/core/days.ts';
import { DayInput } from '../core/look/day-input.ts';
import { CommonService, firstNames } from '../core/services/common.ts';
import { earliestDay, pastDay } from '../forms/services/first-date.ts';
import { RecordDesk } from '../forms/services/record-desk.ts';
import { byName, noteOf, TypedPage } from '../forms/typed-page.ts';
import type { TypedRows } from '../forms/typed-table.ts';
import { AskedSlice } from '../lists/asked-slice.ts';
import { ListDesk } from '../lists/list-desk.ts';
import type { ShelfRow, ShelfWork } from './shelf-work.ts';

const namesOf = (entries: readonly { row: ShelfRow }[]) => ({ list: firstNames(entries.map(({ row }) => row.name)) });

/** Counts what is on the shelves, or writes down what was lost, on one day. */
@Component({
  selector: 'app-shelf-page',
  imports: [DayInput, TranslocoPipe, TypedPage],
  template: `
    <app-typed-page
      [titleKey]="work().titleKey"
      [hintKey]="work().hintKey"
      [emptyKey]="work().emptyKey"
      [saveKey]="work().saveKey"
      [rows]="rows()"
      [columns]="columns()"
      [problems]="problems()"
      [(typed)]="typed"
      [count]="entries().length"
      [isThere]="!!asked.slice()"
      [store]="store"
      (leave)="leave()"
    >
      <app-day-input
        required
        [label]="'DATE' | transloco"
        [earliest]="firstDay()"
        [fitting]="past"
        [value]="day()"
        (valueChange)="day.set($event!)"
      />
    </app-typed-page>
  `,
  styles: `
    :host {
      display: contents;
    }
    app-day-input {
      width: 160px;
    }
  `,
})
export class ShelfPage {
  readonly work = input.required<ShelfWork>();

  private readonly common = inject(CommonService);
  private readonly desk = inject(RecordDesk);
  private readonly lists = inject(ListDesk);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);
  private readonly say = (key: string, of?: object): string => this.texts.translate<string>(key, of);

  protected readonly firstDay = computed(() => earliestDay(this.desk.office()));
  protected readonly past = (day: Day): Day => pastDay(day, this.desk.office());
  protected readonly day = signal<Day>(this.past(today()));
  protected readonly asked = new AskedSlice(
    () => ({ day: this.day() }),
    (desk, asked) => desk.ask('shelves', asked),
  );
  protected readonly columns = computed(() => this.work().columns(this.say));
  protected readonly rows = computed<ShelfRow[]>(() => {
    const office = this.desk.office();
    const rows = (this.asked.slice() ?? []).flatMap(({ product, qty, isRecorded }) => {
      const stored = office.row('product', product);
      if (!stored) return [];
      const closedKey = isRecorded ? 'ALREADY_RECORDED' : this.work().closedKey?.(qty);
      return [{ key: product, name: stored.productName, note: noteOf(stored), qty, isRecorded, closedKey }];
    });
    return byName(rows);
  });

  protected readonly typed = signal<TypedRows>(new Map());
  protected readonly entries = computed(() => {
    const { field } = this.work();
    return this.rows().flatMap((row) => {
      const typed = this.typed().get(row.key);
      const amount = typed?.[field];
      const isEntered = field === 'counted' ? typeof amount === 'number' : !!amount;
      return isEntered ? [{ row, typed: typed! }] : [];
    });
  });
  /** Mistakes are named when somebody wants to save, and go as soon as they are mended. */
  private readonly isChecked = signal(false);
  protected readonly problems = computed(() => {
    const found = new Map<string, string>();
    for (const { row, typed } of this.isChecked() ? this.entries() : []) {
      const problem = row.closedKey ?? this.work().problemOf(row, typed);
      if (problem) found.set(row.key, problem);
    }
    return found;
  });

  /** Stores the entries if nothing is wrong with them. */
  protected readonly store = async (): Promise<boolean | void> => {
    // The day may have been changed a moment ago, and the rows still be those of the other one.
    this.asked.slice.set(await this.lists.ask('shelves', { day: this.day() }));
    this.isChecked.set(true);
    const recorded = this.entries().filter(({ row }) => row.isRecorded);
    if (recorded.length) await this.common.showAlert([namesOf(recorded)], this.say('ALREADY_RECORDED'));
    else if (this.entries().length && !this.problems().size && (await this.isMeant())) return this.send();
  };

  private async send(): Promise<boolean> {
    const date = stampOf(this.day());
    const forms = this.entries().map(({ row, typed }) => ({
      product: row.key,
      date,
      ...this.work().formOf(typed, this.say),
    }));
    const saved = await this.desk.save('counts', forms);
    const { doneKey, next } = this.work();
    if (!this.common.processResponse(saved, { key: doneKey, of: { count: forms.length } })) return false;
    this.typed.set(new Map());
    this.isChecked.set(false);
    if (next && !this.router.currentNavigation()) void this.router.navigateByUrl(next);
    return !!next;
  }

  /** Who counts nothing of a product that should be there may have meant not to count it. */
  private async isMeant(): Promise<boolean> {
    const empty = this.entries().filter(({ row, typed }) => typed['counted'] === 0 && row.qty);
    if (!empty.length) return true;
    return this.common.openConfirm({
      title: this.say('COUNTED_NONE', { count: empty.length }),
      text: [namesOf(empty)],
      confirmButtonText: this.say('SAVE_COUNTS', { count: this.entries().length }),
    });
  }

  protected leave = () => void this.router.navigateByUrl('/inventory/inventory-status');
}
