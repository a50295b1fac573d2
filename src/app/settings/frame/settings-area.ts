import { Component, computed, inject, Injector, runInInjectionContext, signal, viewChild } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router, RouterLink, RouterOutlet } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { filter, map } from 'rxjs';
import { hasScreen } from '../../core/built-places.ts';
import { Books } from '../../core/books/books.ts';
import { ArrowSteps } from '../../core/look/arrow-steps.ts';
import { InSight } from '../../core/look/in-sight.ts';
import { SearchField } from '../../core/look/search-field.ts';
import { Records } from '../../forms/services/records.ts';
import { TillMode } from '../../forms/services/till-mode.ts';
import { settingsGroups } from '../pages.ts';
import { FoundSetting } from './found-setting.ts';
import type { SettingsEntry, SettingsScreen } from './screen.ts';
import { findSettings, searchable, type FoundEntry, type SearchablePage } from './search.ts';

/** Parts of one page have numbers in their address. */
const pageOf = (address: string) => address.replace(/\/\d$/, '');
const withoutQuery = (url: string) => url.split(/[?#]/)[0];

/** All pages of settings on the left, with their search, and the one that is chosen on the right. */
@Component({
  selector: 'app-settings',
  imports: [ArrowSteps, InSight, RouterLink, RouterOutlet, SearchField, TranslocoPipe],
  templateUrl: './settings-area.html',
  styleUrls: ['../../core/look/page-menu.css', './settings-area.css'],
})
export class SettingsArea {
  private readonly books = inject(Books);
  private readonly desk = inject(Records);
  private readonly found = inject(FoundSetting);
  private readonly injector = inject(Injector);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);
  private readonly till = inject(TillMode);
  private readonly search = viewChild.required(SearchField);

  protected readonly term = signal('');
  protected readonly address = toSignal(
    this.router.events.pipe(
      filter((event) => event instanceof NavigationEnd),
      map(({ urlAfterRedirects }) => withoutQuery(urlAfterRedirects)),
    ),
    { initialValue: withoutQuery(this.router.url) },
  );
  protected isOn = ({ address }: SettingsEntry): boolean => pageOf(address) === pageOf(this.address());
  protected readonly groups = computed(() => {
    const { settings } = this.desk.office();
    const hasStore = !!this.books.singleton('ecommSetting');
    return settingsGroups
      .map(({ titleKey, entries }) => ({
        titleKey,
        entries: entries.filter(
          ({ address, isOffered, run }) =>
            (run || hasScreen(this.router.config, address)) && (isOffered?.(settings, hasStore) ?? true),
        ),
      }))
      .filter(({ entries }) => entries.length);
  });

  protected isListed = ({ run, isForTill }: SettingsEntry): boolean =>
    !run && (!isForTill || this.till.isPosModeEnabled());

  private readonly language = toSignal(this.texts.langChanges$, { initialValue: this.texts.getActiveLang() });
  private readonly english = toSignal(this.texts.selectTranslation('en'), { initialValue: {} });
  /** What stands on each page. */
  private readonly screens = signal<ReadonlyMap<SettingsEntry, SettingsScreen | undefined>>(new Map());
  private readonly reading = this.readScreens();
  private readonly pages = computed<SearchablePage[]>(() => {
    this.language();
    const entries = this.groups().flatMap((group) => group.entries);
    return entries.map((entry) => ({ address: entry.address, ...this.named(entry), fields: this.fieldsOf(entry) }));
  });
  protected readonly results = computed(() => (this.term() ? findSettings(this.pages(), this.term()) : null));

  private async readScreens(): Promise<void> {
    const entries = settingsGroups.flatMap((group) => group.entries);
    this.screens.set(
      new Map(await Promise.all(entries.map(async (entry) => [entry, await entry.screen?.()] as const))),
    );
  }

  private fieldsOf(entry: SettingsEntry): SearchablePage['fields'] {
    const parts = this.screens().get(entry)?.parts ?? [];
    return parts.flatMap(({ fields }) => fields).map((field) => ({ name: field.name, ...this.named(field) }));
  }

  private named = (row: Parameters<typeof searchable>[0]) =>
    searchable(row, (key) => this.texts.translate(key), this.english());

  protected async open({ address, name }: FoundEntry): Promise<void> {
    this.search().clear();
    const entry = this.groups()
      .flatMap((group) => group.entries)
      .find((offered) => offered.address === address);
    if (entry?.run) return runInInjectionContext(this.injector, entry.run);
    if (address === this.address() || (await this.router.navigateByUrl(address))) this.found.show(name);
  }

  /** Enter takes the first, also when it was faster than the pages. */
  protected async openFirst(): Promise<void> {
    await this.reading;
    const first = this.results()?.[0];
    if (first) await this.open(first);
  }
}
