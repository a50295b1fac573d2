import { Component, computed, inject } from '@angular/core';
import { RouterLink, RouterLinkActive, RouterOutlet } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { Office } from '../../../books/records/office.ts';
import { reportGroups, type Report } from '../../../books/reports/report.ts';
import { reports } from '../../../books/reports/reports.ts';
import { Books } from '../core/books/books.ts';

/** All reports on the left, the one that is chosen on the right. */
@Component({
  selector: 'app-all-reports',
  imports: [RouterLink, RouterLinkActive, RouterOutlet, TranslocoPipe],
  template: `
    <nav [attr.aria-label]="'REPORTS' | transloco">
      @for (group of groups(); track group.titleKey) {
        <h2>{{ group.titleKey | transloco }}</h2>
        @for (report of group.reports; track report.name) {
          <a [routerLink]="['/reports', report.name]" routerLinkActive="on" ariaCurrentWhenActive="page">
            {{ report.titleKey | transloco }}
          </a>
        }
      }
    </nav>
    <router-outlet />
  `,
  styleUrl: './reports-page.css',
})
export class AllReportsComponent {
  private readonly books = inject(Books);
  protected readonly groups = computed(() => {
    const { settings } = new Office(this.books);
    const offered = Object.entries(reports as Record<string, Report>)
      .map(([name, report]) => ({ name, ...report }))
      .filter(({ needs }) => !needs || settings[needs]);
    return reportGroups
      .map((titleKey) => ({ titleKey, reports: offered.filter(({ group }) => group === titleKey) }))
      .filter((group) => group.reports.length);
  });
}
