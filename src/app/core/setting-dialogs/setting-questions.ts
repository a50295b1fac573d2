import { inject, Injectable, type WritableSignal } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import { Dialogs } from '../services/dialogs.ts';

/** What is asked and told when settings of the whole organisation change. */
@Injectable({ providedIn: 'root' })
export class SettingQuestions {
  private readonly dialogs = inject(Dialogs);
  private readonly texts = inject(TranslocoService);

  /** Answers the id of the chosen country, nothing when the user left. What is looked for may still be being typed. */
  selectCountry(countryId: number, term: WritableSignal<string>): Promise<number | undefined> {
    const dialog = import('./select-country.ts').then((file) => file.SelectCountryComponent);
    return this.dialogs.open<number>(dialog, { countryId, term }, { width: '480px' }).result;
  }

  tellPayPalMeIsOff(): Promise<void> {
    return this.dialogs.tell(this.texts.translate('WILL_DISABLE_PAYPAL_TXT'), this.texts.translate('MESSAGE'));
  }

  /** Stored figures keep their decimals, but lose them when a document is edited. */
  mayLoseDecimals(from: number, to: number): Promise<boolean> {
    return this.dialogs.confirm({
      title: this.texts.translate('ALERT'),
      text: [
        this.texts.translate('DECIMAL_SETTING_TXT', { key: from, value: to }),
        `${this.texts.translate('FOR_EXAMPLE')} 17.57 --> 18.00`,
        this.texts.translate('ARE_YOU_SURE_YOU_WANT_TO_CONTINUE'),
      ],
      cancelButtonText: this.texts.translate('CLOSE'),
      confirmButtonText: this.texts.translate('YES'),
    });
  }
}
