import { Component, computed, effect, inject, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router, RouterLink, RouterOutlet } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { filter, map } from 'rxjs';
import { choiceFinder } from '../../../books/core/tables/choices.ts';
import { Office } from '../../../books/records/office.ts';
import { reportGroups, type Report } from '../../../books/reports/report.ts';
import { reports, type ReportName } from '../../../books/reports/reports.ts';
import { Books } from '../core/books/books.ts';
import { ArrowSteps } from '../core/look/arrow-steps.ts';
import { InSight } from '../core/look/in-sight.ts';
import { SearchField } from '../core/look/search-field.ts';
import { keepReport } from './last-report.ts';
import { alsoFound, wordKeys } from './report-words.ts';

/** All reports on the left, the one that is chosen on the right. */
@Component({
  selector: 'app-all-reports',
  imports: [ArrowSteps, InSight, RouterLink, RouterOutlet, SearchField, TranslocoPipe],
  template: `
    <nav arrowSteps [attr.aria-label]="'REPORTS' | transloco">
      <app-search-field
        [label]="'SEARCH_REPORTS' | transloco"
        (typed)="term.set($event)"
        (keydown.enter)="openFirst()"
      />
      @for (group of groups(); track group.titleKey) {
        <h2>{{ group.titleKey | transloco }}</h2>
        @for (report of group.reports; track report.titleKey) {
          @let isOn = report.addresses.includes(address());
          <a
            [routerLink]="report.addresses[0]"
            [state]="report.state"
            [class.on]="isOn"
            [inSight]="isOn"
            [attr.aria-current]="isOn ? 'page' : null"
          >
            {{ report.titleKey | transloco }}
          </a>
        }
      } @empty {
        @if (isOff()) {
          <p class="soft">{{ 'REPORT_IS_OFF' | transloco }}</p>
          <a routerLink="/settings/inventory">{{ 'COUNT_STOCK' | transloco }}</a>
        } @else {
          <p class="soft">{{ 'NO_SUCH_REPORT' | transloco }}</p>
        }
      }
    </nav>
    <router-outlet />
  `,
  styleUrls: ['../core/look/page-menu.css', './reports-page.css'],
})
export class AllReportsComponent {
  private readonly books = inject(Books);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);
  private readonly language = toSignal(this.texts.langChanges$, { requireSync: true });
  protected readonly term = signal('');
  protected readonly address = toSignal(
    this.router.events.pipe(
      filter((event) => event instanceof NavigationEnd),
      map(() => this.router.url),
    ),
    { initialValue: this.router.url },
  );
  private readonly known = computed(() => {
    const own = Object.entries(reports as Record<string, Report>).map(([name, report]) => ({
      ...report,
      wordKey: wordKeys[name as ReportName],
      addresses: [{ name }, ...(report.switches ?? [])].map((way) => `/reports/${way.name}`),
      state: undefined,
    }));
    const placeOf = ({ group }: Pick<Report, 'group'>) => reportGroups.indexOf(group!);
    return this.term() ? [...own, ...alsoFound].sort((one, other) => placeOf(one) - placeOf(other)) : own;
  });
  /** By its title, by the name that accountants give it, and by what others call it. */
  private readonly find = computed(() => {
    const language = this.language();
    const say = (key: string) => this.texts.translate<string>(key, {}, language);
    return choiceFinder(
      this.known().map(({ titleKey, windowTitle, wordKey }, place) => ({
        key: String(place),
        name: say(titleKey),
        note: `${windowTitle} ${wordKey ? say(wordKey) : ''}`,
      })),
    );
  });
  private readonly found = computed(() =>
    this.find()(this.term(), Infinity).found.map(({ key }) => this.known()[Number(key)]),
  );
  /** What is looked for is there once stock is counted. */
  protected readonly isOff = computed(() => this.found().length > 0);
  /** What is meant most likely stands first, with the group that it belongs to. */
  protected readonly groups = computed(() => {
    const { settings } = new Office(this.books);
    const offered = this.found().filter(({ needs }) => !needs || settings[needs]);
    const groups = Map.groupBy(offered, ({ group }) => group);
    return [...groups].flatMap(([titleKey, reports]) => (titleKey ? { titleKey, reports } : []));
  });

  constructor() {
    effect(() => keepReport(this.address()));
  }

  protected openFirst(): void {
    const first = this.term() && this.groups()[0]?.reports[0];
    if (!first) return;
    void this.router.navigateByUrl(first.addresses[0], { state: first.state });
    // The keys are for the report now.
    (document.activeElement as HTMLElement | null)?.blur();
  }
}
