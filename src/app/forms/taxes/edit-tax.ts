import type { Injector } from '@angular/core';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import type { Dialogs } from '../../core/services/dialogs.ts';
import type { TaxDialogData } from './tax-work.ts';

/** Opens the tax dialog; answers the tax as it was saved, nothing when the user left. */
export function editTax(dialogs: Dialogs, data: TaxDialogData, injector?: Injector): Promise<Account | undefined> {
  const dialog = import('./add-edit-tax.ts').then((file) => file.AddEditTaxComponent);
  return dialogs.open<Account>(dialog, data, { width: '560px', injector, growsDown: true }).result;
}
