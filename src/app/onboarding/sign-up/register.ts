import { Component, inject, input, signal } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import type { SignInWay } from '../../core/account-replies.ts';
import { RegisterService } from '../../core/books/register.ts';
import { SessionService } from '../../core/books/session.ts';
import { isMailAddress } from '../../../../books/core/mail-address.ts';
import { AccountEntry } from '../entry/account-entry.ts';
import { EntryField, type Problem } from '../entry/entry-field.ts';
import { EntryForm } from '../entry/entry-form.ts';
import { GoogleButton } from '../entry/google-button.ts';

/** Opens an account for a new organisation, with a password or with Google. */
@Component({
  selector: 'app-register',
  imports: [EntryField, EntryForm, GoogleButton, RouterLink, TranslocoPipe],
  templateUrl: './register.html',
})
export class RegisterComponent {
  /** The landing pages greet their visitors with what they came for. */
  readonly headingKey = input.required<string>();
  readonly introKey = input.required<string>();

  private readonly session = inject(SessionService);
  private readonly entry = inject(AccountEntry);
  private readonly registerService = inject(RegisterService);
  private readonly router = inject(Router);

  protected readonly orgname = signal('');
  protected readonly email = this.entry.email;
  protected readonly password = signal('');
  protected readonly confirmPassword = signal('');
  protected readonly isShown = signal(false);
  protected readonly problem = signal<Problem | null>(null);
  protected readonly isLoading = signal(false);

  protected async submit(): Promise<void> {
    const form = {
      orgname: this.orgname().trim(),
      email: this.email().trim().toLowerCase(),
      password: this.password(),
      confirmPassword: this.confirmPassword(),
    };
    this.problem.set(this.entry.obstacle('LIMIT_AT_SIGN_UP') ?? this.faultIn(form));
    if (this.problem()) return;
    this.isLoading.set(true);
    await this.entry.offerLostBooks(form.email);
    await this.finish(this.registerService.register(form), 'sign-up', form.email);
  }

  /** Google tells who someone is; the organisation needs its name all the same. */
  protected readonly isReadyForGoogle = (): boolean => {
    this.problem.set(this.entry.obstacle('LIMIT_AT_SIGN_UP') ?? this.entry.missing({ orgname: this.orgname() }));
    return !this.problem();
  };

  protected async signUpWithGoogle(idToken: string | undefined): Promise<void> {
    if (!idToken) return this.problem.set(this.entry.problem('LOGIN_FAILED'));
    const answer = this.registerService.registerWithGoogle({ idToken }, this.orgname().trim());
    await this.finish(answer, 'google sign-up', '');
  }

  private async finish(answer: ReturnType<RegisterService['register']>, way: SignInWay, email: string): Promise<void> {
    this.isLoading.set(true);
    const reply = await answer;
    const { login, problem } = await this.entry.read(reply, way, email);
    this.problem.set(problem);
    if (login) {
      await this.session.enter(login);
      await this.router.navigateByUrl('/registration-success', { state: { mailSent: reply.mailSent } });
    }
    this.isLoading.set(false);
  }

  /** What is wrong with the first field that cannot stay as it is. */
  private faultIn({ orgname, email, password, confirmPassword }: Record<string, string>): Problem | null {
    const { entry } = this;
    return (
      entry.missing({ orgname, email }) ??
      (isMailAddress(email) ? null : entry.problem('INVALID_EMAIL', 'email')) ??
      entry.missing({ password }) ??
      entry.tooShort(password) ??
      entry.missing({ confirmPassword }) ??
      (password === confirmPassword ? null : entry.problem('PASSWORDS_DIFFER', 'confirmPassword'))
    );
  }
}
