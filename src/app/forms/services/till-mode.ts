import { computed, inject, Injectable, signal } from '@angular/core';
import { Subject } from 'rxjs';
import { LocalCache } from '../../core/caches.ts';
import { paths } from '../../../../protocol/wire.ts';
import { Books } from '../../core/books/books.ts';
import { Server } from '../../core/books/server.ts';

/** Where a device that is a till begins a sale. */
export const tillAddress = '/sales/pos-sale-add';

/** The point-of-sale mode of the organisation on this device, and the call to look up notifications again. */
@Injectable({ providedIn: 'root' })
export class TillMode {
  readonly loadNotifications = new Subject<string>();
  private readonly books = inject(Books);
  private readonly server = inject(Server);
  private readonly switched = signal(0);

  readonly isPosModeEnabled = computed(() => {
    this.switched();
    // Another organisation's rows mean another organisation's choice.
    this.books.rows('organization');
    return LocalCache.getLocalCache(this.key()) === 'true';
  });

  /** Where something new begins: on a till, every sale does so there. */
  beginningAt = (address: string): string =>
    address === '/sales/add' && this.isPosModeEnabled() ? tillAddress : address;

  setPosSetting(isOn: boolean): void {
    LocalCache.setLocalCache(this.key(), String(isOn));
    this.switched.update((times) => times + 1);
    // The server only knows of it; each device goes by what it remembers itself.
    void this.server.request('POST', paths.tillMode, { isOwn: true, body: { posStatus: isOn ? 1 : 0 } });
  }

  callHeaderComponent = (news: string) => this.loadNotifications.next(news);

  private key = () => `POS-mode-enabled_${this.books.orgId}`;
}
