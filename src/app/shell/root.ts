import { Component, inject } from '@angular/core';
import { NavigationEnd, Router, RouterOutlet } from '@angular/router';
import { first, firstValueFrom } from 'rxjs';
import { overlay } from '../core/look/overlay.ts';
import { Toasts } from '../core/look/toasts.ts';
import { checkOnboarding } from '../store-sync/login-info.ts';
import { AuthService } from '../store-sync/services/auth.ts';
import { SessionService } from '../store-sync/services/session.ts';
import { OpenedBooks } from './start-up.ts';
import { Upkeep } from './upkeep.ts';

@Component({
  selector: 'app-root',
  imports: [RouterOutlet, Toasts],
  host: { '(document:visibilitychange)': 'followLogin()' },
  template: '<router-outlet /><app-toasts />',
})
export class RootComponent {
  private readonly auth = inject(AuthService);
  private readonly opened = inject(OpenedBooks);
  private readonly session = inject(SessionService);

  constructor() {
    inject(Upkeep);
    const screen = firstValueFrom(inject(Router).events.pipe(first((event) => event instanceof NavigationEnd)));
    // The message of the start stands until there is a screen. Some screens do not wait for the books, but it does.
    void Promise.all([screen, this.opened.ready]).then(() => overlay());
  }

  /** Somebody may have signed in or out in another window; then this one begins anew with whoever it is now. */
  protected async followLogin(): Promise<void> {
    if (document.hidden || !(await this.opened.ready)) return;
    const { stored } = this.session;
    const login = this.auth.login();
    const present = stored?.access_token ? stored.user.orgId : undefined;
    if (present === login?.user.orgId || (login && checkOnboarding(login))) return;
    this.auth.checkOut();
    location.assign('/');
  }
}
