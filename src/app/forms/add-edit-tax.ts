import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import type { Account } from '../../../books/core/accounts.ts';
import { dateText } from '../../../books/core/date-text.ts';
import { AmountInput } from '../core/look/amount-input.ts';
import { DialogFrame } from '../core/look/dialog-frame.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { readDeviceSettings } from '../../../books/core/settings.ts';
import {
  emptyTaxForm,
  saleTax,
  taxAccount,
  taxAlreadyExists,
  taxFormOf,
  type TaxForm,
  type TaxRules,
  usualTaxSide,
} from '../../../books/core/tax-accounts.ts';
import { Books } from '../core/books/books.ts';
import { isUnsent } from '../../../protocol/rows.ts';
import { taxWork, type TaxDialogData } from './edit-tax.ts';
import { TaxQuestions } from './tax-questions.ts';

/** Makes and changes the taxes that documents can carry. */
@Component({
  selector: 'app-add-edit-tax',
  imports: [AmountInput, DialogFrame, LoadingBtn, TaxQuestions, TranslocoPipe],
  templateUrl: './add-edit-tax.html',
  styleUrl: './add-edit-tax.css',
})
export class AddEditTaxComponent {
  protected readonly data = inject<TaxDialogData>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, Account>>(MatDialogRef);
  private readonly books = inject(Books);
  protected readonly work: (typeof taxWork)['add-tax'] = taxWork[this.data.formType] as never;

  protected readonly form = signal<TaxForm>(
    this.data.editData ? taxFormOf(this.data.editData) : emptyTaxForm(this.data.taxType ?? saleTax),
  );
  private readonly settings = readDeviceSettings(this.books.singleton('setting')?.['deviceSettings']);
  /** Opening balances carry the day on which the books were opened. */
  protected readonly openedOn = dateText(this.settings.bookKeepingStartDate, this.settings);
  protected readonly problem = signal<{ at: 'name' | 'saving'; key: string } | null>(null);
  protected readonly isSaving = signal(false);

  protected change(changes: Partial<TaxForm>): void {
    this.form.update((form) => ({ ...form, ...changes }));
    this.problem.set(null);
  }

  /** A tax on sales begins on the other side than one on purchases, until there is an amount that stands on one. */
  protected changeRules(rules: TaxRules): void {
    const isOther = rules.taxType !== this.form().taxType && !this.form().openingBalance;
    this.change({ ...rules, ...(isOther && { openingBalanceType: usualTaxSide(rules.taxType) }) });
  }

  protected applyTaxStatus(enable: number): Promise<void> {
    this.change({ enable });
    return this.submit();
  }

  protected async submit(): Promise<void> {
    const { editData, taxAccountList } = this.data;
    const name = this.form().taxName.trim();
    if (!name) return this.problem.set({ at: 'name', key: 'PLEASE_PROVIDE_ACCOUNT_NAME' });
    const others = taxAccountList ?? (this.books.rows('account') as unknown as readonly Account[]);
    if (taxAlreadyExists(others, name, editData?.uniqueKeyOfAccount)) {
      return this.problem.set({ at: 'name', key: 'TAX_WITH_SAME_NAME_ALREADY_EXIST_PLEASE_CHANGE' });
    }
    const tax = this.account();
    if (!this.work.stores) return this.dialog.close(tax);

    if (this.isSaving()) return;
    this.isSaving.set(true);
    const saved = await this.books.save('made', { accountList: [tax as never] });
    this.isSaving.set(false);
    if (saved.status !== 200) return this.problem.set({ at: 'saving', key: 'SOMETHING_WENT_WRONG' });
    this.dialog.close(saved.data['accountList'][0] as unknown as Account);
  }

  private account(): Account {
    const openedOn = this.settings.bookKeepingStartDate;
    const place = { orgId: this.books.orgId ?? 0, openedOn, syncFlag: this.syncFlag() };
    return taxAccount(this.form(), place, this.data.editData);
  }

  /** What is changed for one document stays on this device, unless the tax has yet to be sent anyway. */
  private syncFlag(): number {
    const { formType, editData } = this.data;
    if (!editData) return 1;
    if (formType !== 'edit-invoice-tax') return 2;
    return isUnsent(editData) ? editData.syncFlag : 3;
  }
}
