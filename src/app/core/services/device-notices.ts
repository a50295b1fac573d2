import { inject, Injectable, InjectionToken } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import type { NamedRecord, OverriddenSetting, UnreadNotice } from '../../../../protocol/books.ts';

/** Where the user finds a setting, as keys of texts. */
export interface SettingPlace {
  address: string;
  pageKey: string;
  /** Missing if only its page is known. */
  labelKey?: string;
  /** Whether its value can be shown as it is stored. */
  isText?: boolean;
}

/** Finds settings by their names. The pages of the settings are a feature, so the shell provides this. */
export const SETTING_PLACES = new InjectionToken<(names: readonly string[]) => Promise<SettingPlace[]>>(
  'where settings are found',
);

interface Link {
  title: string;
  address: string;
}

/** What a text names, and the links below it. Their state says which notice has been opened. */
export interface ExplainedNotice {
  of: object;
  ways: (Link & { state: { notice: string } })[];
}

/** Says in the language of the window what was decided between devices without the user. */
@Injectable({ providedIn: 'root' })
export class DeviceNotices {
  private readonly findPlaces = inject(SETTING_PLACES);
  private readonly texts = inject(TranslocoService);

  async explain({ key, of, records, settings }: UnreadNotice): Promise<ExplainedNotice> {
    const { links, ...more } = settings ? await this.explainSettings(settings) : { links: this.linksTo(records) };
    return { of: { ...of, ...more }, ways: links.map((link) => ({ ...link, state: { notice: key } })) };
  }

  private linksTo(records: readonly NamedRecord[]): Link[] {
    return records.flatMap(({ address, ...record }) =>
      address ? [{ title: this.titleOf(record, records.length > 1), address }] : [],
    );
  }

  private titleOf({ name, party, isFromHere }: NamedRecord, isOneOfSeveral: boolean): string {
    const title = party ? `${name} · ${party}` : name;
    return isOneOfSeveral && isFromHere ? this.texts.translate('ENTERED_HERE', { title }) : title;
  }

  private async explainSettings(settings: readonly OverriddenSetting[]): Promise<{ name: string; links: Link[] }> {
    const places = await this.findPlaces(settings.map(({ name }) => name));
    const links = new Map<string, Link>();
    const names = places.map(({ address, pageKey, labelKey, isText }, place) => {
      const title = this.texts.translate<string>(pageKey);
      links.set(address, { title, address });
      if (!labelKey) return title;
      const { theirs, ours } = settings[place];
      const values = isText ? ` (${String(theirs || '–')} → ${String(ours || '–')})` : '';
      return this.texts.translate<string>(labelKey) + values;
    });
    return { name: [...new Set(names)].join(', '), links: [...links.values()] };
  }
}
