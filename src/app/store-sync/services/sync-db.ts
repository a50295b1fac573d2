import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { EventHub } from '../../core/services/events.ts';
import { NotificationService } from '../../core/services/notification.ts';
import { Books } from '../books.ts';
import { firstData } from '../first-data.ts';
import { beginsHere, checkOnboarding, type LoginInfo } from '../login-info.ts';
import type { SyncNews } from '../sync-exchange.ts';
import { SyncRun, tokenRefused } from '../sync-run.ts';
import { DataStoreService } from './data-store.ts';

declare module '../../core/services/events.ts' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type -- this is how names are added to an interface
  interface AppEvents extends SyncNews {}
}

/** Keeps the signed-in user's books level with the server's. Saves and deletions are sent by themselves. */
@Injectable({ providedIn: 'root' })
export class SyncDbService {
  private readonly books = inject(Books);
  private readonly client = inject(DataStoreService);
  private readonly events = inject(EventHub);
  private readonly notices = inject(NotificationService);
  private readonly router = inject(Router);
  private run: SyncRun | null = null;

  constructor() {
    addEventListener('online', () => void this.syncData());
    this.events.on('recordsRefused', () => this.notices.warn('RECORD_NOT_SYNCED', true));
  }

  /** For whoever is signed in now; the books are loaded. */
  begin(login: LoginInfo): void {
    this.end();
    // Until the first steps are done, a run would begin the books without what they ask.
    if (checkOnboarding(login)) return;
    const { orgId, createdTime } = login.user;
    this.run = new SyncRun({
      books: this.books,
      client: this.client,
      orgId,
      accessToken: login.access_token,
      firstData: () => (beginsHere(login) ? firstData(orgId, createdTime) : null),
      tell: (name, value) => this.events.emit<keyof SyncNews>(name, value),
    });
  }

  end(): void {
    this.run?.cancel();
    this.run = null;
  }

  /** Brings this device and the server level now; answers whether they are. Nobody needs to wait for it. */
  async syncData(): Promise<boolean> {
    const { run } = this;
    const end = await run?.syncData();
    if (end === 'unprepared') await this.router.navigateByUrl('/unauthorize');
    if (end === 'failed' && run!.failure && !tokenRefused.includes(run!.failure))
      this.notices.error('SYNC_PROCESS_FAILED', true);
    return end === 'complete';
  }
}
