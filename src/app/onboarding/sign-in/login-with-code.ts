import { Component, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { LoginService } from '../../core/books/login.ts';
import { AccountEntry } from '../entry/account-entry.ts';
import { EntryField, type Problem } from '../entry/entry-field.ts';
import { EntryForm } from '../entry/entry-form.ts';

const codeLength = 6;

/** Signs in with a code that a signed-in phone shows, in place of the password. */
@Component({
  selector: 'app-login-with-code',
  imports: [EntryField, EntryForm, RouterLink, TranslocoPipe],
  template: `
    <app-entry-form
      [heading]="'LOGIN_WITH_CODE' | transloco"
      [intro]="'LOGIN_WITH_CODE_INTRO' | transloco"
      [action]="'SIGN_IN' | transloco"
      [busy]="isLoading()"
      [problem]="problem()"
      (send)="submit()"
    >
      <app-entry-field first type="email" [(value)]="email" [(problem)]="problem" />
      <app-entry-field
        name="code"
        autocomplete="one-time-code"
        [label]="'CODE' | transloco"
        [(value)]="code"
        [(problem)]="problem"
      />
      <p after>
        {{ 'NO_CODE' | transloco }} <a routerLink="/home/login">{{ 'SIGN_IN_WITH_PASSWORD' | transloco }}</a>
      </p>
    </app-entry-form>
  `,
})
export class LoginWithCodeComponent {
  private readonly entry = inject(AccountEntry);
  private readonly login = inject(LoginService);
  protected readonly email = this.entry.email;
  protected readonly code = signal('');
  protected readonly problem = signal<Problem | null>(null);
  protected readonly isLoading = signal(false);

  protected async submit(): Promise<void> {
    const email = this.email().trim();
    const code = this.code().replace(/\s/g, '').toUpperCase();
    const isWhole = code.length === codeLength;
    this.problem.set(
      this.entry.missing({ email }) ?? (isWhole ? null : this.entry.problem('CODE_IS_REQUIRED', 'code')),
    );
    if (this.problem()) return;
    this.isLoading.set(true);
    this.problem.set(await this.entry.enter(await this.login.loginWithCode({ email, code }), 'code', email));
    this.isLoading.set(false);
  }
}
