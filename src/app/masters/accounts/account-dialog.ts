import { Component, computed, inject } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { FormDialog } from '../../core/look/form-dialog.ts';
import { Icon } from '../../core/look/icon.ts';
import { accountFormOf } from '../../../../books/records/opened-forms.ts';
import { emptyAccountForm, wordsFor } from './account-form.ts';
import { AccountFields } from './account-fields.ts';
import { OpenAccount } from './open-account.ts';

export interface AccountDialogData {
  /** The kinds to choose from; the first one is proposed. */
  types: readonly number[];
  name?: string;
  edit?: Account;
  /** Leads to all that was done with whom the account stands for. */
  showLedger?: () => void;
  /** It was there before the books began. */
  isOld?: boolean;
}

/** Makes or changes an account, a customer or a supplier on the way; answers it as it is stored. */
@Component({
  selector: 'app-add-account-dialog',
  imports: [AccountFields, FormDialog, Icon, TranslocoPipe],
  providers: [OpenAccount],
  template: `
    <app-form-dialog
      [heading]="(data.edit ? words().editKey : words().newKey) | transloco"
      [saveText]="words().saveKey | transloco"
      [isSaving]="open.isSaving()"
      (save)="close(open.save(fields.asksForMore))"
    >
      <app-account-fields #fields [types]="data.types" [isOld]="data.isOld" (bringBack)="close(open.bringBack())" />
      <ng-container foot>
        @if (data.showLedger; as show) {
          <button type="button" class="btn bare" (click)="show()">
            <app-icon name="menu_book" /> {{ 'BOUGHT_PAID_OWED' | transloco }}
          </button>
          <span class="grow"></span>
        }
        @if (!data.edit) {
          <span class="note grow">{{ 'CHOSEN_WHEN_SAVED' | transloco }}</span>
        }
      </ng-container>
    </app-form-dialog>
  `,
})
export class AddAccountDialogComponent {
  protected readonly data = inject<AccountDialogData>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, Account>>(MatDialogRef);
  protected readonly open = inject(OpenAccount);
  protected readonly words = computed(() => wordsFor(this.open.form().accountType));

  constructor() {
    const { edit, types, name } = this.data;
    this.open.begin(edit ? accountFormOf(edit) : emptyAccountForm(types[0], name));
  }

  protected async close(saving: Promise<Account | null>): Promise<void> {
    const account = await saving;
    if (account) this.dialog.close(account);
  }
}
