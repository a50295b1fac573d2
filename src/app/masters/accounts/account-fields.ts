import { NgTemplateOutlet } from '@angular/common';
import {
  booleanAttribute,
  Component,
  computed,
  type ElementRef,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { selectAccountTypeList } from '../../../../books/core/accounts/account-kinds.ts';
import { owedTypes, tax } from '../../../../books/core/accounts/account-types.ts';
import { AmountInput } from '../../core/look/amount-input.ts';
import { Icon } from '../../core/look/icon.ts';
import { translateTitle } from '../../../../books/core/tables/translate-title.ts';
import type { ContactFields } from '../../../../books/records/people/accounts.ts';
import type { Side } from '../../../../books/records/record-types.ts';
import { kindsOfCost } from '../../forms/kinds-of-cost.ts';
import { NameField } from '../../forms/name-field.ts';
import { openingDay } from '../../forms/services/opening-day.ts';
import { openingSides } from '../../forms/services/opening-sides.ts';
import { Records } from '../../forms/services/records.ts';
import { TaxQuestions } from '../../forms/taxes/tax-questions.ts';
import { isParty, ofKind } from './account-form.ts';
import { OpenAccount } from './open-account.ts';

const contactFields = [
  { name: 'contactPersonName', labelKey: 'CONTACT_PERSON', hintKey: 'OPTIONAL', type: 'text' },
  { name: 'number', labelKey: 'CONTACT_NUMBER', hintKey: 'OPTIONAL', type: 'tel' },
  { name: 'email', labelKey: 'EMAIL', hintKey: 'OPTIONAL', type: 'email' },
  { name: 'businessId', labelKey: 'BUSINESS_ID', hintKey: 'OPTIONAL', type: 'text' },
] as const;
const address = { name: 'address', labelKey: 'ADDRESS', hintKey: 'ADDRESS_LINE' } as const;
const furtherFields = [
  { name: 'shippingAddress', labelKey: 'SHIPPING_ADDRESS', hintKey: 'ADDRESS_LINE' },
  { name: 'businessDetail', labelKey: 'BUSINESS_DETAILS', hintKey: 'OPTIONAL' },
] as const;

/** All that two entries of one customer may say in their own way. */
export const writtenFields: readonly { name: string; labelKey: string }[] = [
  ...[...contactFields, address, ...furtherFields],
  { name: 'narration', labelKey: 'ENTER_NOTES' },
];

/** What is asked about an account, a customer or a supplier, in a dialog as on a page. Only the name is needed. */
@Component({
  selector: 'app-account-fields',
  imports: [AmountInput, Icon, NameField, NgTemplateOutlet, TaxQuestions, TranslocoPipe],
  templateUrl: './account-fields.html',
  styleUrls: ['../fields.css', './account-fields.css'],
})
export class AccountFields {
  /** The kinds to choose from; a single one is not asked for. */
  readonly types = input.required<readonly number[]>();
  /** It was there before the books began: without its opening balance it is not made. */
  readonly isOld = input(false, { transform: booleanAttribute });
  readonly bringBack = output<void>();

  protected readonly open = inject(OpenAccount);
  private readonly records = inject(Records);
  private readonly texts = inject(TranslocoService);
  private readonly name = viewChild.required(NameField);
  private readonly taxQuestions = viewChild(TaxQuestions);
  private readonly type = viewChild<ElementRef<HTMLSelectElement>>('type');

  protected readonly contactFields = contactFields;
  protected readonly address = address;
  protected readonly furtherFields = furtherFields;
  protected readonly tax = tax;
  protected readonly ofKind = ofKind;
  protected readonly kindsOfCost = kindsOfCost;

  protected readonly form = this.open.form;
  /** Who has the name that was entered. */
  protected readonly bearer = computed(() => {
    const bearer = this.open.problem()?.bearer;
    return bearer && { name: bearer.nameOfAccount, clientTag: this.titleOf(bearer.accountType) };
  });
  protected readonly isParty = computed(() => isParty(this.form().accountType));
  protected readonly isOwed = computed(() => owedTypes.includes(this.form().accountType));
  protected readonly typeChoices = computed(() =>
    selectAccountTypeList()
      .filter(({ id }) => this.types().includes(id))
      .map(({ id }) => ({ id, title: this.titleOf(id) })),
  );
  /** The organisation's own word for tax numbers. */
  protected readonly taxIdName = computed(() => this.records.office().settings.customFields.taxId);
  protected readonly openedOn = openingDay();
  protected readonly sidesOf = openingSides();
  /** What a stored account holds is shown at once. */
  protected readonly isLong = computed(() => {
    const { contact, narration } = this.open.start();
    return Boolean(narration || contact?.shippingAddress || contact?.businessDetail);
  });

  focus(): void {
    this.name().focus();
  }

  /** Whoever stands there already sees what there is to choose. */
  askKind(): void {
    const list = this.type()!.nativeElement;
    if (document.activeElement === list) list.showPicker();
    else list.focus();
  }

  private readonly isAsked = signal(false);
  protected readonly lacksOpening = computed(() => this.isAsked() && !this.form().openingBalance);

  /** Whether the user was led to what a new one still lacks. */
  readonly asksForMore = (): boolean => {
    if (this.form().key) return false;
    this.isAsked.set(this.isOld());
    return this.lacksOpening() || !!this.taxQuestions()?.asksForRate();
  };

  protected titleOf(type: number): string {
    const { title } = selectAccountTypeList().find(({ id }) => id === type)!;
    return translateTitle(title, (key) => this.texts.translate(key));
  }

  protected contactOf = (field: keyof ContactFields): string => this.form().contact?.[field] ?? '';

  protected changeContact(field: keyof ContactFields, text: string): void {
    this.open.change({ contact: { ...this.form().contact, [field]: text } });
  }

  protected changeSide(side: number): void {
    this.open.change({ balanceType: side as Side });
  }
}
