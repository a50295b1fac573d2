/*
 * Shows the stock list with its total worth and, beside it, the ledger of the chosen product.
 * Search, part, sort and view make up the question to the books, and the answer brings back rows,
 * sums and the place of the chosen product. The choice is in turn derived from that answer and
 * from the address, so one side of this circle is read untracked. The page also hands its choices
 * to the kept lists for a later return, and builds a report of all products that ignores what is
 * shown.
 */
import {
  afterRenderEffect,
  Component,
  computed,
  inject,
  input,
  linkedSignal,
  type OnInit,
  signal,
  untracked,
  viewChild,
  type WritableSignal,
} from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { cellText, type Column, type TitledTable } from '../../../books/core/tables/table.ts';
import { everyRow, type Slice } from '../../../books/lists/lists.ts';
import { everything, type Query } from '../../../books/lists/prepared-list.ts';
import { stock, type StockRow } from '../../../books/lists/stock.ts';
import { stockRules } from '../../../books/records/stock/stock.ts';
import { Empty } from '../core/look/empty.ts';
import { SearchField } from '../core/look/search-field.ts';
import { placeNamed } from '../core/places.ts';
import { pressedKeys } from '../core/pressed-keys.ts';
import { Records } from '../forms/services/records.ts';
import { AskedSlice } from '../lists/asked-slice.ts';
import { LeftList } from '../lists/left-list.ts';
import { Questions } from '../lists/questions.ts';
import { NotYet } from '../lists/not-yet.ts';
import { PageSteps } from '../lists/page-steps.ts';
import { firstView, TableView } from '../lists/table-view.ts';
import { TakeAlong } from '../lists/take-along.ts';
import { StockLedger } from './stock-ledger.ts';

/**
 * The two things that the choice depends on. The last pair is kept as well, which shows whether
 * the address has changed or just the answer.
 */
interface ChosenBy {
  product: string | undefined;
  slice: Slice<StockRow> | null;
}

const byName: Query['sort'] = { field: 'name', ascending: true };

/** What is there and what it is worth, with everything that has moved one of the products beside it. */
@Component({
  selector: 'app-stock-page',
  imports: [Empty, NotYet, PageSteps, RouterLink, SearchField, StockLedger, TableView, TakeAlong, TranslocoPipe],
  templateUrl: './stock-page.html',
  styleUrl: '../lists/beside.css',
  styles: `
    :host {
      --least: 300px;
    }
    select {
      flex: none;
      width: auto;
      margin: 0 var(--s3) var(--s3);
    }
    .choices > .btn {
      flex: none;
      margin: var(--s1);
    }
  `,
})
export class StockPage implements OnInit {
  /** The product whose ledger is open, where the address tells it. */
  readonly product = input<string>();
  /** A count or a loss of it that is opened at once. */
  readonly record = input<string>();

  private readonly questions = inject(Questions);
  private readonly records = inject(Records);
  private readonly texts = inject(TranslocoService);
  protected readonly table = viewChild<TableView<StockRow>>(TableView);

  protected readonly part = signal('tracked');
  protected readonly term = signal('');
  /** Each tells how much of what is looked for it holds. */
  protected readonly parts = [
    { part: 'tracked', titleKey: 'TRACKED' },
    { part: 'untracked', titleKey: 'NOT_TRACKED' },
    { part: 'gone', titleKey: 'DELETED_STILL_TRACKED' },
  ].map((choice) => ({
    ...choice,
    counted: new AskedSlice(
      () => ({ ...everything, part: choice.part, term: this.term() }),
      (questions, query) => questions.rows({ list: 'stock', query, from: 0, to: 0 }),
    ).slice,
  }));
  /** Nothing has ever been counted. */
  protected readonly isEmpty = computed(() => {
    // Before an answer is there its count is undefined, not 0, so the page does not look empty
    // while it is loading.
    const counts = this.parts.filter(({ part }) => part !== 'untracked').map(({ counted }) => counted()?.found);
    // With a search term, finding nothing says nothing about whether products are tracked.
    return !this.term() && counts.every((count) => count === 0);
  });
  protected readonly tracking = placeNamed('TRACKED_PRODUCTS');
  protected readonly sort = signal(byName);
  protected readonly view = signal(firstView);
  private readonly wanted = computed(() => ({
    list: 'stock' as const,
    query: { ...everything, part: this.part(), term: this.term(), sort: this.sort() },
  }));
  /**
   * `chosen` is derived from the slice that this fills. If it were tracked here, an answer that
   * moves the choice would set off another question.
   */
  protected readonly asked = new AskedSlice(
    () => ({ ...this.wanted(), ...this.view(), chosen: untracked(this.chosen) }),
    (questions, asked) => questions.rows<StockRow>(asked),
  );
  protected readonly slice = this.asked.slice;
  /**
   * The columns are copied with a width, so the shared ones stay as they are. 'name' has no entry
   * in `widths` and gets undefined.
   */
  protected readonly columns: readonly Column<StockRow>[] = ['name', 'qty', 'value'].map(
    (field) =>
      ({ ...stock.columns.find((column) => column.field === field)!, width: widths[field] }) as Column<StockRow>,
  );
  /**
   * The total comes from the sums of the answer, not from the rows at hand, and is 0 until the
   * answer is there. The column's own `zero` is left out for it.
   */
  protected readonly worth = computed(() => {
    const column = stock.columns.find(({ field }) => field === 'value')!;
    const sum = { value: this.slice()?.sums['value'] ?? 0 } as StockRow;
    return cellText(sum, { ...column, zero: undefined }, this.questions.wording());
  });

  /** The ledger follows what is looked for. Until then it is that of the product that somebody has come for. */
  protected readonly chosen: WritableSignal<string> = linkedSignal<ChosenBy, string>({
    source: () => ({ product: this.product(), slice: this.slice() }),
    computation: ({ product, slice }, last) => {
      // A new product in the address wins; otherwise the last choice stands. With neither, it is
      // an empty text.
      const open = product && product !== last?.source.product ? product : (last?.value ?? '');
      // The product from the address is held as long as nothing is searched and the part is
      // 'tracked'. Arriving with p7, p7 stays open even if the answer names another; once a term
      // is typed, the answer may replace it.
      const isFree = open !== product || untracked(() => !!this.term() || this.part() !== 'tracked');
      // Another one may have been chosen since the books were asked.
      return isFree && slice?.chosen!.wanted === open ? slice.chosen!.key : open;
    },
  });

  private readonly comeBack: () => void;

  constructor() {
    // The product that somebody has come for may stand far below.
    const showing = afterRenderEffect(() => {
      // Read with tracking, so that this runs again when the table appears.
      const table = this.table();
      if (!table) return;
      // The assertions rely on a table being there only together with an answer. The slice is read
      // untracked, since the table alone decides when this happens.
      untracked(() => table.show(this.slice()!.chosen!.place));
      // Once is enough: later answers must not pull the list away from where the user has
      // scrolled.
      showing.destroy();
    });
    this.comeBack = inject(LeftList).keep({
      name: () => 'stock',
      choices: [this.term, this.part, this.sort, this.view],
      table: this.table,
    });
  }

  /**
   * Runs when the inputs are set, which they are not yet in the constructor.
   */
  ngOnInit(): void {
    this.comeBack();
  }

  protected find(changes: { term?: string; part?: string }): void {
    // Undefined means that this one stays as it is. An empty term is a change and clears the
    // search.
    if (changes.term !== undefined) this.term.set(changes.term);
    if (changes.part !== undefined) this.part.set(changes.part);
    this.table()?.begin();
  }

  protected sortBy({ field }: Column<StockRow>): void {
    // The same column turns round; another one starts with the highest figure, or with A for
    // names. From name, a click on qty sorts it descending, and a second click ascending.
    this.sort.update((sort) => ({ field, ascending: sort.field === field ? !sort.ascending : field === 'name' }));
    this.table()?.begin();
  }

  protected press(event: KeyboardEvent): void {
    const target = event.target as HTMLElement;
    // In the search field the keys belong to the search, which gets the table along to go on from
    // there.
    if (target.matches('input')) return this.asked.goOnFromSearch(event, this.table);
    // Selects, buttons and links keep their own keys. The browser's default is stopped only when
    // the table has used the key, so scrolling and shortcuts still work otherwise.
    if (!target.matches('select, button, a') && this.table()?.press(pressedKeys(event))) event.preventDefault();
  }

  /** All products, whichever are shown: it is the list that goes to whoever does the accounts. */
  protected readonly whole = async (): Promise<TitledTable<StockRow>> => {
    const say = (key: string) => this.texts.translate<string>(key);
    const groups = this.parts.map(async ({ part, titleKey }) => {
      const query = { ...everything, part, sort: byName };
      const { rows } = await this.questions.rows<StockRow>({ list: 'stock', query, from: 0, to: everyRow });
      // A part with rows gets a heading row in front; an empty part leaves no heading behind.
      return rows.length ? [{ look: 'group', name: say(titleKey) } as unknown as StockRow, ...rows] : [];
    });
    const { byAverage } = stockRules(this.records.office().settings);
    // The questions run side by side, yet Promise.all keeps their order, so the groups come as
    // tracked, untracked, deleted.
    return {
      name: 'Inventory Report',
      title: say('STOCK'),
      period: `${say('SHOWING_FOR_ALL_TIME')} · ${say(byAverage ? 'AVERAGE_COST' : 'FIRST_IN_FIRST_OUT')}`,
      columns: stock.columns.filter(({ field }) => onPaper.includes(field)),
      rows: (await Promise.all(groups)).flat(),
    };
  };
}

/**
 * Picks the report's columns, but their order is that of the shared stock columns, not the one
 * written here.
 */
const onPaper = ['name', 'begunWith', 'received', 'issued', 'qty', 'unit', 'value'];
/**
 * Read when a page is made, by which time the module has run to its end, so it may stand below the
 * class.
 */
const widths: Record<string, number> = { qty: 78, value: 92 };
