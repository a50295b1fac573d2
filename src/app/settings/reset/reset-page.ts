import { Component, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { SessionService } from '../../core/books/session.ts';
import { SyncDbService } from '../../core/books/sync-db.ts';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { SyncStatus } from '../../core/sync/sync-status.ts';
import { PlainPage } from '../frame/plain-page.ts';

/** Throws away the books of this device for those that the server has. */
@Component({
  selector: 'app-reset-page',
  imports: [LoadingBtn, PlainPage, TranslocoPipe],
  template: `
    <app-plain-page titleKey="RESET_DATA" noteKey="RESET_YOUR_DESKTOP_DATA">
      <div class="sheet">
        <dl>
          <dt>{{ 'USERNAME' | transloco }}</dt>
          <dd>{{ session.login()?.user?.email }}</dd>
        </dl>
        @for (part of parts; track part.titleKey) {
          <h2>{{ part.titleKey | transloco }}</h2>
          <ul>
            @for (key of part.lines; track key) {
              <li>{{ key | transloco }}</li>
            }
          </ul>
        }
        <button type="button" class="btn danger" [loadingBtn]="isBusy()" (click)="resetLocalData()">
          {{ 'RESET_LOCAL_DATA_DESKTOP' | transloco }}
        </button>
        @if (isFetching()) {
          <p class="soft" role="status">{{ 'FETCHING_ANEW' | transloco }}</p>
          <progress
            class="progress"
            [attr.value]="status.share()"
            [attr.aria-label]="'FETCHING_ANEW' | transloco"
          ></progress>
        }
      </div>
    </app-plain-page>
  `,
  styles: `
    .sheet {
      padding: var(--s5);
    }
    dl {
      display: flex;
      gap: var(--s3);
      margin: 0;
    }
    dt {
      color: var(--ink-soft);
    }
    dd {
      margin: 0;
    }
    h2 {
      margin: var(--s5) 0 var(--s2);
      font: 600 var(--text) / 20px var(--font);
    }
    ul {
      margin: 0 0 var(--s5);
      padding-left: 20px;
    }
    li + li {
      margin-top: var(--s1);
    }
    .btn + p {
      margin: var(--s4) 0 var(--s2);
    }
  `,
})
export class ResetPage {
  protected readonly session = inject(SessionService);
  protected readonly status = inject(SyncStatus);
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly router = inject(Router);
  private readonly sync = inject(SyncDbService);
  private readonly texts = inject(TranslocoService);

  protected readonly parts = [
    { titleKey: 'YOUR_BACKUP', lines: ['SERVER_IS_YOUR_BACKUP'] },
    { titleKey: 'RESET_LOCAL_DATA_TXT_TWO', lines: ['RESET_LOCAL_DATA_TXT_THREE', 'RESET_LOCAL_DATA_TXT_FOUR'] },
    { titleKey: 'PLEASE_NOTE', lines: ['RESET_LOCAL_DATA_TXT_FIVE', 'RESET_LOCAL_DATA_TXT_SIX'] },
  ];
  protected readonly isBusy = signal(false);
  protected readonly isFetching = signal(false);

  protected async resetLocalData(): Promise<void> {
    this.isBusy.set(true);
    await this.begin();
    this.isBusy.set(false);
    this.isFetching.set(false);
  }

  private async begin(): Promise<void> {
    // Only the server can bring back what is thrown away here.
    if (!(await this.sync.syncData())) {
      return this.notices.warn('RESET_NEEDS_SERVER', true, { unsent: this.status.unsent() });
    }
    const isAgreed = await this.dialogs.confirm({
      text: this.texts.translate('RESET_DATA_TXT_2'),
      confirmButtonText: this.texts.translate('YES'),
      danger: true,
    });
    if (!isAgreed) return;
    this.isFetching.set(true);
    const isDone = await this.session.resetIndexDBRecord();
    if (!isDone) return this.notices.error('RESET_FAILED', true);
    this.notices.success('RESET_DATA_SUCCESSFULLY', true);
    // Whoever has gone on working stays there.
    if (this.router.url === '/settings/reset-account') await this.router.navigateByUrl('/dashboard');
  }
}
