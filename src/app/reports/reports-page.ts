import { Component, computed, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router, RouterLink, RouterOutlet } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { filter, map } from 'rxjs';
import { Office } from '../../../books/records/office.ts';
import { reportGroups, type Report } from '../../../books/reports/report.ts';
import { reports } from '../../../books/reports/reports.ts';
import { Books } from '../core/books/books.ts';

/** All reports on the left, the one that is chosen on the right. */
@Component({
  selector: 'app-all-reports',
  imports: [RouterLink, RouterOutlet, TranslocoPipe],
  template: `
    <nav [attr.aria-label]="'REPORTS' | transloco">
      @for (group of groups(); track group.titleKey) {
        <h2>{{ group.titleKey | transloco }}</h2>
        @for (report of group.reports; track report.titleKey) {
          @let isOn = report.addresses.includes(address());
          <a [routerLink]="report.addresses[0]" [class.on]="isOn" [attr.aria-current]="isOn ? 'page' : null">
            {{ report.titleKey | transloco }}
          </a>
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
  protected readonly address = toSignal(
    this.router.events.pipe(
      filter((event) => event instanceof NavigationEnd),
      map(() => this.router.url),
    ),
    { initialValue: this.router.url },
  );
  protected readonly groups = computed(() => {
    const { settings } = new Office(this.books);
    const offered = Object.entries(reports as Record<string, Report>)
      .map(([name, report]) => ({
        ...report,
        addresses: [{ name }, ...(report.switches ?? [])].map((way) => `/reports/${way.name}`),
      }))
      .filter(({ needs }) => !needs || settings[needs]);
    return reportGroups
      .map((titleKey) => ({ titleKey, reports: offered.filter(({ group }) => group === titleKey) }))
      .filter((group) => group.reports.length);
  });
}
