/*
 * Shows the list of transfers or, when `account` is set, the ledger of that account. Both views
 * carry the same tabs: the template gives them to the tab bar above the ledger, and `screen`
 * passes them to the list frame. Opening a row and the edit action both end in `edit`, which
 * navigates to the editor.
 */
import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { moneyTypes } from '../../../books/core/accounts/account-types.ts';
import { transferEditor } from '../../../books/records/money/vouchers.ts';
import type { TransferRow } from '../../../books/lists/transactions.ts';
import { Lookups } from '../forms/lookups.ts';
import { Records } from '../forms/services/records.ts';
import { LedgerPanel } from '../lists/ledger-panel.ts';
import { ListFrame } from '../lists/list-frame.ts';
import type { ListScreen, Tab } from '../lists/list-screen.ts';
import { ListTabs } from '../lists/list-tabs.ts';
import { Vouchers } from '../lists/vouchers.ts';

/** Money that went from one account to another; and of each account, all that came in and went out. */
@Component({
  selector: 'app-transfer-list',
  imports: [LedgerPanel, ListFrame, ListTabs, TranslocoPipe],
  template: `
    @if (account(); as account) {
      <header class="page-head">
        <h1>{{ 'TRANSFERS' | transloco }}</h1>
      </header>
      <app-list-tabs [tabs]="tabs()" />
      <app-ledger [account]="account" />
    } @else {
      <app-list [screen]="screen()" />
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      flex: 1;
      min-height: 0;
    }
    app-ledger {
      flex: 1;
      margin: var(--s4) 0 var(--s5);
    }
  `,
})
export class TransferList {
  /** The cash or bank account whose tab is open; without one, that of the transfers. */
  readonly account = input<string>();

  private readonly lookups = inject(Lookups);
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  private readonly vouchers = inject(Vouchers);

  /**
   * The tab of the transfers comes first, then one for each account of a money type, the oldest
   * first. Accounts created at the same moment are sorted by name backwards, so "Cash" stands
   * before "Bank". Sorting in place leaves the office's rows alone, because `filter` has already
   * made a new array. The addresses must keep to the paths in the routes.
   */
  protected readonly tabs = computed((): readonly Tab[] => [
    { titleKey: 'TRANSFERS', address: '/cash-bank-transfer' },
    ...this.records
      .office()
      .rows('account')
      .filter(({ accountType }) => moneyTypes.includes(accountType))
      .sort(
        (one, other) =>
          one.deviceCreateDate - other.deviceCreateDate || other.nameOfAccount.localeCompare(one.nameOfAccount),
      )
      .map((row) => ({
        titleKey: '',
        title: this.lookups.nameOf(row),
        address: `/cash-bank-transfer/account/${row.uniqueKeyOfAccount}`,
      })),
  ]);

  /**
   * The tab of the transfers is always there, so more than one tab means that at least one cash or
   * bank account exists; the text for an empty list depends on that.
   */
  protected readonly screen = computed<ListScreen<'transfers'>>(() => ({
    list: 'transfers',
    tabs: this.tabs(),
    titleKey: 'TRANSFERS',
    searchKey: 'SEARCH_TRANSACTIONS',
    controls: { showDurationList: true },
    create: { address: '/cash-bank-transfer/add', titleKey: 'NEW_TRANSFER' },
    emptyTitleKey: 'NO_TRANSFERS_YET',
    // Whoever comes from the dashboard's balances looks for what has moved them.
    emptyTextKey: this.tabs().length > 1 ? 'TRANSFERS_BESIDE_ACCOUNTS' : 'TRANSFERS_ARE_FOR',
    emptyIcon: 'account_balance',
    open: (row) => this.edit(row),
    actions: [
      { titleKey: 'EDIT', icon: 'edit', keys: 'Ctrl+E', run: (row) => this.edit(row) },
      this.vouchers.showing(({ key }) => ({ key: `fundTransfer ${key}` })),
    ],
    deletes: { stores: ['fundTransfer'] },
    report: { titleKey: 'TRANSFERS', name: 'Cash Bank Fund Transfer', file: 'Fund Transfer Report' },
    notesKey: 'transfers',
  }));

  private edit({ key }: TransferRow): void {
    // Puts the key in place of the first ':' in the address pattern; a string pattern replaces no
    // more than one.
    void this.router.navigateByUrl(transferEditor.replace(':', key));
  }
}
