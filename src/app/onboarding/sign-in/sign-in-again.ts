import { Component, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { LoginService } from '../../core/books/login.ts';
import { SessionService } from '../../core/books/session.ts';
import { AccountEntry } from '../entry/account-entry.ts';
import { EntryField, type Problem } from '../entry/entry-field.ts';
import { EntryForm } from '../entry/entry-form.ts';
import { GoogleButton } from '../entry/google-button.ts';

/** Stands before a window whose account has signed out elsewhere while something was being entered. */
@Component({
  selector: 'app-sign-in-again',
  imports: [EntryField, EntryForm, GoogleButton, TranslocoPipe],
  template: `
    <app-entry-form
      [heading]="'SIGN_IN_TO_GO_ON' | transloco"
      [intro]="'ENTRIES_WAIT_FOR_SIGN_IN' | transloco: { name: account.organization_name }"
      [action]="'SIGN_IN' | transloco"
      [busy]="isLoading()"
      [problem]="problem()"
      (send)="submit()"
    >
      <app-entry-field type="email" [(value)]="email" [(problem)]="problem" />
      <app-entry-field first type="password" [(value)]="password" [(problem)]="problem" />
      <ng-container after>
        <app-google-button [text]="'CONTINUE_WITH_GOOGLE' | transloco" (answer)="signInWithGoogle($event)" />
        <button type="button" class="btn bare" (click)="giveUp()">{{ 'GIVE_UP_ENTRIES' | transloco }}</button>
      </ng-container>
    </app-entry-form>
  `,
  styles: `
    app-entry-form {
      padding: var(--s6) var(--s5) var(--s4);
    }
  `,
})
export class SignInAgain {
  private readonly entry = inject(AccountEntry);
  private readonly login = inject(LoginService);
  private readonly router = inject(Router);
  private readonly session = inject(SessionService);
  protected readonly account = this.session.login()!;
  protected readonly email = signal(this.account.registered_email);
  protected readonly password = signal('');
  protected readonly problem = signal<Problem | null>(null);
  protected readonly isLoading = signal(false);

  protected async submit(): Promise<void> {
    const [email, password] = [this.email().trim(), this.password()];
    this.problem.set(this.entry.missing({ email, password }));
    if (!this.problem()) await this.enter(this.login.login({ email, password }), 'password');
  }

  protected async signInWithGoogle(idToken: string | undefined): Promise<void> {
    this.problem.set(idToken ? null : this.entry.problem('LOGIN_FAILED'));
    if (idToken) await this.enter(this.entry.continueWithGoogle(idToken), 'google');
  }

  private async enter(
    answer: ReturnType<AccountEntry['continueWithGoogle']>,
    way: 'password' | 'google',
  ): Promise<void> {
    this.isLoading.set(true);
    const reply = await answer;
    if (!reply) return this.isLoading.set(false);
    const { login, problem } = await this.entry.read(reply, way, this.email());
    this.problem.set(problem);
    if (login && login.user.orgId !== this.account.user.orgId) this.problem.set(this.entry.problem('ANOTHER_ACCOUNT'));
    else if (login && !(await this.session.enter(login))) this.problem.set(this.entry.problem('SOMETHING_WENT_WRONG'));
    this.isLoading.set(false);
  }

  /** The form asks once more. */
  protected async giveUp(): Promise<void> {
    if (await this.router.navigateByUrl('/home/switch-user')) this.session.follow();
  }
}
