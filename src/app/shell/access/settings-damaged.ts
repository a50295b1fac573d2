import { Component, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import { Notices } from '../../core/services/notices.ts';
import { SyncDbService } from '../../core/books/sync-db.ts';
import { Help } from '../help.ts';

/** Where a start ends when the settings cannot be read: usual ones in their place would soon be saved over them. */
@Component({
  selector: 'app-settings-damaged',
  imports: [LoadingBtn, TranslocoPipe],
  template: `
    <h1>{{ 'SETTINGS_DAMAGED' | transloco }}</h1>
    <p>{{ 'SETTINGS_DAMAGED_TEXT' | transloco }}</p>
    <button type="button" class="btn main" [loadingBtn]="isFetching()" (click)="fetchAgain()">
      {{ 'FETCH_SETTINGS' | transloco }}
    </button>
    <button type="button" class="btn" (click)="help.showFeedback()">{{ 'CONTACT_US' | transloco }}</button>
  `,
  styleUrl: './access.css',
})
export class SettingsDamagedComponent {
  protected readonly help = inject(Help);
  protected readonly isFetching = signal(false);
  private readonly notices = inject(Notices);
  private readonly router = inject(Router);
  private readonly sync = inject(SyncDbService);

  protected async fetchAgain(): Promise<void> {
    this.isFetching.set(true);
    const isLevel = await this.sync.syncData();
    this.isFetching.set(false);
    if (isLevel) await this.router.navigateByUrl('/dashboard');
    else this.notices.error('SETTINGS_NOT_FETCHED', true);
  }
}
