import { computed, inject, Injectable, signal } from '@angular/core';
import { entities } from '../../../protocol/entities.ts';
import { EventHub } from '../core/services/events.ts';
import { syncFeatureDataList, type SyncFeatureRow } from '../core/sync-progress.ts';
import { Books } from '../store-sync/books.ts';
import { isUnsent } from '../store-sync/database.ts';
import type { SyncNews } from '../store-sync/sync-exchange.ts';
import { countNews } from './sync-counts.ts';

const counted: (keyof SyncNews)[] = [
  'syncProcessStart',
  'pullPostRecordResponse',
  'postResponseData',
  'pullReceiveRecordResponse',
  'pullEntityData',
  'pullSettingEntityData',
  'receiveResponseData',
  'currentStartPullEntity',
  'currentEndPullEntity',
];

/** How far this device is in step with the server, as the runs tell it. */
@Injectable({ providedIn: 'root' })
export class SyncStatus {
  private readonly books = inject(Books);
  private readonly events = inject(EventHub);

  readonly isRunning = signal(false);
  readonly hasFailed = signal(false);
  readonly isOnline = signal(navigator.onLine);
  /** What the run has moved so far, by kind of record. */
  readonly rows = signal<readonly SyncFeatureRow[]>(syncFeatureDataList());
  private readonly completed = signal(0);
  /** When the books were last level with the server's; 0 when they never were. */
  readonly levelAt = computed(
    () => this.completed() || Number(this.books.rows('syncState').at(-1)?.['serverTime'] ?? 0),
  );
  /** Records that only this device has. */
  readonly unsent = computed(() =>
    entities.reduce((count, { store }) => count + this.books.rows(store).filter(isUnsent).length, 0),
  );

  constructor() {
    for (const name of counted) {
      this.events.on(name, (value) => this.rows.update((rows) => countNews(rows, name, value)), { replay: true });
    }
    this.events.on('syncProcessStart', (runs) => this.isRunning.set(runs), { replay: true });
    this.events.on('syncProcessFailed', (failed) => this.hasFailed.set(failed), { replay: true });
    this.events.on('syncProcessComplete', (complete) => complete && this.completed.set(Date.now()), { replay: true });
    for (const name of ['online', 'offline']) {
      window.addEventListener(name, () => this.isOnline.set(navigator.onLine));
    }
  }
}
