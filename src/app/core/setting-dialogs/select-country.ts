import { CdkListbox, CdkOption } from '@angular/cdk/listbox';
import { Component, computed, inject, type WritableSignal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { countries, nameOfCountry, otherNames, topCountries } from '../../../../books/core/settings/countries.ts';
import { choiceFinder } from '../../../../books/core/tables/choices.ts';
import { DialogFrame } from '../look/dialog-frame.ts';
import { Icon } from '../look/icon.ts';

/** Finds a country by its name in the user's language or in English, or by its currency. Answers its id. */
@Component({
  selector: 'app-select-country',
  imports: [CdkListbox, CdkOption, DialogFrame, Icon, TranslocoPipe],
  templateUrl: './select-country.html',
  styleUrl: './select-country.css',
})
export class SelectCountryComponent {
  private readonly data = inject<{ countryId: number; term: WritableSignal<string> }>(MAT_DIALOG_DATA);
  protected readonly current = this.data.countryId;
  protected readonly term = this.data.term;
  private readonly dialog = inject<MatDialogRef<unknown, number>>(MatDialogRef);
  private readonly texts = inject(TranslocoService);

  private readonly find = choiceFinder(
    countries
      .map((country) => ({
        ...country,
        key: String(country.id),
        name: nameOfCountry(country, this.texts.getActiveLang()) ?? this.texts.translate<string>('OTHER_COUNTRY'),
        note: [country.currencyCode, country.currencyName, country.countryName, otherNames[country.countryCode]].join(
          ' ',
        ),
      }))
      .sort((a, b) => a.name.localeCompare(b.name, this.texts.getActiveLang())),
  );

  /** The countries that most people look for, then all others. */
  protected readonly groups = computed(() => {
    const found = this.find(this.term(), countries.length).found.map(({ key, name }) => ({
      name,
      ...countries.find(({ id }) => String(id) === key)!,
    }));
    const top = topCountries.flatMap((id) => found.find((country) => country.id === id) ?? []);
    return [top, found.filter((country) => !top.includes(country))].filter((group) => group.length);
  });

  /** What Enter takes from the search field. */
  protected readonly marked = computed(() => (this.term().trim() ? this.groups()[0]?.[0].id : this.current));

  protected choose(id: number | undefined): void {
    if (id !== undefined) this.dialog.close(id);
  }
}
