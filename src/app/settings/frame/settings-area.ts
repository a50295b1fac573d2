import { Component, computed, inject, resource, signal, viewChild } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router, RouterLink, RouterOutlet } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { filter, map } from 'rxjs';
import { hasScreen } from '../../core/built-places.ts';
import { SearchField } from '../../core/look/search-field.ts';
import { RecordDesk } from '../../forms/services/record-desk.ts';
import { settingsGroups } from '../pages.ts';
import { FoundSetting } from './found-setting.ts';
import type { SettingsEntry } from './screen.ts';
import { findSettings, type FoundEntry, type SearchablePage } from './search.ts';

/** All pages of settings on the left, with their search, and the one that is chosen on the right. */
@Component({
  selector: 'app-settings',
  imports: [RouterLink, RouterOutlet, SearchField, TranslocoPipe],
  templateUrl: './settings-area.html',
  styleUrl: './settings-area.css',
})
export class SettingsArea {
  private readonly desk = inject(RecordDesk);
  private readonly found = inject(FoundSetting);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);
  private readonly search = viewChild.required(SearchField);

  protected readonly term = signal('');
  protected readonly address = toSignal(
    this.router.events.pipe(
      filter((event) => event instanceof NavigationEnd),
      map(() => this.addressNow()),
    ),
    { initialValue: this.addressNow() },
  );
  protected readonly groups = computed(() => {
    const { settings } = this.desk.office();
    return settingsGroups
      .map(({ titleKey, entries }) => ({
        titleKey,
        entries: entries.filter(
          ({ address, isOffered }) => hasScreen(this.router.config, address) && (isOffered?.(settings) ?? true),
        ),
      }))
      .filter(({ entries }) => entries.length);
  });

  private readonly language = toSignal(this.texts.langChanges$, { initialValue: this.texts.getActiveLang() });
  private readonly english = toSignal(this.texts.selectTranslation('en'), { initialValue: {} });
  /** What stands on each page, once somebody searches for it. */
  private readonly screens = resource({
    params: () => (this.term() ? 'wanted' : undefined),
    loader: async () => {
      const entries = settingsGroups.flatMap((group) => group.entries);
      return new Map(await Promise.all(entries.map(async (entry) => [entry, await entry.screen?.()] as const)));
    },
  });
  private readonly pages = computed<SearchablePage[]>(() => {
    this.language();
    const entries = this.groups().flatMap((group) => group.entries);
    return entries.map((entry) => ({ address: entry.address, ...this.named(entry), fields: this.fieldsOf(entry) }));
  });
  protected readonly results = computed(() => (this.term() ? findSettings(this.pages(), this.term()) : null));

  private fieldsOf(entry: SettingsEntry): SearchablePage['fields'] {
    const parts = (this.screens.hasValue() && this.screens.value().get(entry)?.parts) || [];
    return parts.flatMap(({ fields }) => fields).map((field) => ({ name: field.name, ...this.named(field) }));
  }

  private named({ wordKeys = [], ...row }: { titleKey?: string; labelKey?: string; wordKeys?: readonly string[] }) {
    const key = (row.titleKey ?? row.labelKey)!;
    const english: Record<string, string> = this.english();
    const words = [key, ...wordKeys].flatMap((word) => [this.texts.translate<string>(word), english[word] ?? '']);
    return { title: words[0], words: words.filter((word) => word) };
  }

  protected async open({ address, name }: FoundEntry): Promise<void> {
    this.search().clear();
    if (address === this.address() || (await this.router.navigateByUrl(address))) this.found.show(name);
  }

  /** Arrows go through what was found, Enter takes the first. */
  protected press(event: KeyboardEvent, panel: HTMLElement | undefined): void {
    const links = [...(panel?.querySelectorAll<HTMLElement>('button') ?? [])];
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const isTyping = event.target instanceof HTMLInputElement;
    if (!links.length || !(step || (event.key === 'Enter' && isTyping))) return;
    event.preventDefault();
    if (!step) return links[0].click();
    const place = links.indexOf(document.activeElement as HTMLElement) + step;
    if (place >= 0) links[Math.min(place, links.length - 1)].focus();
  }

  private addressNow = () => this.router.url.split(/[?#]/)[0];
}
