import { Component, computed, inject, signal } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { entityOfStore } from '../../../protocol/entities.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import { SyncDbService } from '../core/books/sync-db.ts';
import { Icon } from '../core/look/icon.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { Notices } from '../core/services/notices.ts';
import { SyncStatus } from '../core/sync/sync-status.ts';

/** For whoever misses something: compares every record with the server's, and fetches and sends what differs. */
@Component({
  selector: 'app-thorough-sync',
  imports: [Icon, LoadingBtn, TranslocoPipe],
  template: `
    <header class="page-head">
      <h1>{{ 'THOROUGH_SYNCING' | transloco }}</h1>
    </header>
    <div class="page-body">
      <section class="sheet empty">
        <app-icon name="cloud_sync" />
        <h2>{{ 'ONE_MOMENT' | transloco }}</h2>
        <p>{{ 'THOROUGH_SYNC_TEXT' | transloco }}</p>
        @if (isRunning()) {
          @for (way of ways(); track way.titleKey) {
            <label>
              {{ way.titleKey | transloco: way }}
              <progress class="progress" max="100" [value]="way.percent"></progress>
            </label>
          } @empty {
            <progress class="progress" [attr.aria-label]="'THOROUGH_SYNCING' | transloco"></progress>
          }
        }
        <button type="button" class="btn main" [loadingBtn]="isRunning()" (click)="start()">
          <app-icon name="cloud_sync" /> {{ 'START_SYNCING' | transloco }}
        </button>
      </section>
    </div>
  `,
  styles: `
    :host {
      --width: 640px;
      display: contents;
    }
    section {
      margin-top: var(--s4);
    }
    label {
      display: block;
      width: 320px;
      max-width: 100%;
    }
  `,
})
export class ThoroughSync {
  private readonly notices = inject(Notices);
  private readonly status = inject(SyncStatus);
  private readonly sync = inject(SyncDbService);

  protected readonly isRunning = signal(false);
  /** How far sending and fetching are, as soon as there is anything to do. */
  protected readonly ways = computed(() => {
    const rows = this.status.rows().filter(({ id }) => entityOfStore(id));
    const way = (titleKey: string, done: number, total: number) =>
      total ? [{ titleKey, percent: Math.floor((100 * done) / total) }] : [];
    return [
      ...way(
        'SENDING_RECORDS',
        sumOf(rows, ({ send }) => send.postCount),
        sumOf(rows, ({ send }) => send.totalCount),
      ),
      ...way(
        'RECEIVING_RECORDS',
        sumOf(rows, ({ receive }) => receive.fetchCount),
        sumOf(rows, ({ receive }) => receive.totalCount),
      ),
    ];
  });

  protected async start(): Promise<void> {
    if (this.isRunning()) return;
    this.isRunning.set(true);
    const isLevel = await this.sync.syncData(true, true);
    this.isRunning.set(false);
    if (isLevel) this.notices.success(this.ways().length ? 'EVERYTHING_IS_HERE' : 'NOTHING_WAS_MISSING', true);
  }
}
