import {
  afterRenderEffect,
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { MatMenuModule } from '@angular/material/menu';
import { RouterLink, RouterLinkActive } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { narrowing } from '../../../books/core/filter-controls.ts';
import { fold } from '../../../books/core/choices.ts';
import { today } from '../../../books/core/days.ts';
import { round2 } from '../../../books/core/rounding.ts';
import { cellText, type Column, type RowLook, type Said, type TitledTable } from '../../../books/core/table.ts';
import { dayLabel } from '../../../books/core/typed-day.ts';
import {
  printed,
  printedColumns,
  type AccountPart,
  type AccountRow,
  type PrintedAccount,
} from '../../../books/lists/accounts.ts';
import type { ListRow } from '../../../books/lists/prepared-list.ts';
import { Books } from '../core/books/books.ts';
import { SessionCache } from '../core/caches.ts';
import { Icon } from '../core/look/icon.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { shortcutTo } from '../core/places.ts';
import { keysText, pressedKeys } from '../core/pressed-keys.ts';
import { EventHub } from '../core/services/events.ts';
import { RecordDesk } from '../forms/services/record-desk.ts';
import { AskedSlice } from '../lists/asked-slice.ts';
import { ListDesk } from '../lists/list-desk.ts';
import { firstFilter } from '../lists/list-filter.ts';
import { TableView } from '../lists/table-view.ts';
import { TakeAlong } from '../lists/take-along.ts';
import { AccountActions } from './account-actions.ts';
import { accountScreens } from './account-screens.ts';
import { LedgerPanel } from './ledger-panel.ts';

/** An account in the list, or the name of a group. */
interface ShownRow extends Omit<AccountRow, 'name'> {
  look?: RowLook;
  name: string | Said;
}

/** Where the window remembers which account was open; the list of all accounts knows the last one of any. */
const cacheKey = (part: AccountPart) => `chosen_account_${part}`;

/** Accounts on the left, the ledger of one of them on the right. */
@Component({
  selector: 'app-account-list',
  imports: [Icon, LedgerPanel, LoadingBtn, MatMenuModule, RouterLink, RouterLinkActive, TableView, TranslocoPipe],
  providers: [TakeAlong],
  templateUrl: './account-lists.html',
  styleUrl: './account-lists.css',
})
export class AccountListComponent {
  /** Which accounts, as the route says. */
  readonly part = input.required<AccountPart>();

  private readonly desk = inject(ListDesk);
  private readonly records = inject(RecordDesk);
  private readonly texts = inject(TranslocoService);
  private readonly table = viewChild<TableView<ShownRow>>(TableView);
  protected readonly events = inject(EventHub);
  protected readonly out = inject(TakeAlong);
  protected readonly createKeys = keysText(shortcutTo('/accounts/add'));

  protected readonly screen = computed(() => accountScreens[this.part()]);
  /** The balances of some parts are those of the period that the ledger shows. */
  protected readonly filter = signal(firstFilter({ showDurationList: true }, inject(Books)));
  private readonly to = computed(() => narrowing(this.filter(), { showDurationList: true }).to);
  protected readonly asked = new AskedSlice<ListRow, AccountRow[]>(
    () => ({ part: this.part(), to: this.to() }),
    'accounts',
  );
  protected readonly rows = this.asked.slice;

  protected readonly term = signal('');
  protected readonly sort = signal({ field: 'name', ascending: true });
  private readonly found = computed(() => {
    const term = fold(this.term().trim());
    const plain = term.replaceAll(',', '');
    const rows = this.rows() ?? [];
    const found = !term
      ? rows
      : rows.filter(
          ({ name, number, balance }) =>
            fold(name).includes(term) ||
            number.includes(term) ||
            (!!plain && Math.abs(balance).toFixed(2).includes(plain)),
        );
    const { field, ascending } = this.sort();
    // By their names they stand already.
    const sorted = field === 'name' ? found : found.toSorted((a, b) => Math.abs(a.balance) - Math.abs(b.balance));
    return ascending ? sorted : sorted.toReversed();
  });
  protected readonly shown = computed<ShownRow[]>(() => {
    const { sign } = this.screen();
    const rows: ShownRow[] = [];
    let last = '';
    for (const row of this.found()) {
      if (row.group && row.group !== last) {
        rows.push({ ...row, key: '', look: 'group', name: { say: row.group }, balance: null as never });
      }
      last = row.group;
      rows.push(sign ? { ...row, balance: sign * row.balance } : row);
    }
    return rows;
  });
  protected readonly columns = computed<Column<ShownRow>[]>(() => [
    { field: 'name', titleKey: 'ACCOUNT', kind: 'text' },
    { field: 'balance', titleKey: 'BALANCE_LABEL', kind: this.screen().sign ? 'money' : 'balance', width: 100 },
  ]);
  /** "42,192.37 in 4 accounts" */
  protected readonly total = computed(() => {
    const { sign } = this.screen();
    const rows = this.rows() ?? [];
    const balance = round2(rows.reduce((sum, row) => sum + row.balance, 0)) * (sign ?? 0);
    const column = { field: 'balance', titleKey: '', kind: 'money' } as const;
    return { amount: sign ? cellText({ balance }, column, this.desk.wording()) : '', count: rows.length };
  });

  /** Who comes back from a form, or from another list, finds the same account. */
  private readonly wanted = linkedSignal(() => {
    const part = this.part();
    return untracked(() => (history.state?.accountUniqueKey as string) ?? SessionCache.getCache(cacheKey(part)) ?? '');
  });
  protected readonly chosen = computed(() => {
    const rows = this.found();
    // Its ledger comes together with the list.
    if (!this.rows()) return this.records.office().account(this.wanted()) ? this.wanted() : '';
    return rows.some(({ key }) => key === this.wanted()) ? this.wanted() : (rows[0]?.key ?? '');
  });
  protected readonly actions = computed(() => {
    const account = this.records.office().account(this.chosen());
    const all = account ? this.accountActions.of(this.screen().formType) : [];
    return all
      .filter(({ fits }) => !fits || fits(account!))
      .map((action) => ({ ...action, run: () => action.run(account!) }));
  });
  private readonly accountActions = inject(AccountActions);

  constructor() {
    effect(() => {
      if (this.chosen())
        for (const part of ['all', this.part()] as const) SessionCache.setCache(cacheKey(part), this.chosen());
    });
    // The account that somebody comes for may stand far below.
    const showing = afterRenderEffect(() => {
      const table = this.table();
      if (!table) return;
      untracked(() => table.show(this.shown().findIndex(({ key }) => key === this.chosen())));
      showing.destroy();
    });
  }

  protected choose({ key }: ShownRow): void {
    if (key) this.wanted.set(key);
  }

  protected find(term: string): void {
    this.term.set(term);
    this.table()?.begin();
  }

  protected sortBy({ field }: Column<ShownRow>): void {
    this.sort.update((sort) => ({ field, ascending: sort.field === field ? !sort.ascending : field === 'name' }));
  }

  protected readonly whole = (): TitledTable<PrintedAccount> => {
    const { sign = 1, tabs, titleKey, isOfPeriod } = this.screen();
    const say = (key: string, of?: object) => this.texts.translate<string>(key, of);
    const { language, dateFormat } = this.desk.wording();
    const title = say(tabs ? tabs[sign === 1 ? 0 : 1].titleKey : titleKey);
    const period = isOfPeriod ? say('AS_ON', { day: dayLabel(this.to() || today(), dateFormat === 1, language) }) : '';
    const office = this.records.office();
    const rows = this.found().map((row) => printed({ ...row, balance: sign * row.balance }, office.account(row.key)));
    return { name: title, title, period, columns: printedColumns[tabs ? 'people' : 'accounts'], rows };
  };

  protected press(event: KeyboardEvent): void {
    const keys = pressedKeys(event);
    const isSearch = (event.target as HTMLElement).matches('input');
    if (isSearch && keys !== 'ArrowDown') return;
    if (this.table()?.press(keys)) event.preventDefault();
  }
}
