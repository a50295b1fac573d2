import { Component, computed, DestroyRef, inject, signal, viewChild } from '@angular/core';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { bank, cash } from '../../../../books/core/accounts/account-types.ts';
import { generateUUID } from '../../../../books/core/keys.ts';
import { AmountInput } from '../../core/look/amount-input.ts';
import { Icon } from '../../core/look/icon.ts';
import { IconButton } from '../../core/look/icon-button.ts';
import { UnreadAmounts } from '../../core/services/unread-amounts.ts';
import { moneyText } from '../../../../books/core/money/money-text.ts';
import { AccountEntry } from '../entry/account-entry.ts';
import { EntryField } from '../entry/entry-field.ts';
import { FirstSteps } from './first-steps.ts';

/** Where the money is when the books open. */
@Component({
  selector: 'app-money-step',
  imports: [AmountInput, EntryField, Icon, IconButton, TranslocoPipe],
  templateUrl: './money-step.html',
  styleUrls: ['./steps.css', './money-step.css'],
})
export class MoneyStep {
  private readonly amounts = inject(UnreadAmounts);
  private readonly entry = inject(AccountEntry);
  private readonly texts = inject(TranslocoService);
  private readonly field = viewChild.required(EntryField);
  protected readonly steps = inject(FirstSteps);
  protected readonly kinds = [
    { accountType: bank, textKey: 'BANK' },
    { accountType: cash, textKey: 'CASH' },
  ];
  protected readonly accountType = signal(bank);
  protected readonly name = signal('');
  protected readonly openingBalance = signal<number | null>(null);
  protected readonly accounts = computed(() =>
    this.steps.money().map((account) => ({
      ...account,
      kindKey: this.kindKey(account.accountType),
      balance: (account.openingBalance < 0 ? '−' : '') + moneyText(account.openingBalance, this.steps.settings()),
    })),
  );

  constructor() {
    // Whoever goes on without pressing the button means the account all the same, and a balance needs no name for it.
    inject(DestroyRef).onDestroy(() =>
      this.keep(this.openingBalance() ? this.texts.translate(this.kindKey(this.accountType())) : ''),
    );
  }

  private kindKey(type: number): string {
    return this.kinds.find(({ accountType }) => accountType === type)!.textKey;
  }

  /** Enter leads from the name to what lies there. */
  protected goOn(event: Event, balance: AmountInput): void {
    if (!this.name().trim()) return this.enter(event);
    event.preventDefault();
    balance.focus();
  }

  /** Enter adds what was typed; when nothing was, it goes on. */
  protected enter(event: Event): void {
    if (!this.name().trim() && this.openingBalance() === null) return;
    event.preventDefault();
    this.addCashBankAccounts();
  }

  protected addCashBankAccounts(): void {
    if (this.amounts.hold()) return;
    const isKept = this.keep();
    this.steps.problem.set(isKept ? null : this.entry.problem('PLEASE_ENTER_ACCOUNT_NAME', 'account'));
    if (!isKept) return;
    this.name.set('');
    this.openingBalance.set(null);
    this.field().focus();
  }

  /** Answers whether there was an account to keep. */
  private keep(usualName = ''): boolean {
    const name = this.name().trim() || usualName;
    const account = {
      key: generateUUID('AccountsEntity'),
      accountType: this.accountType(),
      name,
      openingBalance: this.openingBalance() ?? 0,
    };
    if (name) this.steps.money.update((accounts) => [...accounts, account]);
    return !!name;
  }

  protected deleteAccount(key: string): void {
    this.steps.money.update((accounts) => accounts.filter((account) => account.key !== key));
    this.field().focus();
  }
}
