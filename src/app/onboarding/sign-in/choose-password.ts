import { Component, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { status, type Reply } from '../../../../protocol/wire.ts';
import { LoginService } from '../../core/books/login.ts';
import { DesktopBridgeService } from '../../core/services/desktop-bridge.ts';
import { AccountEntry } from '../entry/account-entry.ts';
import { EntryField, type Problem } from '../entry/entry-field.ts';
import { EntryForm } from '../entry/entry-form.ts';

/** Replaces a forgotten password where the server is on this machine: no mail has to prove who sits at it. */
@Component({
  selector: 'app-choose-password',
  imports: [EntryField, EntryForm, RouterLink, TranslocoPipe],
  template: `
    <app-entry-form
      [heading]="'FORGOT_PASSWORD' | transloco"
      [intro]="'CHOOSE_PASSWORD_INTRO' | transloco"
      [action]="'CHOOSE_PASSWORD' | transloco"
      [busy]="isLoading()"
      [problem]="problem()"
      (send)="submit()"
    >
      <app-entry-field first type="email" [(value)]="email" [(problem)]="problem" />
      <app-entry-field
        type="password"
        autocomplete="new-password"
        [label]="'NEW_PASSWORD' | transloco"
        [(value)]="password"
        [(problem)]="problem"
      />
      <p after>
        <a routerLink="/home/login">{{ 'BACK_TO_SIGN_IN' | transloco }}</a>
      </p>
    </app-entry-form>
  `,
})
export class ChoosePasswordComponent {
  private readonly bridge = inject(DesktopBridgeService);
  private readonly entry = inject(AccountEntry);
  private readonly login = inject(LoginService);
  protected readonly email = this.entry.email;
  protected readonly password = signal('');
  protected readonly problem = signal<Problem | null>(null);
  protected readonly isLoading = signal(false);

  protected async submit(): Promise<void> {
    const chosen = { email: this.email().trim(), password: this.password() };
    const { entry } = this;
    this.problem.set(entry.obstacle('LIMIT_AT_LOGIN') ?? entry.missing(chosen) ?? entry.tooShort(chosen.password));
    if (this.problem()) return;
    this.isLoading.set(true);
    this.problem.set(await this.choose(chosen));
    this.isLoading.set(false);
  }

  private async choose(chosen: { email: string; password: string }): Promise<Problem | null> {
    const reply: Partial<Reply> = (await this.bridge.sendMessage('choose-password', chosen).catch(() => null)) ?? {};
    if (reply.status === status.unknown) await this.entry.offerLostBooks(chosen.email);
    if (reply.status !== status.done) return this.entry.refusal(reply, 'email');
    return this.entry.enter(await this.login.login(chosen), 'password', chosen.email);
  }
}
