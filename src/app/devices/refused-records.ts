import { Component, computed, inject, signal } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { RefusedRecord } from '../../../books/records/refused-records.ts';
import { SyncDbService } from '../core/books/sync-db.ts';
import { Empty } from '../core/look/empty.ts';
import { Icon } from '../core/look/icon.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { Notices } from '../core/services/notices.ts';
import { writtenDay } from '../core/services/written-day.ts';
import { AskedSlice } from '../lists/asked-slice.ts';
import { NotYet } from '../lists/not-yet.ts';

/** What the server does not take: each record can be tried again, and the rest is for those who run the server. */
@Component({
  selector: 'app-refused-records',
  imports: [Empty, Icon, LoadingBtn, NotYet, TranslocoPipe],
  template: `
    <header class="page-head">
      <h1>{{ 'UNSENT_RECORDS' | transloco }}</h1>
      @if (groups().length) {
        <button
          type="button"
          class="btn"
          [loadingBtn]="busy() === 'report'"
          [disabled]="waits('report')"
          (click)="report()"
        >
          <app-icon name="mail" /> {{ 'SUBMIT_REPORT_TO_SUPPORT_TEAM' | transloco }}
        </button>
        <button
          type="button"
          class="btn main"
          [loadingBtn]="busy() === 'all'"
          [disabled]="waits('all')"
          (click)="retry()"
        >
          <app-icon name="cloud_sync" /> {{ 'RETRY_SYNCING_ALL' | transloco }}
        </button>
      }
    </header>
    <div class="page-body">
      @if (!asked.slice()) {
        <app-not-yet [asked]="asked" />
      } @else if (!groups().length) {
        <app-empty icon="cloud_done" titleKey="NO_UNSYNC_RECORDS" textKey="NO_UNSYNC_RECORDS_TXT" />
      }
      @for (group of groups(); track group.titleKey) {
        <details class="sheet" open>
          <summary>
            {{ group.titleKey | transloco }} <span class="tag">{{ group.rows.length }}</span>
          </summary>
          <table class="table">
            <thead>
              <tr>
                <th>{{ 'DATE' | transloco }}</th>
                <th>{{ 'RECORDS_DETAILS' | transloco }}</th>
                <th>{{ 'REASON_FOR_REJECTION' | transloco }}</th>
                <th>{{ 'ACTION' | transloco }}</th>
              </tr>
            </thead>
            <tbody>
              @for (row of group.rows; track row.key) {
                <tr>
                  <td>{{ day(row.day) }}</td>
                  <td class="what">{{ row.name === '-' ? row.number : row.name }}</td>
                  <td class="what">
                    {{ row.reasonKey && (row.reasonKey | transloco) }}
                    @if (row.isReported) {
                      <span class="tag good">{{ 'REPORTED_TO_SUPPORT_TEAM' | transloco }}</span>
                    }
                  </td>
                  <td>
                    <button
                      type="button"
                      class="btn bare"
                      [loadingBtn]="busy() === row.key"
                      [disabled]="waits(row.key)"
                      (click)="retry(row)"
                    >
                      <app-icon name="cloud_sync" /> {{ 'TRY_AGAIN' | transloco }}
                    </button>
                  </td>
                </tr>
              }
            </tbody>
          </table>
        </details>
      }
    </div>
  `,
  styles: `
    :host {
      --width: 960px;
      display: contents;
    }
    .page-body {
      overflow-y: auto;
      padding-bottom: var(--s5);
    }
    details {
      margin-top: var(--s4);
    }
    summary {
      padding: var(--s3) var(--s4);
      font-weight: 600;
      cursor: pointer;
    }
    table {
      --edge: var(--s4);
      table-layout: fixed;
    }
    .what {
      padding-block: var(--s2);
      white-space: normal;
      overflow-wrap: anywhere;
    }
    th:first-child {
      width: 130px;
    }
    th:last-child {
      width: 170px;
    }
    :is(th, td):last-child {
      text-align: right;
    }
  `,
})
export class RefusedRecords {
  private readonly notices = inject(Notices);
  private readonly sync = inject(SyncDbService);

  protected readonly asked = new AskedSlice(
    () => undefined,
    (questions) => questions.ask('refusedRecords'),
  );
  protected readonly groups = computed(() =>
    [...Map.groupBy(this.asked.slice() ?? [], ({ titleKey }) => titleKey)].map(([titleKey, rows]) => ({
      titleKey,
      rows,
    })),
  );
  /** The key of the record that is tried again, or what is done with all of them. */
  protected readonly busy = signal('');

  protected readonly day = writtenDay();

  /** One thing after the other: what else could be done has to wait, and looks like it. */
  protected waits = (what: string): boolean => !!this.busy() && this.busy() !== what;

  /** One record, or all of them. */
  protected async retry(row?: RefusedRecord): Promise<void> {
    const isHopeless = row ? !row.canMend : !this.asked.slice()!.some(({ canMend }) => canMend);
    if (isHopeless) return this.notices.warn('REFUSED_NEEDS_SUPPORT', true);
    const taken = await this.during(row?.key ?? 'all', this.sync.retryRefused(row && [row.key]));
    if (taken) this.notices.success('REFUSED_TAKEN', true, { count: taken });
    else if (taken === 0) this.notices.error('REFUSED_AGAIN', true);
  }

  protected async report(): Promise<void> {
    const reported = await this.during('report', this.sync.reportRefused());
    if (reported !== null) this.notices.success(reported ? 'REFUSED_REPORTED' : 'ALL_REPORTED', true);
  }

  private async during(what: string, work: Promise<number | null>): Promise<number | null> {
    this.busy.set(what);
    const count = await work;
    this.busy.set('');
    if (count === null) this.notices.error('REFUSED_NOT_SENT', true);
    return count;
  }
}
