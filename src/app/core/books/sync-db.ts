import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import type { BooksRequests, SyncNews } from '../../../../protocol/books.ts';
import type { Asked } from '../../../../protocol/line.ts';
import { EventHub } from '../services/events.ts';
import { Notices } from '../services/notices.ts';
import { BooksLine } from './books-line.ts';

declare module '../services/events.ts' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type -- this is how names are added to an interface
  interface AppEvents extends SyncNews {}
}

/** The synchronisation as the window sees it. The books send saves and deletions by themselves. */
@Injectable({ providedIn: 'root' })
export class SyncDbService {
  private readonly line = inject(BooksLine);
  private readonly events = inject(EventHub);
  private readonly notices = inject(Notices);
  private readonly router = inject(Router);

  constructor() {
    addEventListener('online', () => void this.syncData());
    this.line.on('news', ({ name, value }) => this.events.emit(name, value as never));
    this.events.on('recordsRefused', () => this.notices.warn('RECORD_NOT_SYNCED', true));
  }

  /**
   * Brings this device and the server level now; answers whether they are. Nobody needs to wait for it. Whoever has
   * asked for it is also told when the server cannot be reached. Thoroughly: all records are compared.
   */
  async syncData(isAskedFor = false, isThorough = false): Promise<boolean> {
    const { end, isReported } = await this.line
      .ask('sync', { isThorough, isAskedFor })
      .catch(() => ({ end: 'failed', isReported: false }));
    if (end === 'unprepared') await this.router.navigateByUrl('/unauthorize');
    if (isReported || (isAskedFor && end === 'failed')) this.notices.error('SYNC_PROCESS_FAILED', true);
    return end === 'complete';
  }

  /** Sends records once more that the server has refused; answers how many it has taken, null when nobody could ask. */
  retryRefused = (keys?: readonly string[]): Promise<number | null> => this.mendRefused({ keys });

  /** Has those who run the server look at what it still refuses; answers how many that are. */
  reportRefused = (): Promise<number | null> => this.mendRefused({ isReport: true });

  private mendRefused = (wish: Asked<BooksRequests, 'mend-refused'>): Promise<number | null> =>
    this.line.ask('mend-refused', wish).catch(() => null);
}
