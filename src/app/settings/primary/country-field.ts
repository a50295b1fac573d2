import { Component, inject } from '@angular/core';
import { withParts } from '../../../../books/core/settings/chosen.ts';
import { hasPayPalMe } from '../../../../books/core/settings/countries.ts';
import { issueTaxInvoices, moveToCountry } from '../../../../books/core/settings/setting-changes.ts';
import { SRI_LANKA_COUNTRY_ID } from '../../../../books/core/settings/sri-lanka-invoice.ts';
import { CountryChoice } from '../../core/setting-dialogs/country-choice.ts';
import { SettingQuestions } from '../../core/setting-dialogs/setting-questions.ts';
import { Draft } from '../frame/draft.ts';
import { BookQuestions } from './book-questions.ts';

/** The country, with the questions that follow from another one. */
@Component({
  selector: 'app-country-field',
  imports: [CountryChoice],
  template: `<app-country-choice [country]="draft.chosen().settings.country" (chosen)="choose($event)" />`,
})
export class CountryField {
  protected readonly draft = inject(Draft);
  private readonly questions = inject(SettingQuestions);
  private readonly bookQuestions = inject(BookQuestions);

  protected async choose(id: number): Promise<void> {
    this.draft.change(moveToCountry(this.draft.chosen(), id));
    if (!hasPayPalMe(id)) await this.questions.tellPayPalMeIsOff();
    const chosen = this.draft.chosen();
    if (id !== SRI_LANKA_COUNTRY_ID || chosen.settings.isSriLankaTaxInvoiceEnabled) return;
    if (await this.bookQuestions.wantsTaxInvoices())
      this.draft.take(withParts(chosen, issueTaxInvoices(chosen, true)), chosen);
  }
}
