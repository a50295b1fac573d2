import { Component, effect, inject } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { AuthService } from '../../core/books/auth.ts';
import { SessionService } from '../../core/books/session.ts';
import { AccountEntry } from '../entry/account-entry.ts';
import { EntryDone } from '../entry/entry-done.ts';

/** Tells who is signed in, and leads back to the books. */
@Component({
  selector: 'app-home',
  imports: [EntryDone, RouterLink, TranslocoPipe],
  template: `
    @if (auth.login(); as login) {
      <app-entry-done [heading]="'YOU_ARE_LOGGED_IN_AS' | transloco" [text]="login.registered_email">
        <a class="btn main" routerLink="/dashboard">{{ 'GO_TO_DASHBOARD' | transloco }}</a>
        @if (entry.accounts().length) {
          <a class="btn" routerLink="/home/switch-user">{{ 'SWITCH_USER' | transloco }}</a>
        }
        <button type="button" class="btn" (click)="session.logoutUser()">{{ 'LOGOUT' | transloco }}</button>
      </app-entry-done>
    }
  `,
  styles: `
    .btn {
      width: 100%;
    }
  `,
})
export class HomeComponent {
  protected readonly auth = inject(AuthService);
  protected readonly session = inject(SessionService);
  protected readonly entry = inject(AccountEntry);

  constructor() {
    const router = inject(Router);
    effect(() => {
      if (!this.auth.login()) void router.navigateByUrl('/home/login', { replaceUrl: true });
    });
  }
}
