import { Injectable, isDevMode } from '@angular/core';
import {
  DefaultTranspiler,
  provideTransloco,
  provideTranslocoTranspiler,
  type Translation,
  type TranslocoLoader,
  type TranspileParams,
} from '@jsverse/transloco';
import { languages } from '../../../../books/core/settings/languages.ts';
import { withPlurals } from '../plurals.ts';

@Injectable({ providedIn: 'root' })
export class TextLoader implements TranslocoLoader {
  async getTranslation(language: string): Promise<Translation> {
    const reply = await fetch(`assets/i18n/${language}.json`);
    if (!reply.ok) throw new Error(`The texts for "${language}" are missing (${reply.status})`);
    return reply.json();
  }
}

@Injectable()
class PluralTranspiler extends DefaultTranspiler {
  override transpile({ value, ...more }: TranspileParams) {
    const { lang } = document.documentElement;
    return super.transpile({ ...more, value: withPlurals(value as string, more.params, lang) });
  }
}

export const provideTexts = () => [
  provideTransloco({
    config: {
      availableLangs: languages.map(({ code }) => code),
      defaultLang: 'en',
      fallbackLang: 'en',
      missingHandler: { useFallbackTranslation: true },
      reRenderOnLangChange: true,
      prodMode: !isDevMode(),
    },
    loader: TextLoader,
  }),
  provideTranslocoTranspiler(PluralTranspiler),
];
