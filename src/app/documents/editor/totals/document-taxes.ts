import { computed, inject, signal, type Signal, type WritableSignal } from '@angular/core';
import type { Account } from '../../../../../books/core/accounts/accounts.ts';
import { isNotClaimed } from '../../../../../books/core/accounts/tax-accounts.ts';
import { same } from '../../../../../books/core/json-text.ts';
import type { DeviceSettings } from '../../../../../books/core/settings/settings.ts';
import type { Decimals, Tax } from '../../../../../books/records/documents/amounts.ts';
import type { DocumentForm } from '../../../../../books/records/documents/document-form.ts';
import type { DocumentKind } from '../../../../../books/records/documents/document-kinds.ts';
import { Office } from '../../../../../books/records/office.ts';
import { Books } from '../../../core/books/books.ts';
import { turned, withTaxOnLines } from '../changes.ts';
import type { LineDraft } from '../lines/line-draft.ts';
import {
  asBorne,
  freshTax,
  offeredTaxes,
  scopeOf,
  taxesOf,
  usesTaxes,
  usualTaxes,
  type TaxScope,
} from '../../../forms/taxes/offered-taxes.ts';

/** The document that taxes stand on. */
interface Taxed {
  readonly kind: DocumentKind;
  readonly settings: Signal<DeviceSettings>;
  readonly decimals: Signal<Decimals>;
  readonly start: DocumentForm | null;
  readonly form: WritableSignal<DocumentForm>;
  readonly isStored: boolean;
  /** The line that is being written. */
  readonly draft: WritableSignal<LineDraft>;
  readonly isLineBegun: Signal<boolean>;
}

/** Mostly a document changes and its taxes do not: then nobody who follows these has anything to do. */
const unlessSame = { equal: same };

/** The taxes of an open document: what is offered, what it bears, and what lines to come begin with. */
export class DocumentTaxes {
  private readonly document: Taxed;
  /** Whether what was written before says which taxes are usual on it. */
  private readonly isWritten: boolean;
  private readonly books = inject(Books);
  /** What was said of a tax on all lines also holds for those to come, as long as it stands on lines. */
  private readonly said = signal<ReadonlyMap<string, boolean>>(new Map());

  constructor(document: Taxed, isWritten: boolean) {
    this.document = document;
    this.isWritten = isWritten;
  }

  private readonly areUsed = computed(() => usesTaxes(this.document.settings()));
  /** Every window has all accounts: they stay the same with each answer about stock and payments. */
  private readonly known = computed(() => taxesOf(new Office(this.books), this.document.kind.taxType));
  readonly accounts = computed(() => asBorne(this.known(), this.document.form()), unlessSame);
  private accountOf = (key: string) => this.known().find(({ uniqueKeyOfAccount }) => uniqueKeyOfAccount === key);
  /** It does not change with the document: many lines ask for it. */
  nameOf = (key: string): string => this.accountOf(key)?.nameOfAccount ?? '';
  /** Whether new documents are not offered it any more. */
  isOff = (key: string): boolean => !!this.accountOf(key)?.enable;
  /** Whether it comes back. Any other is part of what things cost. */
  isClaimed = (key: string): boolean => {
    const account = this.accountOf(key);
    return !!account && !isNotClaimed(account);
  };
  readonly onBill = computed(() => this.offered(0, this.document.form().taxes));
  /** Whether lines have taxes of their own: such taxes exist, or some line carries one. */
  readonly areOnLines = computed(
    () => this.offered(1, []).length > 0 || this.document.form().lines.some((line) => line.taxes.length),
  );
  /** What is added begins with the usual taxes; to what was written before, with those of them that it bears already. */
  readonly usualOnLines = computed(() => {
    const lines = [...(this.document.start?.lines ?? []), ...this.document.form().lines];
    const borne = new Set(lines.flatMap(({ taxes }) => taxes.map(({ account }) => account)));
    const isUsual = (account: string) => this.areUsed() && (this.isWritten ? borne.has(account) : !this.isOff(account));
    return usualTaxes(this.accounts(), 1, this.said()).filter(
      ({ account }) => this.said().has(account) || isUsual(account),
    );
  }, unlessSame);

  /** Without that part of the system a new document is offered no taxes, but those that it carries still show. */
  offered = (scope: TaxScope, carried: readonly Tax[]) =>
    offeredTaxes(this.accounts(), scope, carried).filter(
      ({ isTicked }) => isTicked || this.areUsed() || this.document.isStored,
    );

  /**
   * What can bear a tax: the document or, when it stands on lines, each of them and the one that is being written.
   * Nobody writes lines where there is only an amount, or where they come from what was sold.
   */
  places(account: Account): readonly { taxes: readonly Tax[] }[] {
    const { form, draft, isLineBegun, kind } = this.document;
    const { lines, taxes, typedAmount } = form();
    if (!scopeOf(account)) return [{ taxes }];
    const isWritten = typedAmount === null && !kind.returns && (isLineBegun() || !lines.length);
    return isWritten ? [...lines, draft()] : lines;
  }

  /** Whether the document, or each of its lines, bears a tax. */
  carried(account: Account): 'all' | 'some' | null {
    const places = this.places(account);
    const taxed = places.filter(({ taxes }) => taxes.some((tax) => tax.account === account.uniqueKeyOfAccount));
    return taxed.length ? (taxed.length === places.length ? 'all' : 'some') : null;
  }

  /** Puts a tax on the document or, when it stands on lines, on each of them; or takes it off. */
  turn(account: Account, isOn: boolean): void {
    const { form, draft, decimals } = this.document;
    const tax = freshTax(account);
    if (!scopeOf(account)) return form.update((now) => ({ ...now, taxes: turned(now.taxes, tax, isOn) }));
    form.update((now) => withTaxOnLines(now, tax, isOn, decimals()));
    draft.update((now) => ({ ...now, taxes: turned(now.taxes, tax, isOn) }));
    this.said.update((all) => new Map(all).set(tax.account, isOn));
  }
}
