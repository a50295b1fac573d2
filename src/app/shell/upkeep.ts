import { inject, Injectable } from '@angular/core';
import { AuthService } from '../core/books/auth.ts';
import { Books } from '../core/books/books.ts';
import { BooksLine } from '../core/books/books-line.ts';
import { Server } from '../core/books/server.ts';
import { SyncDbService } from '../core/books/sync-db.ts';
import { DesktopBridgeService } from '../core/services/desktop-bridge.ts';
import { EventHub } from '../core/services/events.ts';
import { Installation } from '../core/services/installation.ts';
import { Notices } from '../core/services/notices.ts';
import { ProductPictures } from './product-pictures.ts';

/** What goes on beside the screens while somebody is signed in: the products' pictures, and the shell's calls. */
@Injectable({ providedIn: 'root' })
export class Upkeep {
  private readonly auth = inject(AuthService);
  private readonly bridge = inject(DesktopBridgeService);
  private readonly sync = inject(SyncDbService);
  private readonly notices = inject(Notices);
  private readonly products = new ProductPictures(
    inject(Server),
    inject(Books),
    (channel, payload) => this.bridge.sendMessage(channel, payload),
    () => this.notices.warn('PICTURE_NOT_TAKEN', true),
  );
  /** Whose pictures have been looked at since the shell last called. */
  private seen: number | undefined;

  constructor() {
    if (inject(Installation).settings.buildType !== 'DESKTOP') return;
    inject(EventHub).on('syncProcessComplete', (isComplete) => isComplete && this.levelPictures());
    this.bridge.onShellMessage('sync-trigger', (isDue) => {
      if (!isDue) return;
      this.seen = undefined;
      void this.sync.syncData();
    });
    this.bridge.onShellMessage('product-images-data', (pictures) => void this.products.level(pictures));
    inject(BooksLine).on('changes', (changes) => {
      for (const { store, put } of changes) if (store === 'product') void this.products.follow(put);
    });
  }

  /** After a complete run the server can be reached, and everything is here that others have changed. */
  private levelPictures(): void {
    const orgId = this.auth.login()?.user.orgId;
    if (this.seen === orgId) return;
    this.seen = orgId;
    this.products.ask();
  }
}
