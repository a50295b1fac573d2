import { Component, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { LoginService } from '../../core/books/login.ts';
import { AccountEntry } from '../entry/account-entry.ts';
import { EntryField, type Problem } from '../entry/entry-field.ts';
import { EntryForm } from '../entry/entry-form.ts';
import { GoogleButton } from '../entry/google-button.ts';

@Component({
  selector: 'app-login',
  imports: [EntryField, EntryForm, GoogleButton, RouterLink, TranslocoPipe],
  templateUrl: './login.html',
  styles: `
    .aside {
      justify-self: end;
    }
  `,
})
export class LoginComponent {
  private readonly login = inject(LoginService);
  protected readonly entry = inject(AccountEntry);
  protected readonly email = this.entry.email;
  protected readonly password = signal('');
  protected readonly problem = signal<Problem | null>(null);
  protected readonly isLoading = signal(false);

  protected async submit(): Promise<void> {
    const [email, password] = [this.email().trim(), this.password()];
    this.problem.set(this.entry.obstacle('LIMIT_AT_LOGIN') ?? this.entry.missing({ email, password }));
    if (this.problem()) return;
    this.isLoading.set(true);
    this.problem.set(await this.entry.enter(await this.login.login({ email, password }), 'password', email));
    this.isLoading.set(false);
  }

  protected async signInWithGoogle(idToken: string | undefined): Promise<void> {
    this.problem.set(idToken ? null : this.entry.problem('LOGIN_FAILED'));
    if (!idToken) return;
    this.isLoading.set(true);
    const reply = await this.entry.continueWithGoogle(idToken);
    if (reply) this.problem.set(await this.entry.enter(reply, 'google', ''));
    this.isLoading.set(false);
  }
}
