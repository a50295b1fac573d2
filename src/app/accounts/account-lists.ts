import { BreakpointObserver } from '@angular/cdk/layout';
import { NgTemplateOutlet } from '@angular/common';
import {
  afterRenderEffect,
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  type OnInit,
  signal,
  untracked,
  viewChild,
  type WritableSignal,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { MatMenuModule } from '@angular/material/menu';
import { RouterLink, RouterLinkActive } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { closingDay } from '../../../books/core/days/days.ts';
import { narrowing } from '../../../books/core/tables/filter-controls.ts';
import type { ListFilter } from '../../../books/core/tables/list-filter.ts';
import { cellText, type Column, type TitledTable } from '../../../books/core/tables/table.ts';
import type { AccountsAnswer, ShownAccount } from '../../../books/lists/account-lists.ts';
import {
  accountPart,
  printed,
  printedColumns,
  type AccountPart,
  type AccountRow,
  type PrintedAccount,
} from '../../../books/lists/accounts.ts';
import { everyRow } from '../../../books/lists/lists.ts';
import type { Side } from '../../../books/records/record-types.ts';
import { Books } from '../core/books/books.ts';
import { SessionCache } from '../core/caches.ts';
import { Empty } from '../core/look/empty.ts';
import { Icon } from '../core/look/icon.ts';
import { MoreMenu, type Way } from '../core/look/more-menu.ts';
import { SearchField } from '../core/look/search-field.ts';
import { shortcutTo } from '../core/places.ts';
import { keysText } from '../core/keys-text.ts';
import { pressedKeys } from '../core/pressed-keys.ts';
import { EventHub } from '../core/services/events.ts';
import { writtenDay } from '../core/services/written-day.ts';
import { Lookups } from '../forms/lookups.ts';
import { Records } from '../forms/services/records.ts';
import { AskedSlice } from '../lists/asked-slice.ts';
import { LedgerPanel } from '../lists/ledger-panel.ts';
import { LeftList } from '../lists/left-list.ts';
import { Questions } from '../lists/questions.ts';
import { firstFilter } from '../lists/list-filter.ts';
import { NotYet } from '../lists/not-yet.ts';
import { PageSteps } from '../lists/page-steps.ts';
import { firstView, TableView } from '../lists/table-view.ts';
import { TakeAlong } from '../lists/take-along.ts';
import { AccountActions } from './account-actions.ts';
import { accountScreens } from './account-screens.ts';

/** Where the window remembers which account was open; the list of all accounts knows the last one of any. */
const cacheKey = (part: AccountPart) => `chosen_account_${part}`;

/** From here on telephone numbers find room beside the names; the ledger has that of its own account anyhow. */
const wide = '(min-width: 1200px)';

/** Accounts on the left, the ledger of one of them on the right. */
@Component({
  selector: 'app-account-list',
  imports: [
    Empty,
    Icon,
    LedgerPanel,
    MatMenuModule,
    MoreMenu,
    NgTemplateOutlet,
    NotYet,
    PageSteps,
    RouterLink,
    RouterLinkActive,
    SearchField,
    TableView,
    TakeAlong,
    TranslocoPipe,
  ],
  templateUrl: './account-lists.html',
  styleUrl: '../lists/beside.css',
  styles: `
    .with-phones {
      --least: 400px;
    }
    .with-words {
      --least: min(360px, 36%);
    }
  `,
})
export class AccountListComponent implements OnInit {
  /** Which accounts, as the route says. */
  readonly part = input.required<AccountPart>();

  private readonly books = inject(Books);
  private readonly lookups = inject(Lookups);
  private readonly questions = inject(Questions);
  private readonly records = inject(Records);
  private readonly texts = inject(TranslocoService);
  protected readonly table = viewChild<TableView<ShownAccount>>(TableView);
  protected readonly events = inject(EventHub);
  protected readonly createKeys = keysText(shortcutTo('/accounts/add'));

  protected readonly screen = computed(() => accountScreens[this.part()]);
  private readonly what = computed(() => accountPart(this.part()));
  /** The balances of some parts are those of the period that the ledger shows; once that is gone, of the usual one. */
  protected readonly filter = linkedSignal<boolean, ListFilter>({
    source: () => !this.chosen(),
    computation: (isGone, last) => (last && !isGone ? last.value : firstFilter({ showDurationList: true }, this.books)),
  });
  protected readonly term = signal('');
  protected readonly sort = signal({ field: 'name', ascending: true });
  protected readonly view = signal(firstView);
  private readonly wanted = computed(() => ({
    part: this.part(),
    to: this.what().isOfPeriod ? narrowing(this.filter(), { showDurationList: true }).to : ('' as const),
    term: this.term(),
    sort: this.sort(),
  }));
  protected readonly asked = new AskedSlice(
    () => ({ ...this.wanted(), view: this.view(), chosen: untracked(this.chosen) }),
    (questions, asked) => questions.ask('accounts', asked),
  );
  protected readonly list = this.asked.slice;
  private readonly window = toSignal(inject(BreakpointObserver).observe(wide), { requireSync: true });
  protected readonly showsPhones = computed(() => !!this.screen().tabs && this.window().matches);
  /** Where each amount says whose it is, names shall still be readable. */
  protected readonly hasWords = computed(() => !this.what().sign);
  protected readonly columns = computed<Column<ShownAccount>[]>(() => [
    { field: 'name', titleKey: 'ACCOUNT', kind: 'text' },
    ...(this.showsPhones()
      ? [{ field: 'number', titleKey: 'NUMBER', kind: 'text', weight: 'soft', isWhole: true, zero: '–' } as const]
      : []),
    { field: 'balance', titleKey: 'BALANCE', kind: this.hasWords() ? 'told' : 'money', width: 100 },
  ]);
  protected readonly isEmpty = computed(() => this.list()?.count === 0 && !this.term());
  /** "42,192.37 in 4 accounts" */
  protected readonly total = computed(() => {
    const { sum: balance, count } = this.list()!;
    const column = { field: 'balance', titleKey: '', kind: 'money' } as const;
    return { amount: this.what().sign ? cellText({ balance }, column, this.questions.wording()) : '', count };
  });
  private readonly dayText = writtenDay();
  /** The last day that they count, where that is another one than the last of all. */
  protected readonly asOn = computed(() => {
    const { to } = this.wanted();
    return to && this.dayText(to);
  });

  /** Whoever comes back from a form, or from another list, finds the same account; its ledger comes with the list. */
  protected readonly chosen: WritableSignal<string> = linkedSignal<AccountsAnswer | null, string>({
    source: this.list,
    computation: (list, last) => {
      const open = last?.value ?? this.remembered();
      // Another one may have been chosen since the books were asked.
      return list?.wanted === open ? list.chosen : open;
    },
  });
  protected readonly actions = computed(() => this.actionsFor(this.chosen()));
  private readonly accountActions = inject(AccountActions);
  private readonly comeBack: () => void;

  constructor() {
    effect(() => {
      const chosen = this.chosen();
      if (!chosen) return;
      for (const part of ['all', this.part()] as const) SessionCache.setCache(cacheKey(part), chosen);
      // The browser's own way back leads to this one, not to the one that somebody had come for.
      history.replaceState({ ...history.state, accountUniqueKey: chosen }, '');
    });
    // The account that somebody comes for may stand far below.
    const showing = afterRenderEffect(() => {
      const table = this.table();
      if (!table) return;
      untracked(() => table.show(this.list()!.place));
      showing.destroy();
    });
    this.comeBack = inject(LeftList).keep({
      name: this.part,
      choices: [this.term, this.sort, this.filter, this.view],
      table: this.table,
    });
  }

  ngOnInit(): void {
    this.comeBack();
  }

  private remembered(): string {
    const { accountUniqueKey, ledgersOf }: { accountUniqueKey?: string; ledgersOf?: Side } = history.state ?? {};
    // Whoever wants the ledger of a customer finds the first of them open, and the others below.
    const first = ledgersOf && this.lookups.partyChoices(ledgersOf)[0]?.key;
    const key = accountUniqueKey ?? first ?? SessionCache.getCache(cacheKey(this.part())) ?? '';
    return this.records.office().account(key) ? key : '';
  }

  private actionsFor(key: string): Way[] {
    const account = this.records.office().account(key);
    const all = account ? this.accountActions.of(this.screen().formType) : [];
    return all
      .filter(({ fits }) => !fits || fits(account!))
      .map((action) => ({ ...action, run: () => action.run(account!) }));
  }

  protected choose({ key }: ShownAccount): void {
    if (key) this.chosen.set(key);
  }

  protected find(term: string): void {
    this.term.set(term);
    this.table()?.begin();
  }

  protected sortBy({ field }: Column<ShownAccount>): void {
    this.sort.update((sort) => ({ field, ascending: sort.field === field ? !sort.ascending : field === 'name' }));
    this.table()?.begin();
  }

  /** All accounts that were found. */
  protected readonly whole = async (): Promise<TitledTable<PrintedAccount>> => {
    const { tabs, titleKey } = this.screen();
    const say = (key: string, of?: object) => this.texts.translate<string>(key, of);
    // Other accounts may be wanted before the answer comes.
    const [what, wanted] = [this.what(), this.wanted()];
    const { lastDay } = await this.questions.ask('recordedDays');
    const title = say(tabs ? tabs[what.sign === 1 ? 0 : 1].titleKey : titleKey);
    const period = what.isOfPeriod ? say('AS_ON', { day: this.dayText(closingDay(wanted.to, lastDay)) }) : '';
    const asked = { ...wanted, view: { from: 0, to: everyRow }, chosen: '' };
    const { rows } = await this.questions.ask('accounts', asked);
    const office = this.records.office();
    const found = rows
      .filter(({ look }) => !look)
      .map((row) => printed(row as AccountRow, office.account(row.key), what));
    return { name: title, title, period, columns: printedColumns[tabs ? 'people' : 'accounts'], rows: found };
  };

  protected press(event: KeyboardEvent): void {
    const isSearch = (event.target as HTMLElement).matches('input');
    if (isSearch) return this.asked.goOnFromSearch(event, this.table);
    const keys = pressedKeys(event);
    if (this.table()?.press(keys)) return event.preventDefault();
    const row = this.table()?.focusedRow();
    const action = row && this.actionsFor(row.key).find((way) => way.keys === keys);
    if (!action) return;
    event.preventDefault();
    action.run();
  }
}
