import { effect, inject, Injectable } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslocoService } from '@jsverse/transloco';
import { firstValueFrom } from 'rxjs';
import { LocalCache } from '../core/caches.ts';
import { languageOf, languages } from '../../../books/core/settings/languages.ts';
import { readDeviceSettings } from '../../../books/core/settings/settings.ts';
import { SettingService } from '../forms/services/setting.ts';
import { Books } from '../core/books/books.ts';

const lastKey = 'language';

/** The language of every text: the organisation's setting, and before anybody signs in the one last used here. */
@Injectable({ providedIn: 'root' })
export class Language {
  readonly choices = languages;
  private readonly texts = inject(TranslocoService);
  private readonly books = inject(Books);
  private readonly settings = inject(SettingService);
  readonly active = toSignal(this.texts.langChanges$, { initialValue: this.texts.getActiveLang() });

  constructor() {
    effect(() => {
      const setting = this.books.singleton('setting');
      if (!setting) return;
      void this.show(languageOf(readDeviceSettings(setting['deviceSettings'])));
    });
  }

  /** Shows what was last shown here, or the language that the browser asks for. */
  async begin(): Promise<void> {
    const known = [LocalCache.getLocalCache(lastKey), ...navigator.languages.map((name) => name.split('-')[0])];
    await this.show(known.find((code) => languages.some((language) => language.code === code)) ?? 'en');
  }

  /** Of a signed-in user this is a setting like the others, and goes to all devices. */
  async choose(code: string): Promise<void> {
    const { value } = languages.find((language) => language.code === code)!;
    if (!this.books.singleton('setting')) return this.show(code);
    await this.settings.changeSettings({ selectedLanguageCode: value });
  }

  private async show(code: string): Promise<void> {
    await firstValueFrom(this.texts.load(code));
    document.documentElement.lang = code;
    this.texts.setActiveLang(code);
    LocalCache.setLocalCache(lastKey, code);
  }
}
