import { Location } from '@angular/common';
import { Component, DestroyRef, inject, signal } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { AuthService } from '../../core/books/auth.ts';
import { EntryDone } from '../entry/entry-done.ts';

/** Thanks for signing up, and goes on to the first steps by itself. */
@Component({
  selector: 'app-registration-success-message',
  imports: [EntryDone, RouterLink, TranslocoPipe],
  template: `
    <app-entry-done [heading]="'THANKS_FOR_SIGNING_UP' | transloco" [text]="textKey | transloco">
      <a class="btn main" routerLink="/onboarding">{{ 'SET_UP_MY_BOOKS' | transloco }}</a>
      <p class="note">{{ 'REDIRECTED_IN_SECONDS' | transloco: { seconds: timeLeft() } }}</p>
    </app-entry-done>
  `,
})
export class RegistrationSuccessMessageComponent {
  private readonly state = inject(Location).getState() as { mailSent?: boolean } | null;
  /** Nobody is sent a mail whose address Google has vouched for. */
  protected readonly textKey = inject(AuthService).login()?.user.emailVerificationFlag
    ? 'REGISTRATION_SUCCESSFUL'
    : this.state?.mailSent === false
      ? 'REGISTRATION_SUCCESSFUL_MAIL_WAITS'
      : 'REGISTRATION_SUCCESSFUL_MAIL_SENT';
  protected readonly timeLeft = signal(10);

  constructor() {
    const router = inject(Router);
    const ticks = setInterval(() => {
      this.timeLeft.update((seconds) => seconds - 1);
      if (!this.timeLeft()) void router.navigateByUrl('/onboarding');
    }, 1000);
    inject(DestroyRef).onDestroy(() => clearInterval(ticks));
  }
}
