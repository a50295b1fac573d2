import { Component, inject } from '@angular/core';
import { NavigationEnd, Router, RouterOutlet } from '@angular/router';
import { first, firstValueFrom } from 'rxjs';
import { overlay } from '../core/look/overlay.ts';
import { Toasts } from '../core/look/toasts.ts';
import { Books } from '../core/books/books.ts';
import { BooksLine } from '../core/books/books-line.ts';
import { SessionService } from '../core/books/session.ts';
import { followCalendar } from '../core/today.ts';
import { LeftWindow } from './sign-in/left-window.ts';
import { OpenedBooks } from './start-up.ts';
import { Upkeep } from './upkeep.ts';

@Component({
  selector: 'app-root',
  imports: [RouterOutlet, Toasts],
  host: { '(document:visibilitychange)': 'followLogin()' },
  template: '<router-outlet /><app-toasts />',
})
export class RootComponent {
  private readonly opened = inject(OpenedBooks);
  private readonly session = inject(SessionService);

  constructor() {
    inject(Upkeep);
    const books = inject(Books);
    const line = inject(BooksLine);
    const tellZone = (zone: string) => void this.opened.ready.then(() => line.ask('zone', zone)).catch(console.error);
    // What is overdue, and what is of today, has to be asked for anew.
    followCalendar(() => books.version.update((count) => count + 1), tellZone);
    inject(LeftWindow);
    const screen = firstValueFrom(inject(Router).events.pipe(first((event) => event instanceof NavigationEnd)));
    // The message of the start stands until there is a screen. Some screens do not wait for the books, but it does.
    void Promise.all([screen, this.opened.ready]).then(() => overlay());
  }

  /** Somebody may have signed in in another window; then this one goes on as whoever it is now. */
  protected followLogin(): void {
    const { stored, login, isLeft } = this.session;
    if (!document.hidden && !isLeft() && stored?.user.orgId !== login()?.user.orgId) this.session.begin();
  }
}
