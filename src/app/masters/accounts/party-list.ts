import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import type { PartyRow } from '../../../../books/lists/parties.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { AccountDeletion } from '../../forms/services/account-deletion.ts';
import { Records } from '../../forms/services/records.ts';
import { ListFrame } from '../../lists/list-frame.ts';
import type { ListScreen } from '../../lists/list-screen.ts';
import { MasterDialogs } from '../master-dialogs.ts';

const customers = {
  titleKey: 'CUSTOMERS',
  emptyTitleKey: 'NO_CUSTOMERS_YET',
  emptyIcon: 'group',
  create: { address: '/clients/1/add', titleKey: 'NEW_CUSTOMER' },
  seeAlso: { address: '/accounts/receivable-payable/1', titleKey: 'WHO_OWES_WHOM' },
  upload: '/batch-upload/client',
  report: { titleKey: 'CUSTOMERS', name: 'Customer List Report', file: 'Customer report' },
} as const;
const suppliers = {
  titleKey: 'SUPPLIERS',
  emptyTitleKey: 'NO_SUPPLIERS_YET',
  emptyIcon: 'local_shipping',
  create: { address: '/clients/2/add', titleKey: 'NEW_SUPPLIER' },
  seeAlso: { address: '/accounts/receivable-payable/2', titleKey: 'WHO_OWES_WHOM' },
  upload: '/batch-upload/supplier',
  report: { titleKey: 'SUPPLIERS', name: 'Supplier List Report', file: 'Supplier report' },
} as const;

/** The organisation's customers, or its suppliers. */
@Component({
  selector: 'app-client-list',
  imports: [ListFrame],
  template: '<app-list [screen]="screen()" />',
  styles: ':host { display: contents }',
})
export class ClientListComponent {
  /** 1 customers, 2 suppliers. */
  readonly clientType = input('1');
  private readonly deletion = inject(AccountDeletion);
  private readonly dialogs = inject(MasterDialogs);
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  private readonly screens = inject(Dialogs);

  protected readonly screen = computed<ListScreen<'parties'>>(() => ({
    ...(this.clientType() === '2' ? suppliers : customers),
    list: 'parties',
    part: this.clientType(),
    tabs: [
      { titleKey: 'CUSTOMERS', address: '/clients/1' },
      { titleKey: 'SUPPLIERS', address: '/clients/2' },
    ],
    searchKey: 'SEARCH_PARTIES',
    firstSort: { field: 'name', ascending: true },
    emptyTextKey: 'PARTIES_COME_BY_THEMSELVES',
    open: (row) => this.edit(row),
    actions: [
      { titleKey: 'EDIT', icon: 'edit', keys: 'Ctrl+E', run: (row) => this.edit(row) },
      { titleKey: 'BOUGHT_PAID_OWED', icon: 'menu_book', run: (row) => this.showLedger(row) },
    ],
    removeOne: ({ key }) => this.deletion.ask(this.account(key)),
    notesKey: 'parties',
    notesTitleKey: 'MORE_DETAILS',
  }));

  private account = (key: string): Account => this.records.office().account(key)!;

  private showLedger({ key: accountUniqueKey }: Pick<PartyRow, 'key'>): void {
    void this.router.navigateByUrl('/accounts', { state: { accountUniqueKey } });
  }

  /** In a dialog: the list stays as it is. */
  private edit({ key }: PartyRow): void {
    const edit = this.account(key);
    const showLedger = () => {
      this.screens.leaveScreen();
      this.showLedger({ key });
    };
    void this.dialogs.account({ types: [edit.accountType], edit, showLedger });
  }
}
