import { inject, Injectable, signal } from '@angular/core';
import { Router } from '@angular/router';
import { customer, sale, supplier } from '../../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { same } from '../../../../books/core/json-text.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import type { AccountForm } from '../../../../books/records/people/accounts.ts';
import { Books } from '../../core/books/books.ts';
import { Records } from '../../forms/services/records.ts';
import { UnsavedEntries } from '../../forms/unsaved-entries.ts';
import { broughtBack, emptyAccountForm, nameProblem, type NameProblem } from './account-form.ts';

/** The lists in which people stand, as addresses name them. */
const listNames: Partial<Record<number, string>> = { [customer]: 'customers', [supplier]: 'suppliers' };

/** The account that someone is entering, in a dialog or on a page. Nothing but the user changes it. */
@Injectable()
export class OpenAccount {
  private readonly books = inject(Books);
  private readonly dialogs = inject(Dialogs);
  private readonly records = inject(Records);
  private readonly notices = inject(Notices);
  private readonly router = inject(Router);

  readonly start = signal<AccountForm>(emptyAccountForm(sale));
  readonly form = signal<AccountForm>(emptyAccountForm(sale));
  readonly problem = signal<NameProblem | null>(null);
  /** The key of an account that this one takes in. */
  readonly joined = signal<string | null>(null);

  readonly isUnsaved = (): boolean => !same(this.form(), this.start());
  private readonly entries = inject(UnsavedEntries).watch(this.isUnsaved);
  readonly isSaving = this.entries.isSaving;

  begin(form: AccountForm): void {
    this.start.set(form);
    this.enter(form);
  }

  enter(form: AccountForm): void {
    this.form.set(form);
    this.problem.set(null);
  }

  change = (changes: Partial<AccountForm>) => this.enter({ ...this.form(), ...changes });

  /**
   * The account as it is stored now; null when something is wrong, which the user has been told, or when the form
   * `asksForMore`.
   */
  save = (asksForMore: () => boolean): Promise<Account | null> =>
    this.entries.save(async () => {
      // Both have the same name until one of them is gone.
      const others = this.joined() ? [] : (this.books.rows('account') as readonly unknown[] as readonly Account[]);
      this.problem.set(nameProblem(this.form(), others));
      return this.problem() || asksForMore() ? null : this.store(this.form(), this.start());
    });

  /** The same for the deleted account that has the name. */
  bringBack = (): Promise<Account | null> =>
    this.entries.save(() => this.store(broughtBack(this.problem()!.deleted!, this.form())));

  /** To where the one that has the name takes this one in. A name that was typed alone is no loss. */
  joinBearer(): void {
    const { uniqueKeyOfAccount, accountType } = this.problem()!.bearer!;
    const { key: accountKey, accountName } = this.start();
    if (same({ ...this.form(), accountName }, this.start())) {
      this.begin(this.start());
      this.dialogs.closeWithScreen();
    }
    const queryParams = { accountKey, formType: listNames[accountType] };
    void this.router.navigate(['/accounts', uniqueKeyOfAccount, 'mergeAccount'], { queryParams });
  }

  private async store(form: AccountForm, opened?: AccountForm): Promise<Account | null> {
    const duplicate = this.joined();
    const saved = await (duplicate
      ? this.records.save('mergedAccounts', { kept: form, duplicate }, opened && { kept: opened, duplicate })
      : this.records.saveWritten('account', form, opened));
    const done = { key: duplicate ? 'MERGED_NAMED' : 'SAVED_NAMED', of: { name: form.accountName } };
    const isStored = this.notices.outcome(saved, done) && saved.status === 200;
    return isStored ? (saved.data['accountList'][0] as unknown as Account) : null;
  }
}
