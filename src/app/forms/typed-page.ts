import {
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  model,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { fold } from '../../../books/core/tables/choices.ts';
import type { Product } from '../../../books/records/record-types.ts';
import { Books } from '../core/books/books.ts';
import { Empty } from '../core/look/empty.ts';
import { SearchField } from '../core/look/search-field.ts';
import type { Place } from '../core/places.ts';
import { UnreadAmounts } from '../core/services/unread-amounts.ts';
import { PageFoot } from './page-foot.ts';
import { TypedTable, type TypedColumn, type TypedRow, type TypedRows, type UnreadCell } from './typed-table.ts';
import { UnsavedEntries } from './unsaved-entries.ts';

/** What stands beside a product's name, and finds it. */
export const noteOf = ({ productCode, unit }: Product): string => [productCode, unit].filter(Boolean).join(' · ');

/** A page on which something is typed for many products at once. What is asked for beside them stands above the table. */
@Component({
  selector: 'app-typed-page',
  imports: [Empty, PageFoot, SearchField, TranslocoPipe, TypedTable],
  template: `
    <header class="page-head">
      <div>
        <h1>{{ titleKey() | transloco }}</h1>
        <p class="soft">{{ hintKey() | transloco }}</p>
      </div>
    </header>
    @if (rows().length || !isThere()) {
      <div class="filters">
        <app-search-field
          [label]="'SEARCH_NAME_OR_CODE' | transloco"
          (typed)="term.set($event)"
          (keydown.arrowdown)="$event.preventDefault(); table()?.begin()"
        />
        <ng-content />
      </div>
    }
    @if (rows().length) {
      @if (found().length) {
        <app-typed-table
          [name]="titleKey() | transloco"
          [ofKey]="ofKey()"
          [rows]="found()"
          [columns]="columns()"
          [problems]="problems()"
          [removeKey]="removeKey()"
          [(typed)]="typed"
          [(unread)]="unread"
          (remove)="remove.emit($event)"
          (end)="foot.focus()"
        />
      } @else {
        <p class="sheet empty">{{ 'NOTHING_FOUND' | transloco }}</p>
      }
    } @else if (isThere()) {
      <app-empty icon="inventory_2" [titleKey]="emptyKey()" [begin]="begin()" />
    }
    <app-page-foot
      #foot
      [hidden]="!rows().length"
      [saveText]="saveKey() | transloco: { count: count() }"
      [isReady]="count() > 0 || !!firstUnread()"
      [isSaving]="entries.isSaving()"
      [share]="share()"
      (save)="entries.save(store())"
      (leave)="leave.emit()"
    />
  `,
  styleUrl: './typed-page.css',
})
export class TypedPage<Row extends TypedRow> {
  readonly titleKey = input.required<string>();
  readonly hintKey = input.required<string>();
  /** What the rows are, as the key of a text. */
  readonly ofKey = input('PRODUCT_SERVICES_NAME');
  /** Of a page without rows: what it lacks, and where that comes from. */
  readonly emptyKey = input.required<string>();
  readonly begin = input<Pick<Place, 'address' | 'titleKey'>>();
  /** Says how many rows it saves. */
  readonly saveKey = input.required<string>();
  readonly rows = input.required<readonly Row[]>();
  readonly columns = input.required<readonly TypedColumn<Row>[]>();
  readonly problems = input<ReadonlyMap<string, string>>(new Map());
  readonly removeKey = input('');
  readonly remove = output<string>();
  readonly typed = model.required<TypedRows>();
  /** How many rows there are to save. */
  readonly count = input.required<number>();
  readonly isThere = input(true);
  /** Whether something was typed that a save would leave out as it stands. */
  readonly isBegun = input(false);
  readonly leave = output<void>();
  /** Stores what was typed; answers whether the page has done its work. */
  readonly store = input.required<() => Promise<boolean | void>>();
  protected readonly entries = inject(UnsavedEntries).watch(() => this.count() > 0 || this.isBegun());

  private readonly saving = inject(Books).saving;
  /** Thousands of rows take a moment. */
  protected readonly share = computed(() => (this.saving() ? ` ${Math.floor(this.saving() * 100)} %` : ''));

  protected readonly table = viewChild<TypedTable<Row>>(TypedTable);
  /** What was typed for amounts and is none. */
  protected readonly unread = signal<readonly UnreadCell[]>([]);
  /** Whoever saves is led to it, however far it has scrolled away. */
  protected readonly firstUnread = computed(() => {
    const there = new Set(this.unread().length ? this.rows().map(({ key }) => key) : []);
    return this.unread().find(({ row }) => there.has(row));
  });
  protected readonly term = signal('');
  private readonly names = computed(() =>
    this.rows().map((row) => ({ row, text: fold(`${row.name}\n${row.note ?? ''}\n${row.words ?? ''}`) })),
  );
  protected readonly found = computed(() => {
    const wanted = fold(this.term().trim());
    if (!wanted) return this.rows();
    // What is wrong is seen, whatever is looked for.
    const wrong = new Set([...this.problems().keys(), ...this.unread().map(({ row }) => row)]);
    return this.names()
      .filter(({ row, text }) => !row.isHeading && (text.includes(wanted) || wrong.has(row.key)))
      .map(({ row }) => row);
  });

  /** Goes to a field, wherever its row is. */
  focus(key: string, field: string): void {
    const place = this.found().findIndex((row) => row.key === key);
    if (place >= 0) this.table()?.focus(place, field);
  }

  constructor() {
    const host: HTMLElement = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const focus = () => this.focus(this.firstUnread()!.row, this.firstUnread()!.field);
    const unread = () => this.firstUnread()?.text ?? null;
    inject(DestroyRef).onDestroy(inject(UnreadAmounts).watch({ host, unread, focus }));
    // Typing begins as soon as there is something to type in. Who looks for a name by then has begun already.
    const begun = effect(() => {
      if (!this.table()) return;
      if (!host.contains(document.activeElement)) untracked(() => this.table()!.begin());
      begun.destroy();
    });
  }
}
