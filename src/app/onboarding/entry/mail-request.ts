import { Component, computed, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { status } from '../../../../protocol/wire.ts';
import { LoginService } from '../../core/books/login.ts';
import { isMailAddress } from '../../../../books/core/mail-address.ts';
import { AccountEntry } from './account-entry.ts';
import { EntryDone } from './entry-done.ts';
import { EntryField, type Problem } from './entry-field.ts';
import { EntryForm } from './entry-form.ts';

/** What can be sent to someone who only has an e-mail address to show for it. */
const mails = {
  password: {
    request: 'forgotPassword',
    headingKey: 'FORGOT_PASSWORD',
    introKey: 'FORGOT_PASSWORD_INTRO',
    sentKey: 'PASSWORD_MAIL_SENT',
  },
  verification: {
    request: 'verifyEmail',
    headingKey: 'VERIFY_YOUR_EMAIL',
    introKey: 'VERIFY_YOUR_EMAIL_INTRO',
    sentKey: 'VERIFICATION_MAIL_SENT',
  },
} as const;

/** Asks for an e-mail address and has a link sent there: for a new password, or to verify the address. */
@Component({
  selector: 'app-mail-request',
  imports: [EntryDone, EntryField, EntryForm, RouterLink, TranslocoPipe],
  template: `
    @if (isSent()) {
      <app-entry-done
        [heading]="'CHECK_YOUR_MAIL' | transloco"
        [text]="texts().sentKey | transloco: { email: email() }"
      >
        <a routerLink="/home/login">{{ 'BACK_TO_SIGN_IN' | transloco }}</a>
      </app-entry-done>
    } @else {
      <app-entry-form
        [heading]="texts().headingKey | transloco"
        [intro]="texts().introKey | transloco"
        [action]="'SEND_LINK' | transloco"
        [busy]="isLoading()"
        [problem]="problem()"
        (send)="submit()"
      >
        <app-entry-field first type="email" [(value)]="email" [(problem)]="problem" />
        <p after>
          <a routerLink="/home/login">{{ 'BACK_TO_SIGN_IN' | transloco }}</a>
        </p>
      </app-entry-form>
    }
  `,
})
export class MailRequestComponent {
  readonly mail = input.required<keyof typeof mails>();
  private readonly entry = inject(AccountEntry);
  private readonly login = inject(LoginService);

  protected readonly texts = computed(() => mails[this.mail()]);
  protected readonly email = this.entry.email;
  protected readonly problem = signal<Problem | null>(null);
  protected readonly isLoading = signal(false);
  protected readonly isSent = signal(false);

  protected async submit(): Promise<void> {
    const email = this.email().trim();
    this.problem.set(
      this.entry.missing({ email }) ?? (isMailAddress(email) ? null : this.entry.problem('INVALID_EMAIL', 'email')),
    );
    if (this.problem()) return;
    this.isLoading.set(true);
    const reply = await this.login[this.texts().request]({ email });
    this.isLoading.set(false);
    if (reply.status === status.done && reply.mailSent === false)
      this.problem.set(this.entry.problem('MAIL_HAS_NOT_LEFT'));
    else if (reply.status === status.done) this.isSent.set(true);
    else if (reply.status === status.noMail) this.problem.set(this.entry.problem('NO_MAIL_FOR_PASSWORD'));
    else this.problem.set(this.entry.refusal(reply, 'email'));
  }
}
