import { Component, inject, signal } from '@angular/core';
import { MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { status } from '../../../../protocol/wire.ts';
import { DialogFrame } from '../../core/look/dialog-frame.ts';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import { Notices } from '../../core/services/notices.ts';
import { AuthService } from '../../core/books/auth.ts';
import { LoginService } from '../../core/books/login.ts';
import { isMailAddress } from '../../../../books/core/mail-address.ts';
import { AccountEntry } from '../entry/account-entry.ts';
import { EntryField, type Problem } from '../entry/entry-field.ts';
import { FormProblem } from '../entry/form-problem.ts';

/** What the server says when it does not change the address, and the field that this is about. */
const refusals: Readonly<Record<number, readonly [key: string, field?: string]>> = {
  [status.wrongLogin]: ['INCORRECT_CREDENTIALS', 'password'],
  [status.taken]: ['EMAIL_ALREADY_EXISTS', 'newEmail'],
  412: ['EMAIL_ALREADY_VERIFIED_LOGIN'],
  502: ['UNABLE_TO_UPDATE_EMAIL'],
};

/** Has the verification mail sent again, mends a mistyped address, and notices when the address is verified. */
@Component({
  selector: 'app-resend-verification-email-dialog',
  imports: [DialogFrame, EntryField, FormProblem, LoadingBtn, TranslocoPipe],
  templateUrl: './verify-email-dialog.html',
  styleUrl: './verify-email-dialog.css',
})
export class ResendVerificationEmailDialogComponent {
  protected readonly auth = inject(AuthService);
  protected readonly dialog = inject(MatDialogRef);
  private readonly entry = inject(AccountEntry);
  private readonly login = inject(LoginService);
  private readonly notices = inject(Notices);

  protected readonly screen = signal<'ask' | 'sent' | 'change' | 'changed'>('ask');
  /** Whether the mail that was asked for last has left. */
  protected readonly mailSent = signal(true);
  protected readonly isLoading = signal(false);
  protected readonly newEmail = signal('');
  protected readonly password = signal('');
  protected readonly problem = signal<Problem | null>(null);

  constructor() {
    void this.checkIfVerified(false);
  }

  /** Asks the server, since the link is opened elsewhere; leaves when the address is verified. */
  protected async checkIfVerified(tells = true): Promise<void> {
    const { login_info: login } = await this.wait(this.login.getLoginData());
    if (login?.user.emailVerificationFlag) {
      this.notices.success('EMAIL_IS_ALREADY_VERIFIED', true);
      this.dialog.close();
    } else if (tells) this.problem.set(this.entry.problem('EMAIL_IS_NOT_VERIFIED'));
  }

  protected async sendEmailVerification(): Promise<void> {
    const reply = await this.wait(this.login.sendEmailVerification());
    this.mailSent.set(reply.mailSent !== false);
    if (reply.status === status.done) this.show('sent');
    else if (reply.status === status.alreadyVerified) await this.checkIfVerified();
    else this.problem.set(this.entry.refusal(reply));
  }

  protected async changeEmail(): Promise<void> {
    const [newEmail, password] = [this.newEmail().trim().toLowerCase(), this.password()];
    this.problem.set(isMailAddress(newEmail) ? null : this.entry.problem('INVALID_EMAIL', 'newEmail'));
    this.problem.update((problem) => problem ?? this.entry.missing({ password }));
    if (this.problem()) return;
    const reply = await this.wait(this.login.changeEmail({ newEmail, password }));
    const refusal = refusals[reply.status!];
    if (reply.status === status.done) {
      this.mailSent.set(reply.mailSent !== false);
      await this.checkIfVerified(false);
      this.show('changed');
    } else this.problem.set(refusal ? this.entry.problem(...refusal) : this.entry.refusal(reply));
  }

  protected show(screen: 'ask' | 'sent' | 'change' | 'changed'): void {
    this.problem.set(null);
    this.screen.set(screen);
  }

  private async wait<T>(answer: Promise<T>): Promise<T> {
    this.problem.set(null);
    this.isLoading.set(true);
    return answer.finally(() => this.isLoading.set(false));
  }
}
