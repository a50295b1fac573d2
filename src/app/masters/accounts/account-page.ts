import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  type OnInit,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { customer, sale, supplier } from '../../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { accountFormOf } from '../../../../books/records/opened-forms.ts';
import { EventHub } from '../../core/services/events.ts';
import { Records } from '../../forms/services/records.ts';
import { emptyAccountForm, offeredTypes, ofKind, typesFor, wordsFor } from './account-form.ts';
import { AccountFields, writtenFields } from './account-fields.ts';
import { FormPage } from '../../forms/form-page.ts';
import { OtherValues } from '../other-values.ts';
import { OpenAccount } from './open-account.ts';

/** The lists that an account can be opened from, by the name that the address carries. */
const lists: Record<string, string> = {
  'tax-account': '/accounts/tax-account',
  'receivable-Payable': '/accounts/receivable-payable/1',
  payable: '/accounts/receivable-payable/2',
  'cash-bank-balance': '/accounts/cash-bank-balance',
  'merge-account': '/settings/merge-account/1',
  customers: '/clients/1',
  suppliers: '/clients/2',
};

const partyTypes: Record<string, number> = { 1: customer, 2: supplier };

/** Makes an account of any kind, and changes those that exist. */
@Component({
  selector: 'app-account-add-edit',
  imports: [AccountFields, FormPage, OtherValues, TranslocoPipe],
  providers: [OpenAccount],
  template: `
    <app-form-page
      [heading]="(open.joined() ? 'MERGE_ACCOUNT' : stored() ? words().editKey : words().newKey) | transloco"
      [saveText]="(open.joined() ? 'MERGE_SAVE' : words().saveKey) | transloco"
      [hint]="open.joined() ? ('MERGE_HINT' | transloco: { name: duplicate()?.nameOfAccount }) : ''"
      [isSaving]="open.isSaving()"
      (save)="leave(open.save(fields.asksForMore))"
      (leave)="goBack()"
    >
      @if (duplicate(); as duplicate) {
        <app-other-values
          [fields]="writtenFields"
          [kept]="written(stored()!)"
          [duplicate]="written(duplicate)"
          [form]="{ narration: open.form().narration, ...open.form().contact }"
          (take)="take($event)"
        />
      }
      <app-account-fields
        #fields
        [types]="types()"
        (bringBack)="leave(open.bringBack())"
        (keydown.enter)="askKind($event)"
      />
    </app-form-page>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class AccountAddEditComponent implements OnInit {
  /** The account that is changed; without one a new account is made. */
  readonly accountId = input<string>();
  /** Another one of the same name, which it takes in. */
  readonly accountKey = input<string>();
  /** The list that the account was opened from. */
  readonly formType = input<string>();
  /** Customers (1) and suppliers (2) have an address of their own, under which nothing else is made. */
  readonly clientType = input<string>();

  protected readonly writtenFields = writtenFields;
  protected readonly open = inject(OpenAccount);
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  private readonly fields = viewChild.required(AccountFields);

  protected readonly words = computed(() => wordsFor(this.open.form().accountType));
  /** As it was when the page opened: it stays the page of this account, whatever becomes of that. */
  protected readonly stored = computed(() => {
    const key = this.accountId();
    return untracked(() => this.records.office().account(key));
  });
  protected readonly duplicate = computed(() => this.records.office().account(this.accountKey()));
  private readonly party = computed(() => partyTypes[this.clientType()!]);
  protected readonly types = computed(() => {
    if (this.stored()) return typesFor(this.stored()!);
    return this.party() ? [this.party()] : offeredTypes(this.records.office().settings);
  });
  /** What was chosen in the menu for new accounts, also while the page is open. */
  private readonly wanted = signal(sale, { equal: () => false });

  constructor() {
    const events = inject(EventHub);
    inject(DestroyRef).onDestroy(events.on('accountType', (type) => this.wanted.set(type), { replay: true }));
    events.forget('accountType');
    effect(() => {
      const type = this.wanted();
      untracked(() => {
        if (this.stored() || !this.types().includes(type)) return;
        const form = ofKind(this.open.form(), { accountType: type });
        // A kind alone is nothing that could be lost.
        if (this.open.isUnsaved()) this.open.enter(form);
        else this.open.begin(form);
      });
    });
    afterNextRender(() => this.fields().focus());
  }

  /** What comes from other devices later leaves the form as it is. */
  ngOnInit(): void {
    const [stored, duplicate] = [this.stored(), this.duplicate()];
    if (stored && duplicate) this.open.joined.set(duplicate.uniqueKeyOfAccount);
    this.open.begin(stored ? accountFormOf(stored, duplicate) : emptyAccountForm(this.types()[0]));
  }

  /** Whether Enter was pressed where the kind is chosen. */
  private isKindSeen = false;

  /** An account stays what it is: a name alone does not make it one for sales. */
  protected askKind(event: Event): void {
    const { accountName, accountType } = this.open.form();
    const place = event.target as Element;
    const isKind = place.matches('select');
    if (!accountName.trim() || !(isKind || place.matches('app-name-field input')) || this.isKindSeen) return;
    if (this.open.problem() || accountType !== sale || this.stored()) return;
    event.preventDefault();
    this.isKindSeen = isKind;
    this.fields().askKind();
  }

  protected written = ({ narration, clientEntity }: Account) => ({ ...clientEntity, narration });

  protected take(values: Readonly<Record<string, unknown>>): void {
    this.open.change('narration' in values ? values : { contact: { ...this.open.form().contact, ...values } });
  }

  protected async leave(saving: Promise<Account | null>): Promise<void> {
    const account = await saving;
    if (account && !this.router.currentNavigation()) this.goBack(account);
  }

  protected goBack(account?: Account): void {
    // A supplier that was deleted stays one, though it was brought back in the form for customers.
    const type = account ? (account.accountType === supplier ? 2 : 1) : this.clientType();
    const list = this.party() ? `/clients/${type}` : (lists[this.formType()!] ?? '/accounts');
    void this.router.navigateByUrl(list, { state: { accountUniqueKey: account?.uniqueKeyOfAccount } });
  }
}
