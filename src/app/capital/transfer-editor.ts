/*
 * Edits one transfer between two cash or bank accounts, be it new or stored. The dossier feeds an
 * `Office`, from which the starting draft is built; `form` then holds what is entered and `safe`
 * what counts as untouched, and a difference between them means unsaved entries. Edits in the
 * template reach `form` through `change`, directly or by way of `choose`, and clear the problem
 * shown. Saving uses two checks: `isComplete` accepts accounts that are so far just typed names,
 * while `store` insists on real ones before it writes.
 */
import { afterNextRender, Component, computed, inject, signal, viewChild, viewChildren } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { moneyTypes } from '../../../books/core/accounts/account-types.ts';
import { same } from '../../../books/core/json-text.ts';
import { generateUUID } from '../../../books/core/keys.ts';
import { round2 } from '../../../books/core/money/rounding.ts';
import { transferEntries, transferFormOf, type TransferForm } from '../../../books/records/money/transactions.ts';
import { Office } from '../../../books/records/office.ts';
import { AmountInput } from '../core/look/amount-input.ts';
import { LeadsOn } from '../core/look/leads-on.ts';
import { Picker } from '../core/look/picker.ts';
import { Notices } from '../core/services/notices.ts';
import { AskedDossier } from '../forms/asked-dossier.ts';
import { EntryDate } from '../forms/entry-date.ts';
import { FormPage } from '../forms/form-page.ts';
import { Lookups } from '../forms/lookups.ts';
import { ledgerBehind } from '../forms/payments-behind.ts';
import { QuickCreate } from '../forms/quick-create.ts';
import { firstDate, followDay, isBeforeBooks, redated } from '../forms/services/first-date.ts';
import { Records } from '../forms/services/records.ts';
import { UnsavedEntries } from '../forms/unsaved-entries.ts';
import { EffectLine } from './effect-line.ts';

/**
 * While it is being filled in, a transfer may lack its accounts and its amount. `store` casts back
 * to `TransferForm` only after `check` has ruled these nulls out.
 */
type Draft = Omit<TransferForm, 'from' | 'to' | 'amount'> & {
  from: string | null;
  to: string | null;
  amount: number | null;
};

/**
 * The order matters: the pickers are rendered in it, `check` reads them as from and to, and the
 * first focus takes the last one for "to". Each `missingKey` must equal what `check` returns, or
 * the picker at fault is not marked.
 */
const sides = [
  { field: 'from', other: 'to', titleKey: 'FROM_ACC', missingKey: 'PLEASE_SELECT_FROM_ACCOUNT' },
  { field: 'to', other: 'from', titleKey: 'TO_ACC', missingKey: 'PLEASE_SELECT_TO_ACCOUNT' },
] as const;
type Side = (typeof sides)[number];

/** Money goes from one cash or bank account to another. */
@Component({
  selector: 'app-transfer-editor',
  hostDirectives: [LeadsOn],
  imports: [AmountInput, EffectLine, EntryDate, FormPage, Picker, TranslocoPipe],
  template: `
    <app-form-page
      [heading]="(storedKey ? 'EDIT_FUND_TRANSFER' : 'NEW_TRANSFER') | transloco"
      [saveText]="'SAVE' | transloco"
      [isSaving]="entries.isSaving()"
      (save)="entries.save(store, isComplete)"
      (leave)="leave()"
    >
      <div class="fields">
        @for (side of sides; track side.field) {
          <label class="field">
            <span>{{ side.titleKey | transloco }}</span>
            <app-picker
              creatable
              [choices]="choicesFor(form()[side.field])"
              [value]="form()[side.field]"
              [invalid]="problem() === side.missingKey && problem()"
              [create]="(name) => create(side, name)"
              (valueChange)="choose(side, $event)"
            />
          </label>
        }
        <label class="field">
          <span>{{ 'AMT_LABEL' | transloco }}</span>
          <app-amount-input
            #amount
            [value]="form().amount"
            [invalid]="problem() === 'AMOUNT_CANT_BE_ZERO' && problem()"
            (valueChange)="change({ amount: $event })"
          />
        </label>
        <app-entry-date [date]="form().date" (dateChange)="change({ date: $event })" />
        <label class="field">
          <span>{{ 'TRANSACTION_NO' | transloco }}</span>
          <input class="input" readonly tabindex="-1" [value]="number()" />
        </label>
        <label class="field">
          <span>{{ 'NOTE' | transloco }}</span>
          <input #notes class="input" [value]="form().notes" (input)="change({ notes: notes.value })" />
        </label>
      </div>
      @if (problem(); as key) {
        <p class="error" role="alert">{{ key | transloco }}</p>
      }
      <app-effect-line
        [entries]="posted()"
        [office]="office()"
        [date]="form().date"
        [record]="['fundTransfer', form().key]"
      />
    </app-form-page>
  `,
  styles: `
    :host {
      display: contents;
    }
    .fields {
      display: grid;
      grid-template-columns: minmax(0, 1fr) minmax(0, 1fr);
      gap: var(--s4);
    }
    .error {
      margin-top: var(--s3);
    }
    app-effect-line {
      margin-top: var(--s4);
    }
  `,
})
export class TransferEditor {
  private readonly lookups = inject(Lookups);
  private readonly notices = inject(Notices);
  private readonly quickCreate = inject(QuickCreate);
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  /**
   * A snapshot is read once, so the key and the starting draft stay fixed for the life of the
   * component.
   */
  private readonly route = inject(ActivatedRoute).snapshot;
  protected readonly storedKey: string | undefined = this.route.params['editTransferId'];

  private readonly asked = new AskedDossier(
    () => ({ records: this.storedKey ? [['fundTransfer', this.storedKey]] : [], numbers: { transfer: 1 } }),
    this.route.data['dossier'],
  );
  /**
   * Field initialisers run from top to bottom: `asked` must stand before this, and this before
   * `opened` and `start`, which read the office at once.
   */
  protected readonly office = computed(() => new Office(this.asked.books()));
  private readonly opened = this.openedForm();
  private readonly start: Draft = this.opened ?? this.newForm();
  /**
   * `form` and `safe` start from the same draft, so a page just opened has nothing unsaved.
   */
  protected readonly form = signal(this.start);
  /** The form as it stood when nothing had been entered. */
  private readonly safe = signal(this.start);
  private readonly found = signal<string | null>(null);
  /** What was found wrong, as long as no new name stands there that mends it. */
  protected readonly problem = computed(() => (this.found() === this.check(true) ? this.found() : null));
  protected readonly entries = inject(UnsavedEntries).watch(() => !same(this.form(), this.safe()));

  protected readonly sides = sides;
  /**
   * A stored transfer keeps its own number. A new one has null there and shows the first number
   * the dossier offers, or nothing while there is none.
   */
  protected readonly number = computed(() => this.form().number ?? this.asked.dossier().numbers['transfer']?.[0] ?? '');
  protected readonly posted = computed(() => transferEntries(this.form()));

  private readonly amount = viewChild.required<AmountInput>('amount');
  private readonly accounts = viewChildren(Picker);

  constructor() {
    // Only a form without a stored transfer follows the day. Both signals are handed over, because
    // a date moved in `form` alone would make an untouched form look edited.
    if (!this.opened) followDay([this.form, this.safe], this.office, redated);
    // The fields exist only after rendering. With "to" already filled the amount comes next;
    // otherwise the focus goes to the last picker, which is "to".
    afterNextRender(() => (this.form().to ? this.amount() : this.accounts().at(-1)!).focus());
  }

  /**
   * Undefined when no row is found, and the page then starts as a new transfer.
   */
  private openedForm(): TransferForm | undefined {
    const stored = this.office().row('fundTransfer', this.storedKey);
    return stored && transferFormOf(stored);
  }

  /** Mostly what is in the till goes to the bank. */
  private newForm(): Draft {
    // With exactly two accounts both sides are filled, the first as "from" and the second as "to".
    // With three or more, "to" stays null because the choice is open; with one, there is nothing
    // to put there.
    const [from, to, ...others] = this.lookups.cashAndBank();
    return {
      key: generateUUID('BankCashTransferEntity'),
      number: null,
      date: firstDate(this.office()),
      notes: '',
      from: from?.key ?? null,
      to: others.length ? null : (to?.key ?? null),
      amount: null,
    };
  }

  protected choicesFor(chosen: string | null) {
    return this.lookups.withChosen(this.lookups.cashAndBank(), this.office().account(chosen));
  }

  /** Nothing goes from an account to itself: who chooses what stands on the other side turns the two round. */
  protected choose({ field, other }: Side, account: string | null): void {
    // Both values are read before the change, as the swap needs the old ones. With A to B,
    // choosing B as "from" gives B to A. The test for a non-empty `account` matters when a side is
    // cleared: with A in "from" and nothing in "to", both compared values would be null, and A
    // would jump to the other side.
    const { [field]: before, [other]: opposite } = this.form();
    this.change({ [field]: account, ...(account && account === opposite && { [other]: before }) });
  }

  protected change(changes: Partial<Draft>): void {
    this.form.update((form) => ({ ...form, ...changes }));
    this.found.set(null);
  }

  protected async create(side: Side, name: string): Promise<boolean> {
    // The new account goes through `choose` like a picked one. If none comes back, the side stays
    // as it was and the picker is told false.
    const account = await this.quickCreate.account({ types: moneyTypes, name });
    if (account) this.choose(side, account.uniqueKeyOfAccount);
    return !!account;
  }

  /** But for accounts that are still to be made. */
  protected readonly isComplete = (): boolean => {
    this.found.set(this.check(true));
    return !this.found();
  };

  /**
   * Returns the first problem in the order of the tests, or null. With `isNamed`, a new name typed
   * into a picker stands in for the missing account.
   */
  private check(isNamed = false): string | null {
    const { from, to, amount } = this.form();
    const [isFromNamed, isToNamed] = this.accounts().map((field) => isNamed && !!field.newName());
    if (!from && !isFromNamed) return 'PLEASE_SELECT_FROM_ACCOUNT';
    if (!to && !isToNamed) return 'PLEASE_SELECT_TO_ACCOUNT';
    // The amount is rounded before the test, so 0.004 counts as zero and is refused, as are an
    // empty and a negative amount.
    if (!(round2(amount ?? 0) > 0)) return 'AMOUNT_CANT_BE_ZERO';
    return isBeforeBooks(this.form().date, this.office()) ? 'DATE_BEFORE_BOOKS' : null;
  }

  /**
   * An arrow function in a field, since the template hands it over as a value and `this` must stay
   * bound.
   */
  protected readonly store = async (): Promise<boolean> => {
    // Checked again without allowing for typed names: a name for which no account was made now
    // counts as missing and stops the save.
    this.found.set(this.check());
    if (this.found()) return false;
    const saved = await this.records.saveWritten('transfer', this.form() as TransferForm, this.opened);
    // Any status but 200 leaves `record` undefined, so the notice gets no number.
    const [record] = saved.status === 200 ? saved.data['fundTransferList'] : [];
    const isStored = this.notices.outcome(saved, { key: 'TRANSACTION_SAVED', of: { number: record?.['formatNo'] } });
    // If a navigation is already under way, starting another here would cancel it and take the
    // user elsewhere.
    if (isStored && !this.router.currentNavigation()) this.leave();
    return isStored;
  };

  protected leave(): void {
    void this.router.navigateByUrl(ledgerBehind(this.route) ?? '/cash-bank-transfer');
  }
}
