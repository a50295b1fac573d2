import { Component, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { SessionService } from '../../core/books/session.ts';

/** Tells whoever wants to sign in that somebody else still is. */
@Component({
  selector: 'app-unauthorize-user',
  imports: [TranslocoPipe],
  template: `
    <h1>{{ 'ALREADY_LOGGED_IN' | transloco }}</h1>
    <p>{{ 'ALREADY_LOGGED_IN_AS' | transloco: { email } }}</p>
    <button type="button" class="btn danger" (click)="session.logoutUser()">{{ 'LOGOUT' | transloco }}</button>
  `,
  styleUrl: './access.css',
})
export class UnauthorizeUserComponent {
  protected readonly session = inject(SessionService);
  protected readonly email = (this.session.login() ?? this.session.stored)?.registered_email ?? '';
}
