import { computed, inject, Injectable, signal } from '@angular/core';
import { AuthService } from '../../core/books/auth.ts';
import { Dialogs } from '../../core/services/dialogs.ts';

const minute = 60_000;
const graceTime = 4 * 60 * minute;

/** A new account may be used for four hours before its e-mail address has to be verified. */
@Injectable({ providedIn: 'root' })
export class Evnservice {
  private readonly auth = inject(AuthService);
  private readonly dialogs = inject(Dialogs);
  private readonly now = signal(Date.now());
  private isAsking = false;

  /** In milliseconds; null when there is nothing to verify. */
  private readonly left = computed(() => {
    const user = this.auth.login()?.user;
    return user && !user.emailVerificationFlag ? user.createdTime + graceTime - this.now() : null;
  });
  /** How long the account can still be used as it is; null when it can be for good, or no more. */
  readonly timeLeft = computed(() => {
    const left = this.left();
    if (left === null || left <= 0) return null;
    const minutes = Math.floor(left / minute);
    return { hours: Math.floor(minutes / 60), minutes: minutes % 60 };
  });
  /** Whether the time is up: from now on the user is asked. */
  readonly isDue = computed(() => this.left() !== null && !this.timeLeft());

  constructor() {
    setInterval(() => this.now.set(Date.now()), minute);
  }

  /** Helps to verify the address. Whoever is at it when the time is up needs no second dialog. */
  async ask(): Promise<void> {
    const { ResendVerificationEmailDialogComponent } = await import('../../onboarding/sign-in/verify-email-dialog.ts');
    if (this.isAsking) return;
    this.isAsking = true;
    const options = { width: '560px', disableClose: true };
    await this.dialogs.open(ResendVerificationEmailDialogComponent, {}, options).result;
    this.isAsking = false;
  }
}
