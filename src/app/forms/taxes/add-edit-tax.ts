import { afterNextRender, Component, type ElementRef, inject, Injector, signal, viewChild } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { tax } from '../../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { AmountInput } from '../../core/look/amount-input.ts';
import { FormDialog } from '../../core/look/form-dialog.ts';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import { readDeviceSettings } from '../../../../books/core/settings/settings.ts';
import {
  emptyTaxForm,
  purchaseTax,
  saleTax,
  taxAccount,
  taxFormOf,
  taxOfName,
  type TaxForm,
  type TaxRules,
  usualTaxSide,
} from '../../../../books/core/accounts/tax-accounts.ts';
import { Books } from '../../core/books/books.ts';
import { openingDay } from '../services/opening-day.ts';
import { openingSides } from '../services/opening-sides.ts';
import { taxWork, type TaxDialogData } from './tax-work.ts';
import { TaxQuestions } from './tax-questions.ts';
import { Wrong } from '../../core/look/wrong.ts';

/** Makes and changes the taxes that documents can carry. */
@Component({
  selector: 'app-add-edit-tax',
  imports: [AmountInput, FormDialog, LoadingBtn, TaxQuestions, TranslocoPipe, Wrong],
  templateUrl: './add-edit-tax.html',
  styleUrl: './add-edit-tax.css',
})
export class AddEditTaxComponent {
  protected readonly data = inject<TaxDialogData>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, Account>>(MatDialogRef);
  private readonly books = inject(Books);
  private readonly texts = inject(TranslocoService);
  private readonly injector = inject(Injector);
  private readonly name = viewChild.required<ElementRef<HTMLInputElement>>('name');
  private readonly questions = viewChild.required(TaxQuestions);
  protected readonly work: (typeof taxWork)['add-tax'] = taxWork[this.data.formType] as never;

  protected readonly form = signal<TaxForm>(
    this.data.editData ? taxFormOf(this.data.editData) : emptyTaxForm(this.data.taxType ?? saleTax),
  );
  private readonly settings = readDeviceSettings(this.books.singleton('setting')?.['deviceSettings']);
  /** Opening balances carry the day on which the books were opened. */
  protected readonly openedOn = openingDay();
  protected readonly sides = openingSides()(tax);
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
    const { editData, formType, taxAccountList } = this.data;
    const name = this.form().taxName.trim();
    if (!name) return this.problem.set({ at: 'name', key: 'PLEASE_PROVIDE_ACCOUNT_NAME' });
    const others = taxAccountList ?? (this.books.rows('account') as unknown as readonly Account[]);
    const taxOf = (wanted: string) => taxOfName(others, wanted, editData?.uniqueKeyOfAccount);
    const namesake = taxOf(name);
    if (namesake) {
      const taxName = this.nameBeside(namesake, name);
      const isFree = !!taxName && !taxOf(taxName);
      if (isFree) this.propose(taxName);
      const key = isFree ? 'TAXES_NEED_TWO_NAMES' : 'TAX_WITH_SAME_NAME_ALREADY_EXIST_PLEASE_CHANGE';
      return this.problem.set({ at: 'name', key });
    }
    if (!editData && this.questions().asksForRate()) return;
    if (!this.work.stores) return this.dialog.close(this.account());

    if (this.isSaving()) return;
    this.isSaving.set(true);
    const key = editData?.uniqueKeyOfAccount;
    const form = { ...this.form(), key, staysHere: formType === 'edit-invoice-tax' };
    const saved = await this.books.save('tax', form, editData && { ...taxFormOf(editData), key });
    this.isSaving.set(false);
    if (saved.status !== 200) {
      return this.problem.set({ at: 'saving', key: saved.refusal ?? 'SOMETHING_WENT_WRONG' });
    }
    this.dialog.close(saved.data['accountList'][0] as unknown as Account);
  }

  /** Typing replaces it. */
  private propose(taxName: string): void {
    this.change({ taxName });
    afterNextRender(() => this.name().nativeElement.select(), { injector: this.injector });
  }

  /** Most people call the tax that they charge and the one that they pay the same. */
  private nameBeside({ taxDetailEntity }: Account, name: string): string | null {
    const { taxType } = this.form();
    if (!this.work.renames || taxDetailEntity!['taxType'] === taxType) return null;
    return this.texts.translate(taxType === purchaseTax ? 'NAMED_ON_PURCHASES' : 'NAMED_ON_SALES', { name });
  }

  private account(): Account {
    const { editData } = this.data;
    const openedOn = this.settings.bookKeepingStartDate;
    return taxAccount(this.form(), { orgId: this.books.orgId ?? 0, openedOn, syncFlag: editData ? 2 : 1 }, editData);
  }
}
