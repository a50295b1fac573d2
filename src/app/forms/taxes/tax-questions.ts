import {
  afterNextRender,
  Component,
  computed,
  inject,
  Injector,
  input,
  model,
  signal,
  viewChildren,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { AmountInput } from '../../core/look/amount-input.ts';
import { Icon } from '../../core/look/icon.ts';
import { IconButton } from '../../core/look/icon-button.ts';
import { DISPLAY_SETTINGS } from '../../core/services/display-settings.ts';
import { numberText, percentText } from '../../../../books/core/money/money-text.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import { purchaseTax, saleTax, type TaxRate, type TaxRules } from '../../../../books/core/accounts/tax-accounts.ts';

/** A question with two answers. */
interface Choice {
  field: 'taxType' | 'taxCredit' | 'taxApplicableOn' | 'taxInclExcl';
  titleKey: string;
  answers: readonly { value: number | boolean; textKey: string; noteKey?: string }[];
}

const choices: readonly Choice[] = [
  {
    field: 'taxType',
    titleKey: 'TAX_TYPE',
    answers: [
      { value: saleTax, textKey: 'SALE' },
      { value: purchaseTax, textKey: 'PURCHASE' },
    ],
  },
  {
    field: 'taxCredit',
    titleKey: 'INPUT_CREDITS_ON_PURCHASE_TAX_TXT',
    answers: [
      { value: true, textKey: 'YES' },
      { value: false, textKey: 'NO' },
    ],
  },
  {
    field: 'taxApplicableOn',
    titleKey: 'TAX_ON',
    answers: [
      { value: 0, textKey: 'ON_INV', noteKey: 'APPLIED_ON_OVERALL_INV_TXT' },
      { value: 1, textKey: 'ON_PER_ITEM', noteKey: 'TAX_ITEM_TXT' },
    ],
  },
  {
    field: 'taxInclExcl',
    titleKey: 'TAX_CALCULATED_AS',
    answers: [
      { value: 0, textKey: 'EXCLUSIVE', noteKey: 'TAX_APPLIED_ON_BILL_TEXT' },
      { value: 1, textKey: 'INCLUSIVE', noteKey: 'TAX_ALREADY_INCLUDED_TEXT' },
    ],
  },
];

/** Everything that is asked about a tax beside its name, wherever taxes are made. */
@Component({
  selector: 'app-tax-questions',
  imports: [AmountInput, Icon, IconButton, TranslocoPipe],
  templateUrl: './tax-questions.html',
  styleUrl: './tax-questions.css',
})
export class TaxQuestions {
  readonly rules = model.required<TaxRules>();
  readonly asksType = input(true);
  readonly asksCredit = input(true);

  private readonly injector = inject(Injector);
  private readonly settings = inject(DISPLAY_SETTINGS);
  private readonly rateFields = viewChildren(AmountInput);
  /** What is wrong with a rate that is still empty, as the key of a text. */
  protected readonly problem = signal<string | null>(null);
  /** A rate of 0 is not kept: there the tax is only not ticked. */
  protected readonly hasNoRate = computed(() => this.rules().taxRateList.some(({ taxValue }) => taxValue === 0));
  protected readonly isForPurchases = computed(() => this.rules().taxType === purchaseTax);
  protected readonly choices = computed(() =>
    choices.filter(({ field }) => {
      if (field === 'taxType') return this.asksType();
      if (field === 'taxCredit') return this.asksCredit() && this.isForPurchases();
      return true;
    }),
  );

  /** What a price of 100 holds when the tax is contained in it. */
  protected readonly example = computed(() => {
    const rates = this.rules().taxRateList;
    const rate = (rates.find(({ isDefault }) => isDefault) ?? rates[0])?.taxValue || 10;
    const taxable = round2(100 / (1 + rate / 100));
    const [price, net, tax] = [100, taxable, round2(100 - taxable)].map((amount) =>
      numberText(amount, this.settings(), 2),
    );
    return { rate: percentText(rate, this.settings()), price, taxable: net, tax };
  });

  protected set<Field extends keyof TaxRules>(field: Field, value: TaxRules[Field]): void {
    this.rules.update((rules) => ({ ...rules, [field]: value }));
    this.problem.set(null);
  }

  protected setRates(change: (rates: readonly TaxRate[]) => TaxRate[]): void {
    this.set('taxRateList', change(this.rules().taxRateList));
  }

  protected addMoreTaxRate(): void {
    const last = this.rules().taxRateList.at(-1);
    if (last && !last.taxValue) this.problem.set('PLEASE_ADD_TAX_PERCENT');
    else this.setRates((rates) => [...rates, { isDefault: !rates.length, taxValue: null }]);
    afterNextRender(() => this.rateFields().at(-1)?.focus(), { injector: this.injector });
  }

  /**
   * A tax may do without a rate, but whoever presses Enter in one of the fields has hardly decided on that: it leads to the
   * rate, and only the button or Ctrl+S saves without one. Answers whether it did.
   */
  asksForRate(): boolean {
    const isDecided = this.rules().taxRateList.some(({ taxValue }) => taxValue !== null);
    if (isDecided || !document.activeElement?.matches('input, select')) return false;
    this.addMoreTaxRate();
    this.problem.set('NEW_TAX_HAS_NO_RATE');
    return true;
  }

  protected setTaxRateDefaultValue(chosen: number): void {
    this.setRates((rates) => rates.map((rate, place) => ({ ...rate, isDefault: place === chosen })));
  }

  protected setTaxValue(changed: number, taxValue: number | null): void {
    this.setRates((rates) => rates.map((rate, place) => (place === changed ? { ...rate, taxValue } : rate)));
  }

  protected removeTaxRate(removed: number): void {
    this.setRates((rates) => rates.filter((_, place) => place !== removed));
  }
}
