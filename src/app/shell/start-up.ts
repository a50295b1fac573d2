import { inject, Injectable, provideAppInitializer, signal } from '@angular/core';
import { Router, type Routes } from '@angular/router';
import { TranslocoService } from '@jsverse/transloco';
import { SessionCache } from '../core/caches.ts';
import { overlay } from '../core/look/overlay.ts';
import { Books } from '../store-sync/books.ts';
import { isDiskFull } from '../store-sync/database.ts';
import { SessionService } from '../store-sync/services/session.ts';
import { Language } from './language.ts';

/** Puts the features' own route tables in their places. They are small, and with them the menu knows what there is. */
const openTables = (routes: Routes): Promise<Routes> =>
  Promise.all(
    routes.map(async ({ loadChildren, ...route }) => {
      const children = loadChildren ? ((await loadChildren()) as Routes) : route.children;
      return children ? { ...route, children: await openTables(children) } : route;
    }),
  );

const campaign = ['utm_source', 'utm_medium', 'utm_campaign', 'utm_id'];

/** What brought the visitor here; a sign-up tells it to the server. */
function keepCampaign(): void {
  const query = new URLSearchParams(location.search);
  if (!campaign.some((name) => query.has(name))) return;
  const tags = Object.fromEntries(campaign.map((name) => [name, query.get(name) ?? '']));
  SessionCache.setCache('utm-tag', JSON.stringify(tags));
}

/** The language and the routes: without them there is no first screen. */
export const provideStartUp = () =>
  provideAppInitializer(async () => {
    const router = inject(Router);
    keepCampaign();
    const [routes] = await Promise.all([openTables(router.config), inject(Language).begin()]);
    router.resetConfig(routes);
  });

/** The way from the local database to the books of whoever was signed in. Every guard waits for it. */
@Injectable({ providedIn: 'root' })
export class OpenedBooks {
  private readonly books = inject(Books);
  private readonly session = inject(SessionService);
  private readonly texts = inject(TranslocoService);

  /** What keeps the books closed, as the key of a text. */
  readonly obstacle = signal('BROWSER_NOT_SUPPORTED');
  /** False when the books cannot be opened on this device. */
  readonly ready = this.open();

  private async open(): Promise<boolean> {
    let obstacle = 'BROWSER_NOT_SUPPORTED';
    try {
      // A newer version in another window has to change the database; this one is old from then on.
      await this.books.connect(undefined, () => location.reload());
      obstacle = 'BOOKS_UNREADABLE';
      await this.session.checkUserDataExist((share) =>
        overlay(this.texts.translate('OPENING_BOOKS', { share: Math.round(share * 100) })),
      );
      return true;
    } catch (error) {
      console.error(error);
      // A newer version has written them; nothing is wrong with the browser.
      if ((error as Error).name === 'VersionError') obstacle = 'BOOKS_UNREADABLE';
      this.obstacle.set(isDiskFull(error) ? 'BOOKS_NEED_ROOM' : obstacle);
      return false;
    }
  }
}
