import { Component, computed, DestroyRef, inject, signal } from '@angular/core';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { Icon } from '../look/icon.ts';
import type { IconName } from '../look/icons.ts';
import { Dialogs } from '../services/dialogs.ts';
import { SyncDbService } from '../books/sync-db.ts';
import { SyncStatus } from './sync-status.ts';

interface State {
  icon: IconName;
  titleKey: string;
  count?: number;
}

const minute = 60_000;
const ages = [
  { titleKey: 'SYNC_DAYS_AGO', length: 24 * 60 * minute },
  { titleKey: 'SYNC_HOURS_AGO', length: 60 * minute },
  { titleKey: 'SYNC_MINUTES_AGO', length: minute },
];

function agreement(since: number): State {
  const age = ages.find(({ length }) => since >= length);
  return age
    ? { icon: 'cloud_done', titleKey: age.titleKey, count: Math.floor(since / age.length) }
    : { icon: 'cloud_done', titleKey: 'SYNC_JUST_NOW' };
}

/** Says whether all devices have the same books. When it is pressed, it brings them in step, or says why it cannot. */
@Component({
  selector: 'app-sync-state',
  imports: [Icon, TranslocoPipe],
  template: `
    <button
      type="button"
      class="btn bare"
      [class.behind]="state().icon === 'cloud_off'"
      [title]="'SYNC' | transloco"
      (click)="syncing()"
    >
      @if (status.isRunning()) {
        <span class="spinner"></span>
      } @else {
        <app-icon [name]="state().icon" />
      }
      {{ state().titleKey | transloco: { count: state().count } }}
    </button>
  `,
  styles: `
    .btn {
      font-weight: 400;
    }
    .behind {
      color: var(--warn);
    }
  `,
})
export class SyncState {
  protected readonly status = inject(SyncStatus);
  private readonly now = signal(Date.now());

  protected readonly state = computed((): State => {
    const { isRunning, isOnline, hasFailed, levelAt, trouble } = this.status;
    if (trouble()) return { icon: 'cloud_off', titleKey: 'SERVER_STOPPED' };
    if (isRunning()) return { icon: 'cloud_done', titleKey: 'SYNC_RUNNING' };
    if (!isOnline()) return { icon: 'cloud_off', titleKey: 'SYNC_OFFLINE' };
    if (hasFailed()) return { icon: 'cloud_off', titleKey: 'SYNC_FAILED' };
    return levelAt() ? agreement(this.now() - levelAt()) : { icon: 'cloud_off', titleKey: 'SYNC_NEVER' };
  });

  private readonly dialogs = inject(Dialogs);
  private readonly sync = inject(SyncDbService);
  private readonly texts = inject(TranslocoService);

  constructor() {
    const clock = setInterval(() => this.now.set(Date.now()), minute / 2);
    inject(DestroyRef).onDestroy(() => clearInterval(clock));
  }

  protected syncing(): void {
    const trouble = this.status.trouble();
    if (!trouble) return void this.sync.syncData(true);
    const texts = [this.texts.translate<string>(trouble.key, trouble.of)];
    if (trouble.key === 'SERVER_DAMAGED') texts.push(this.texts.translate('SERVER_DAMAGED_WITHOUT_COPY'));
    void this.dialogs.tell(texts, this.texts.translate('SERVER_STOPPED'));
  }
}
