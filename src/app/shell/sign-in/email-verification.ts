import { computed, inject, Injectable, signal } from '@angular/core';
import { AuthService } from '../../core/books/auth.ts';

const graceTime = 4 * 60 * 60_000;

/** A new account may be used for four hours before its e-mail address has to be verified. */
@Injectable({ providedIn: 'root' })
export class Evnservice {
  private readonly auth = inject(AuthService);
  private readonly now = signal(Date.now());

  /** Whether the time is up: from now on the user is asked. */
  readonly isDue = computed(() => {
    const user = this.auth.login()?.user;
    return !!user && !user.emailVerificationFlag && this.now() >= user.createdTime + graceTime;
  });

  constructor() {
    setInterval(() => this.now.set(Date.now()), 60_000);
  }
}
