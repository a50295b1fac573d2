import { Component, computed, effect, inject, signal } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import type { RememberedAccount } from '../../../../protocol/books.ts';
import { Icon } from '../../core/look/icon.ts';
import { IconButton } from '../../core/look/icon-button.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { AuthService } from '../../core/books/auth.ts';
import { LoginService } from '../../core/books/login.ts';
import { SessionService } from '../../core/books/session.ts';
import { AccountEntry } from '../entry/account-entry.ts';
import { EntryField, type Problem } from '../entry/entry-field.ts';
import { EntryForm } from '../entry/entry-form.ts';
import { FormProblem } from '../entry/form-problem.ts';

/** The accounts that this device remembers: sign in to one of them, add another, or forget one with its books. */
@Component({
  selector: 'app-switch-user',
  imports: [EntryField, EntryForm, FormProblem, Icon, IconButton, RouterLink, TranslocoPipe],
  templateUrl: './switch-user.html',
  styleUrls: ['../entry/entry-page.css', '../entry/entry-form.css', './switch-user.css'],
})
export class SwitchUserComponent {
  /** Only who is signed out can go to the other pages before sign-in. */
  protected readonly auth = inject(AuthService);
  private readonly dialogs = inject(Dialogs);
  private readonly entry = inject(AccountEntry);
  private readonly login = inject(LoginService);
  private readonly router = inject(Router);
  private readonly session = inject(SessionService);
  private readonly texts = inject(TranslocoService);

  /** The signed-in account stands first. */
  protected readonly accounts = computed(() =>
    this.entry.accounts().toSorted((a, b) => Number(this.isActive(b)) - Number(this.isActive(a))),
  );
  /** The list; a remembered account that wants its password; or a new one. */
  protected readonly page = signal<'list' | 'new' | RememberedAccount>('list');
  protected readonly email = signal('');
  protected readonly password = signal('');
  protected readonly problem = signal<Problem | null>(null);
  protected readonly isLoading = signal(false);
  private mayLeave = false;

  constructor() {
    effect(() => {
      if (!this.accounts().length) void this.router.navigateByUrl('/home/login');
    });
  }

  protected isActive(account: RememberedAccount): boolean {
    return account.orgId === this.auth.login()?.user.orgId;
  }

  protected switchToPage(page: 'list' | 'new' | RememberedAccount): void {
    this.email.set(typeof page === 'string' ? '' : page.email);
    this.password.set('');
    this.problem.set(null);
    this.page.set(page);
  }

  protected switchUser(account: RememberedAccount): void {
    if (this.isActive(account)) void this.router.navigateByUrl('/dashboard');
    else this.switchToPage(account);
  }

  protected addNewUser(): void {
    this.problem.set(this.entry.obstacle('LIMIT_AT_SWITCH'));
    if (!this.problem()) this.switchToPage('new');
  }

  protected async submit(): Promise<void> {
    const [email, password] = [this.email().trim(), this.password()];
    this.problem.set(this.entry.missing({ email, password }));
    if (this.problem()) return;
    this.isLoading.set(true);
    // Whoever has agreed and then mistypes the password is not asked again.
    this.mayLeave ||= await this.session.mayLeave('SIGN_IN');
    if (!this.mayLeave) return this.isLoading.set(false);
    const { login, problem } = await this.entry.read(await this.login.login({ email, password }), 'password', email);
    this.problem.set(problem);
    const isRemembered = this.accounts().some(({ orgId }) => orgId === login?.user.orgId);
    if (login && !isRemembered) this.problem.set(this.entry.obstacle('LIMIT_AT_SWITCH'));
    if (login && !this.problem()) await this.login.fetchUserDBData(login);
    this.isLoading.set(false);
  }

  protected async removeUser(account: RememberedAccount): Promise<void> {
    if (!(await this.ask('DO_YOU_WANT_TO_REMOVE', { email: account.email }))) return;
    const unsent = await this.session.forget(account.orgId);
    if (unsent && (await this.ask('UNSENT_WILL_BE_LOST', { count: unsent })))
      await this.session.forget(account.orgId, true);
  }

  private ask(key: string, parameters: object): Promise<boolean> {
    return this.dialogs.confirm({
      text: this.texts.translate(key, parameters),
      confirmButtonText: this.texts.translate('YES_REMOVE_IT'),
      danger: true,
    });
  }
}
