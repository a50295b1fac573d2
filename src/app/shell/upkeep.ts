import { inject, Injectable } from '@angular/core';
import { DesktopBridgeService } from '../core/services/desktop-bridge.ts';
import { EventHub } from '../core/services/events.ts';
import { Installation } from '../core/services/installation.ts';
import { ProfilePictureService } from '../records/services/profile-pictures.ts';
import { Books } from '../store-sync/books.ts';
import { AuthService } from '../store-sync/services/auth.ts';
import { DataStoreService } from '../store-sync/services/data-store.ts';
import { SyncDbService } from '../store-sync/services/sync-db.ts';
import { ProductPictures } from './product-pictures.ts';
import { repairBooks } from './repairs.ts';

/** What goes on beside the screens while somebody is signed in: pictures, small repairs, the shell's calls. */
@Injectable({ providedIn: 'root' })
export class Upkeep {
  private readonly auth = inject(AuthService);
  private readonly books = inject(Books);
  private readonly bridge = inject(DesktopBridgeService);
  private readonly sync = inject(SyncDbService);
  private readonly profile = inject(ProfilePictureService);
  private readonly products = new ProductPictures(
    inject(DataStoreService),
    this.books,
    () => this.auth.login()?.access_token ?? '',
    (channel, payload) => this.bridge.sendMessage(channel, payload),
  );
  /** Whose pictures have been looked at since the shell last called. */
  private seen: number | null = null;

  constructor() {
    inject(EventHub).on('syncProcessComplete', (isComplete) => isComplete && void this.tidy());
    if (inject(Installation).settings.buildType !== 'DESKTOP') return;
    this.bridge.onShellMessage('sync-trigger', (_, isDue) => {
      if (!isDue) return;
      this.seen = null;
      void this.sync.syncData();
    });
    this.bridge.onShellMessage('product-images-data', (_, pictures) => void this.products.level(pictures));
    this.books.onChange((changes) => void this.products.follow(changes.get('product')?.put ?? []));
  }

  /** After a complete run the server can be reached, and everything is here that others have changed. */
  private async tidy(): Promise<void> {
    if (await repairBooks(this.books)) void this.sync.syncData();
    if (this.seen === this.books.orgId) return;
    this.seen = this.books.orgId;
    this.products.ask();
    await this.profile.refresh();
  }
}
