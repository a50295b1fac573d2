import { Component, computed, inject } from '@angular/core';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { withParts } from '../../../../books/core/settings/chosen.ts';
import { countryOf, hasPayPalMe, nameOfCountry } from '../../../../books/core/settings/countries.ts';
import { issueTaxInvoices, moveToCountry } from '../../../../books/core/settings/setting-changes.ts';
import { SRI_LANKA_COUNTRY_ID } from '../../../../books/core/settings/sri-lanka-invoice.ts';
import { SettingQuestions } from '../../core/setting-dialogs/setting-questions.ts';
import { Draft } from '../frame/draft.ts';
import { BookQuestions } from './book-questions.ts';

/** The country, with the questions that follow from another one. */
@Component({
  selector: 'app-country-field',
  imports: [TranslocoPipe],
  template: `
    <div class="field">
      <span id="country-label">{{ 'COUNTRY' | transloco }}</span>
      <button type="button" class="input" aria-describedby="country-label" (click)="choose()">
        <span>{{ name() }}</span> <i class="arrow"></i>
      </button>
    </div>
  `,
  styles: `
    button {
      cursor: pointer;
    }
    button > span {
      flex: 1;
      overflow: hidden;
      text-align: left;
      text-overflow: ellipsis;
      white-space: nowrap;
    }
  `,
})
export class CountryField {
  private readonly draft = inject(Draft);
  private readonly questions = inject(SettingQuestions);
  private readonly bookQuestions = inject(BookQuestions);
  private readonly texts = inject(TranslocoService);

  protected readonly name = computed(() => {
    const { id, countryName } = this.draft.chosen().settings.country;
    const row = countryOf(id);
    // Another version may know countries that are not in the table.
    if (!row) return countryName;
    return nameOfCountry(row, this.texts.getActiveLang()) ?? this.texts.translate<string>('OTHER_COUNTRY');
  });

  protected async choose(): Promise<void> {
    const id = await this.questions.selectCountry(this.draft.chosen().settings.country.id);
    if (id === undefined) return;
    this.draft.change(moveToCountry(this.draft.chosen(), id));
    if (!hasPayPalMe(id)) await this.questions.tellPayPalMeIsOff();
    const chosen = this.draft.chosen();
    if (id !== SRI_LANKA_COUNTRY_ID || chosen.settings.isSriLankaTaxInvoiceEnabled) return;
    if (await this.bookQuestions.wantsTaxInvoices())
      this.draft.take(withParts(chosen, issueTaxInvoices(chosen, true)), chosen);
  }
}
