import { Component, computed, inject, input, output, signal } from '@angular/core';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { countryOf, nameOfCountry } from '../../../../books/core/settings/countries.ts';
import type { DeviceSettings } from '../../../../books/core/settings/settings.ts';
import { isLetter } from '../pressed-keys.ts';
import { SettingQuestions } from './setting-questions.ts';

/** The country. It is opened like any other list, and what is typed on it finds another one. */
@Component({
  selector: 'app-country-choice',
  imports: [TranslocoPipe],
  template: `
    <div class="field">
      <span id="country">{{ 'COUNTRY' | transloco }}</span>
      <button
        type="button"
        class="input"
        aria-describedby="country"
        aria-haspopup="dialog"
        (click)="choose()"
        (keydown)="search($event)"
        (keydown.arrowdown)="$event.preventDefault(); choose()"
      >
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
export class CountryChoice {
  readonly country = input.required<DeviceSettings['country']>();
  /** Its id, also when it is the same one. */
  readonly chosen = output<number>();

  private readonly questions = inject(SettingQuestions);
  private readonly texts = inject(TranslocoService);
  /** What is typed before the dialog is there to take it is meant for it, too. */
  private readonly term = signal('');
  private isChoosing = false;

  protected readonly name = computed(() => {
    const { id, countryName } = this.country();
    const row = countryOf(id);
    // Another version may know countries that are not in the table.
    if (!row) return countryName;
    return nameOfCountry(row, this.texts.getActiveLang()) ?? this.texts.translate<string>('OTHER_COUNTRY');
  });

  protected search(event: KeyboardEvent): void {
    const isTyped = isLetter(event) || (event.key === ' ' && this.isChoosing);
    if (!this.isChoosing && !isTyped) return;
    event.preventDefault();
    event.stopPropagation();
    if (isTyped) this.term.update((term) => term + event.key);
    void this.choose();
  }

  protected async choose(): Promise<void> {
    if (this.isChoosing) return;
    this.isChoosing = true;
    const id = await this.questions.selectCountry(this.country().id, this.term);
    this.isChoosing = false;
    this.term.set('');
    if (id !== undefined) this.chosen.emit(id);
  }
}
