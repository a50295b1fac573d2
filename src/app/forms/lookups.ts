import { computed, inject, Injectable } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslocoService } from '@jsverse/transloco';
import { customer, moneyTypes, supplier } from '../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../books/core/accounts/accounts.ts';
import { usualMoney } from '../../../books/core/accounts/default-accounts.ts';
import { type Choice, fold, sameName } from '../../../books/core/tables/choices.ts';
import { numberText } from '../../../books/core/money/money-text.ts';
import { translateName } from '../../../books/core/tables/translate-title.ts';
import type { Product, Side } from '../../../books/records/record-types.ts';
import { Books } from '../core/books/books.ts';
import { DISPLAY_SETTINGS } from '../core/services/display-settings.ts';

/** Nobody sells to the supplier without a name, nor buys from the customer without one. */
const walkInOf: Record<Side, string> = { 1: 'AC_WLK_SPL', 2: 'AC_WLK_CST' };

/** In the order of their letters, whatever their accents and case; thousands of names are sorted in a moment. */
export function byName(choices: readonly Choice[]): Choice[] {
  const names = new Map(choices.map((choice) => [choice, fold(choice.name)]));
  return choices.toSorted((a, b) => (names.get(a)! < names.get(b)! ? -1 : 1));
}

/**
 * What the fields of documents can be filled with. It is made once and follows the books, so that an editor opens
 * as fast with ten thousand customers as with ten.
 */
@Injectable({ providedIn: 'root' })
export class Lookups {
  private readonly books = inject(Books);
  private readonly texts = inject(TranslocoService);
  private readonly settings = inject(DISPLAY_SETTINGS);
  private readonly language = toSignal(this.texts.langChanges$, { requireSync: true });
  private readonly accounts = computed(() =>
    (this.books.rows('account') as readonly unknown[] as readonly Account[]).filter((account) => !account.enable),
  );

  /** Customers and suppliers: whoever the document is for stands first. */
  private readonly parties: Record<Side, () => readonly Choice[]> = {
    1: computed(() => this.partiesFor(1)),
    2: computed(() => this.partiesFor(2)),
  };
  partyChoices = (side: Side): readonly Choice[] => this.parties[side]();

  /** Products with what they cost, where they are sold or where they are bought. */
  private readonly products: Record<'rate' | 'purchaseRate', () => readonly Choice[]> = {
    rate: computed(() => this.productsAt('rate')),
    purchaseRate: computed(() => this.productsAt('purchaseRate')),
  };
  productChoices = (rateField: 'rate' | 'purchaseRate'): readonly Choice[] => this.products[rateField]();

  readonly cashAndBank = computed(() => this.accountsOf(moneyTypes));
  /** Proposed for whatever is paid. */
  readonly usualMoney = computed(() => usualMoney(this.accounts()));

  /** The account that money goes back to, if it is still in use; otherwise the usual one. */
  moneyBackTo = (from: string | undefined): string | null =>
    this.cashAndBank().find(({ key }) => key === from)?.key ?? this.usualMoney();

  accountsOf = (types: readonly number[]): Choice[] =>
    types.flatMap((type) => this.accounts().filter((row) => row.accountType === type)).map((row) => this.choice(row));

  /** An account that was switched off stays on what it was chosen for. */
  withChosen(choices: readonly Choice[], account: Account | undefined): readonly Choice[] {
    const isOffered = !account || choices.some(({ key }) => key === account.uniqueKeyOfAccount);
    return isOffered ? choices : [this.choice(account), ...choices];
  }

  /** The user's words for an account that the system brought along; people are called as they are. */
  nameOf(account: Account | undefined): string {
    if (!account || (account.clientEntity && !account.systemAccountKey)) return account?.nameOfAccount ?? '';
    return this.wordsFor(account.nameOfAccount);
  }

  wordsFor(name: string): string {
    const language = this.language();
    return translateName(name, (key) => this.texts.translate(key, {}, language));
  }

  /** The product with exactly this code. */
  productWithCode(code: string): Product | undefined {
    const products = this.books.rows('product') as readonly unknown[] as readonly Product[];
    return products.find(({ enable, productCode }) => !enable && sameName(productCode ?? '', code));
  }

  private productsAt(rateField: 'rate' | 'purchaseRate'): readonly Choice[] {
    const settings = this.settings();
    return byName(
      (this.books.rows('product') as readonly unknown[] as readonly Product[])
        .filter((product) => !product.enable)
        .map((product) => ({
          key: product.uniqueKeyProduct,
          name: product.productName,
          note: product.productCode,
          figure: product[rateField] ? numberText(product[rateField], settings, 2) : '',
        })),
    );
  }

  private partiesFor(side: Side): Choice[] {
    const first = side === 1 ? customer : supplier;
    const second = side === 1 ? supplier : customer;
    const kindOf = this.texts.translate<string>(second === supplier ? 'SUPPLIER' : 'CUSTOMER', {}, this.language());
    const nameless = this.texts.translate<string>('WITHOUT_A_NAME', {}, this.language());
    const named = (type: number, kind: string) =>
      byName(
        this.accounts()
          .filter((row) => row.accountType === type && row.systemAccountKey !== walkInOf[side])
          .map((row) => {
            const { contactPersonName, number } = row.clientEntity ?? {};
            // Those who buy in passing are their own contact, in the language that they are stored in.
            const contact = contactPersonName === row.nameOfAccount ? '' : contactPersonName;
            const note = [kind, row.systemAccountKey && nameless, contact, number].filter(Boolean).join(' · ');
            return { ...this.choice(row), note };
          }),
      );
    return [...named(first, ''), ...named(second, kindOf)];
  }

  private choice = (account: Account): Choice => ({ key: account.uniqueKeyOfAccount, name: this.nameOf(account) });
}
