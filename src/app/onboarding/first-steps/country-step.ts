import { Component, computed, inject } from '@angular/core';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { countryOf, hasPayPalMe, india, otherCountry } from '../../../../books/core/settings/countries.ts';
import { dayOf, stampOf, type Day } from '../../../../books/core/days/days.ts';
import { DayInput } from '../../core/look/day-input.ts';
import { yearNames } from '../../../../books/core/days/years.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import {
  chooseCountry,
  chooseCurrency,
  chooseFinancialYear,
  usualFirstMonth,
  type CurrencyChoice,
} from '../../../../books/core/settings/setting-changes.ts';
import { CountryChoice } from '../../core/setting-dialogs/country-choice.ts';
import { SettingQuestions } from '../../core/setting-dialogs/setting-questions.ts';
import { settingOptions } from '../../../../books/core/settings/setting-options.ts';
import { FirstSteps } from './first-steps.ts';
import { getDefaultTaxAccount } from './gst-taxes.ts';

/** Where the business is: its currency, its taxes and its year follow from that. */
@Component({
  selector: 'app-country-step',
  imports: [CountryChoice, DayInput, TranslocoPipe],
  templateUrl: './country-step.html',
  styleUrl: './steps.css',
})
export class CountryStep {
  protected readonly steps = inject(FirstSteps);
  private readonly dialogs = inject(Dialogs);
  private readonly questions = inject(SettingQuestions);
  private readonly texts = inject(TranslocoService);

  private readonly country = computed(() => countryOf(this.steps.settings().country.id)!);
  protected readonly isOther = computed(() => this.country().id === otherCountry);
  /** The country's sign and letters, where they differ. */
  protected readonly currencies = computed(() => {
    const { currencyCode, currencyName } = this.country();
    return [...new Set([currencyCode, currencyName])];
  });
  protected readonly currencyFormats = settingOptions('currencyFormat');
  protected readonly firstMonth = computed(() => Number(dayOf(this.steps.settings().fyYearFromDate).slice(5, 7)) - 1);
  protected readonly years = computed(() =>
    yearNames(this.steps.settings().dateFormat === 1, this.texts.getActiveLang()),
  );
  protected readonly opening = computed(() => dayOf(this.steps.settings().bookKeepingStartDate));

  protected async moveTo(id: number): Promise<void> {
    // The same country again leaves everything as it was chosen since; only India's question is asked anew.
    if (id !== this.country().id) {
      this.steps.settings.update((settings) => chooseCountry(settings, id));
      this.chooseYear(usualFirstMonth(id));
      this.steps.taxes.set([]);
      this.nameTaxId('');
    }
    if (!hasPayPalMe(id)) await this.questions.tellPayPalMeIsOff();
    if (id === india) await this.createTaxAccounts();
  }

  private async createTaxAccounts(): Promise<void> {
    const isRegistered = await this.dialogs.confirm({
      title: this.texts.translate('APPLY_GST_SETTING'),
      text: [
        this.texts.translate('APPLY_GST_SETTING_TEXT'),
        { list: [this.texts.translate('GST_SALES_TAXES'), this.texts.translate('GST_PURCHASE_TAXES')] },
      ],
      cancelButtonText: this.texts.translate('NO'),
      confirmButtonText: this.texts.translate('YES'),
    });
    this.nameTaxId(isRegistered ? 'GSTIN' : '');
    const { orgId } = this.steps.login.user;
    this.steps.taxes.set(getDefaultTaxAccount(orgId, this.steps.settings().bookKeepingStartDate, isRegistered));
  }

  /** What documents call the number under which the business is registered for its taxes. */
  private nameTaxId(taxId: string): void {
    this.steps.set('customFields', { ...this.steps.settings().customFields, taxId });
  }

  protected chooseCurrency(choice: CurrencyChoice, ownSymbol?: string): void {
    this.steps.settings.update((settings) => chooseCurrency(settings, choice, ownSymbol));
  }

  protected chooseYear(firstMonth: number): void {
    this.steps.settings.update((settings) => chooseFinancialYear(settings, firstMonth));
  }

  /** Books always open on some day: an emptied field takes the last one back. */
  protected openBooksOn(day: Day | null): void {
    if (day) this.steps.set('bookKeepingStartDate', stampOf(day));
  }
}
