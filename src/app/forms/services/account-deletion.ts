import { inject, Injectable } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { moneyText } from '../../../../books/core/money/money-text.ts';
import { isBuiltIn } from '../../../../books/records/people/accounts.ts';
import { balanceOf } from '../../../../books/records/money/balances.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { Lookups } from '../lookups.ts';
import { Records } from './records.ts';

/** Deletes an account, also that of a customer or supplier, once somebody has agreed. */
@Injectable({ providedIn: 'root' })
export class AccountDeletion {
  private readonly dialogs = inject(Dialogs);
  private readonly lookups = inject(Lookups);
  private readonly notices = inject(Notices);
  private readonly records = inject(Records);
  private readonly texts = inject(TranslocoService);

  /** Answers whether it is gone. */
  async ask(account: Account): Promise<boolean> {
    const name = this.lookups.nameOf(account);
    if (isBuiltIn(account)) {
      await this.dialogs.tell(this.say('BUILT_IN_ACCOUNT_STAYS'), name);
      return false;
    }
    const agrees = await this.dialogs.confirm({
      title: this.say('DELETE_ONE', { name }),
      text: this.say('DO_YOU_WANT_TO_DELETE_TXT'),
      confirmButtonText: this.say('YES_DELETE_IT'),
      danger: true,
    });
    if (!agrees) return false;
    const answer = await this.records.save('noAccount', { key: account.uniqueKeyOfAccount });
    if (answer.status === 200) {
      this.notices.success('DELETED_NAMED', true, { names: name });
      return true;
    }
    const opening = moneyText(balanceOf(account).amount, this.records.office().settings);
    this.notices.error(('refusal' in answer && answer.refusal) || 'ACC_NOT_DELETED', true, { opening });
    return false;
  }

  private say = (key: string, of?: object): string => this.texts.translate<string>(key, of);
}
