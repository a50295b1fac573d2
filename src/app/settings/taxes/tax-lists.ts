import { Component, computed, inject } from '@angular/core';
import { tax } from '../../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { editTax } from '../../forms/taxes/edit-tax.ts';
import { TaxTables } from '../../forms/taxes/tax-tables.ts';
import { Records } from '../../forms/services/records.ts';

/** All taxes, also those that are switched off. Their dialog stores them at once. */
@Component({
  selector: 'app-tax-lists',
  imports: [TaxTables],
  template: ` <app-tax-tables [taxes]="taxes()" [settings]="settings()" (add)="add($event)" (edit)="edit($event)" /> `,
})
export class TaxLists {
  private readonly dialogs = inject(Dialogs);
  private readonly records = inject(Records);

  protected readonly settings = computed(() => this.records.office().settings);
  protected readonly taxes = computed(() =>
    this.records
      .office()
      .rows('account')
      .filter(({ accountType }) => accountType === tax),
  );

  protected add = (taxType: number) => editTax(this.dialogs, { formType: 'add-tax', taxType });
  protected edit = (editData: Account) => editTax(this.dialogs, { formType: 'edit-tax', editData });
}
