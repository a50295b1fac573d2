/*
 * Lets people type a table of counts or losses for one day and stores it. The `work` input
 * supplies the columns, the checks and the form, so the page itself knows little of which of the
 * two it is doing. The chosen day decides which shelves are asked for; these become rows, rows
 * with something typed become entries, and entries are checked and sent. Changing the day while
 * there are entries asks first where they belong, and storing waits for that answer.
 */
import {
  Component,
  computed,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
  type WritableSignal,
} from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { addDays, dayOf, stampOf, type Day } from '../../../books/core/days/days.ts';
import { byName } from '../core/by-name.ts';
import { DayInput } from '../core/look/day-input.ts';
import { placeNamed } from '../core/places.ts';
import { thisDay } from '../core/today.ts';
import { Dialogs, firstNames } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { writtenDay } from '../core/services/written-day.ts';
import { earliestDay, firstDate, pastDayRefusal } from '../forms/services/first-date.ts';
import { Records } from '../forms/services/records.ts';
import { noteOf, TypedPage } from '../forms/typed-page.ts';
import type { TypedRows } from '../forms/typed-table.ts';
import { AskedSlice } from '../lists/asked-slice.ts';
import { Questions } from '../lists/questions.ts';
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
      [begin]="tracking"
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
        [refusal]="notPast"
        [value]="day()"
        (valueChange)="choose($event!)"
      />
      @if (isOver() && work().holdsKey; as key) {
        <p class="soft">
          {{ key | transloco: { day: label(day()) } }}
          @if (day() > firstDay() && !isEvening()) {
            <button type="button" class="btn bare" (click)="turnToEvening()">
              {{ 'COUNTED_BEFORE_OPENING' | transloco: { day: label(dayBefore()) } }}
            </button>
          }
        </p>
      }
      @if (hasRecorded()) {
        <p class="soft">{{ 'RECORDED_SEE_STOCK' | transloco }}</p>
      }
    </app-typed-page>
  `,
  styles: `
    :host {
      display: contents;
    }
    app-day-input {
      width: 160px;
    }
    p {
      flex-basis: 100%;
    }
    p > .btn {
      margin-left: calc(-1 * var(--s1));
      padding: 0 var(--s1);
      color: var(--accent);
    }
  `,
})
export class ShelfPage {
  readonly work = input.required<ShelfWork>();

  protected readonly tracking = placeNamed('TRACKED_PRODUCTS');
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly records = inject(Records);
  private readonly questions = inject(Questions);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);
  /**
   * An arrow function in a field, so that it can be handed to the work's `columns` and `formOf`
   * without losing `this`.
   */
  private readonly say = (key: string, of?: object): string => this.texts.translate<string>(key, of);

  protected readonly firstDay = computed(() => earliestDay(this.records.office()));
  protected readonly notPast = (day: Day) => pastDayRefusal(day, this.records.office());
  /** Today, until the user says another day, or has begun to write. */
  protected readonly day: WritableSignal<Day> = linkedSignal<Day, Day>({
    // The source can change while the page is open. A day still equal to its old source follows
    // the new one; a day that was chosen, or one with something typed, stays.
    source: () => dayOf(firstDate(this.records.office())),
    computation: (first, last) =>
      last && (last.value !== last.source || untracked(this.typed).size) ? last.value : first,
  });
  /** A count of today follows what is sold after it. */
  protected readonly isOver = computed(() => this.day() < thisDay());
  protected readonly dayBefore = computed(() => addDays(this.day(), -1));
  /** The evening before was chosen: it has none of its own. */
  protected readonly isEvening = signal(false);
  /** As long as somebody is asked to which day the entries belong. */
  private choosing: Promise<boolean> | null = null;
  protected readonly asked = new AskedSlice(
    () => ({ day: this.day() }),
    (questions, asked) => questions.ask('shelves', asked),
  );
  protected readonly columns = computed(() => this.work().columns(this.say));
  /**
   * Joins the answer for the day with the stored products. A product that the office no longer has
   * is left out rather than shown without a name.
   */
  protected readonly rows = computed<ShelfRow[]>(() => {
    const office = this.records.office();
    const rows = (this.asked.slice() ?? []).flatMap(({ product, qty, isRecorded }) => {
      const stored = office.row('product', product);
      if (!stored) return [];
      // A record on that day closes the row before the work's own reason is asked for. For losses
      // that reason applies to a quantity of 0 or less.
      const closedKey = isRecorded ? 'ALREADY_RECORDED' : this.work().closedKey?.(qty);
      return [{ key: product, name: stored.productName, note: noteOf(stored), qty, isRecorded, closedKey }];
    });
    return byName(rows);
  });
  protected readonly hasRecorded = computed(() => this.rows().some(({ isRecorded }) => isRecorded));

  protected readonly typed = signal<TypedRows>(new Map());
  /**
   * Built from the rows, so what was typed for a product that is not among them is not an entry
   * and is not sent.
   */
  protected readonly entries = computed(() => {
    const { field } = this.work();
    return this.rows().flatMap((row) => {
      const typed = this.typed().get(row.key);
      const amount = typed?.[field];
      // Zero is a valid count but no loss: 0 typed under 'counted' makes an entry, 0 under 'lost'
      // does not.
      const isEntered = field === 'counted' ? typeof amount === 'number' : !!amount;
      return isEntered ? [{ row, typed: typed! }] : [];
    });
  });
  /** Mistakes are named when somebody wants to save, and go as soon as they are mended. */
  private readonly isChecked = signal(false);
  /**
   * Empty until save() sets `isChecked`. From then on it is worked out again with each change of
   * the entries, so a mended row drops out by itself.
   */
  protected readonly problems = computed(() => {
    const found = new Map<string, string>();
    for (const { row, typed } of this.isChecked() ? this.entries() : []) {
      const problem = row.closedKey ?? this.work().problemOf(row, typed);
      if (problem) found.set(row.key, problem);
    }
    return found;
  });

  protected readonly label = writtenDay();

  /**
   * Sets the day without going through choose(), so entries move to the evening before without a
   * question. The button is offered just for days after the first one, which keeps the result from
   * falling before it.
   */
  protected turnToEvening(): void {
    this.day.set(this.dayBefore());
    this.isEvening.set(true);
  }

  protected async choose(day: Day): Promise<void> {
    if (day === this.day()) return;
    // Kept in a field before it is awaited, because store() has to find it while the question is
    // still open.
    this.choosing = this.mayTurnTo(day).catch((error) => {
      console.error(error);
      return this.notices.outcome({ status: 0 });
    });
    // The day changes after the answer, not before: mayTurnTo() may save the entries, and save()
    // reads the day that still stands there.
    if (await this.choosing) {
      this.day.set(day);
      this.isEvening.set(false);
    }
    // Cleared whatever the answer was, so that a later store() does not wait on an old question.
    this.choosing = null;
  }

  /** Entries were made for the day that stood there, unless that was a mistake: only the user knows. */
  private async mayTurnTo(day: Day): Promise<boolean> {
    const count = this.entries().length;
    // Without entries nothing can end up on the wrong day, so nobody is asked.
    if (!count) return true;
    const isFor = await this.dialogs.ask<'before' | 'now'>({
      title: this.say('ENTRIES_OF_WHICH_DAY'),
      body: [this.say('ENTRIES_OF_WHICH_DAY_TXT', { count, day: this.label(this.day()) })],
      buttons: [
        { text: this.say('TAKE_ALONG_TO', { day: this.label(day) }), result: 'now' },
        { text: this.say('SAVE_FOR', { day: this.label(this.day()) }), result: 'before', main: true },
      ],
    });
    // 'before' turns the day only if the entries could be saved for the old one; 'now' takes them
    // along. Closing the question without an answer changes nothing.
    return isFor === 'before' ? this.save() : isFor === 'now';
  }

  /** Stores what was entered, and leads on. */
  protected readonly store = async (): Promise<boolean> => {
    // A press on save may come while the question about the day is open. If the day is not turned,
    // nothing is stored here.
    if (this.choosing && !(await this.choosing)) return false;
    const { next } = this.work();
    // Work without a `next` address gives false even after a good save, and the page stays for the
    // next entries.
    if (!(await this.save()) || !next) return false;
    // If a navigation is already under way, that one goes on and no second is started.
    if (!this.router.currentNavigation()) void this.router.navigateByUrl(next);
    return true;
  };

  /** Stores the entries if nothing is wrong with them. */
  private async save(): Promise<boolean> {
    // The day may have been changed a moment ago, and the rows still be those of the other one.
    this.asked.slice.set(await this.questions.ask('shelves', { day: this.day() }));
    // Has to come before `problems` is read below, which finds nothing as long as this is false.
    this.isChecked.set(true);
    const recorded = this.entries().filter(({ row }) => row.isRecorded);
    // Entries for products that now have a record on that day are named first, and none of the
    // others is sent along with them.
    if (recorded.length) await this.dialogs.tell([namesOf(recorded)], this.say('ALREADY_RECORDED'));
    else if (this.entries().length && !this.problems().size && (await this.isMeant())) return this.send();
    return false;
  }

  /**
   * Sends one form for each entry, all with the same date stamp. After a failure what was typed
   * stays, so that it can be saved again.
   */
  private async send(): Promise<boolean> {
    const date = stampOf(this.day());
    const forms = this.entries().map((entry) => ({
      product: entry.row.key,
      date,
      ...this.work().formOf(entry.typed, this.say),
    }));
    const saved = await this.records.save('counts', forms);
    if (!this.notices.outcome(saved, { key: this.work().doneKey, of: { count: forms.length } })) return false;
    this.typed.set(new Map());
    // The next entries start unchecked, without marks from this round.
    this.isChecked.set(false);
    return true;
  }

  /** Who counts nothing of a product that should be there may have meant not to count it. */
  private async isMeant(): Promise<boolean> {
    // A count of 0 where 12 should be asks for confirmation; where 0 should be it does not. Losses
    // have no 'counted' column, so they pass without a question.
    const empty = this.entries().filter(({ row, typed }) => typed['counted'] === 0 && row.qty);
    if (!empty.length) return true;
    return this.dialogs.confirm({
      title: this.say('COUNTED_NONE', { count: empty.length }),
      text: [namesOf(empty)],
      confirmButtonText: this.say('SAVE_COUNTS', { count: this.entries().length }),
    });
  }

  protected leave = () => void this.router.navigateByUrl('/inventory/inventory-status');
}
