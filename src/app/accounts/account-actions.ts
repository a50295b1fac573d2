import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoService } from '@jsverse/transloco';
import { expense, indirectExpense, moneyTypes } from '../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../books/core/accounts/accounts.ts';
import { isBuiltIn } from '../../../books/records/people/accounts.ts';
import { accountFormOf } from '../../../books/records/opened-forms.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { Lookups } from '../forms/lookups.ts';
import { AccountDeletion } from '../forms/services/account-deletion.ts';
import { Records } from '../forms/services/records.ts';
import type { RowAction } from '../lists/list-screen.ts';

/** What can be done with an account itself. */
@Injectable({ providedIn: 'root' })
export class AccountActions {
  private readonly deletion = inject(AccountDeletion);
  private readonly dialogs = inject(Dialogs);
  private readonly records = inject(Records);
  private readonly lookups = inject(Lookups);
  private readonly notices = inject(Notices);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);

  /** `from` names the list that an editor leads back to. */
  of(from: string): RowAction<Account>[] {
    return [
      {
        titleKey: 'EDIT',
        icon: 'edit',
        fits: (account) => !isBuiltIn(account) || moneyTypes.includes(account.defaultAccount),
        run: ({ uniqueKeyOfAccount }) =>
          void this.router.navigate(['/accounts', uniqueKeyOfAccount, 'edit'], { queryParams: { formType: from } }),
      },
      {
        titleKey: 'CONVERT_TO_INDIRECT_EXP',
        icon: 'swap_vert',
        fits: ({ accountType }) => accountType === expense,
        run: (account) => void this.convert(account, indirectExpense, 'INDIRECT_EXPENSE_TXT'),
      },
      {
        titleKey: 'CONVERT_TO_DIRECT_EXP',
        icon: 'swap_vert',
        fits: ({ accountType }) => accountType === indirectExpense,
        run: (account) => void this.convert(account, expense, 'DIRECT_EXPENSE_TXT'),
      },
      { titleKey: 'DELETE', icon: 'delete', keys: 'Delete', run: (account) => void this.deletion.ask(account) },
    ];
  }

  /** A direct expense belongs to what is sold, an indirect one to running the business. */
  private async convert(account: Account, accountType: number, textKey: string): Promise<void> {
    const name = this.lookups.nameOf(account);
    const title = this.say('CONVERT_ACCOUNT', { name });
    if (!(await this.dialogs.confirm({ title, text: this.say(textKey) }))) return;
    const opened = accountFormOf(account);
    const saved = await this.records.save('account', { ...opened, accountType }, opened);
    this.notices.outcome(saved, { key: 'SAVED_NAMED', of: { name } });
  }

  private say = (key: string, of?: object): string => this.texts.translate<string>(key, of);
}
