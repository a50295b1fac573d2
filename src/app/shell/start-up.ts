import { inject, Injectable, Injector, provideAppInitializer } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import { SessionCache } from '../core/caches.ts';
import { overlay, tellOnOverlay } from '../core/look/overlay.ts';
import { BooksLine } from '../core/books/books-line.ts';
import { SessionService } from '../core/books/session.ts';
import { meetShell } from '../core/services/desktop-bridge.ts';
import { Installation } from '../core/services/installation.ts';
import { Language } from './language.ts';
import { takeOver } from './take-over.ts';

const campaign = ['utm_source', 'utm_medium', 'utm_campaign', 'utm_id'];

/** What brought the visitor here; a sign-up tells it to the server. */
function keepCampaign(): void {
  const query = new URLSearchParams(location.search);
  if (!campaign.some((name) => query.has(name))) return;
  const tags = Object.fromEntries(campaign.map((name) => [name, query.get(name) ?? '']));
  SessionCache.setCache('utm-tag', JSON.stringify(tags));
}

/** Without its texts there is no first screen. */
export const provideStartUp = () =>
  provideAppInitializer(async () => {
    keepCampaign();
    const injector = inject(Injector);
    const texts = inject(TranslocoService);
    // It knows which language was shown last.
    await meetShell(injector);
    await injector.get(Language).begin();
    tellOnOverlay(texts.translate('APPLICATION_IS_LOADING'));
  });

/** The way to the books of whoever is signed in. Every guard waits for it. */
@Injectable({ providedIn: 'root' })
export class OpenedBooks {
  private readonly session = inject(SessionService);
  private readonly texts = inject(TranslocoService);

  /** False when the books cannot be opened; the session knows why. */
  readonly ready = this.open();

  private async open(): Promise<boolean> {
    if (inject(Installation).isClosed) {
      this.session.obstacle.set('BROWSER_NOT_LET_IN');
      return false;
    }
    const line = inject(BooksLine);
    line.connect();
    const tell = (share: number) => overlay(this.texts.translate('MOVING_BOOKS', { share: Math.round(share * 100) }));
    // Whoever was signed in there is signed in here from now on.
    if (await takeOver(line, tell)) return new Promise(() => location.reload());
    await this.session.opened;
    return this.session.obstacle() === null;
  }
}
