import { inject, Injectable, linkedSignal } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import { status } from '../../../../protocol/wire.ts';
import { readAccountReply, refusalOf, type AccountReply, type SignInWay } from '../../core/account-replies.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { DesktopBridgeService } from '../../core/services/desktop-bridge.ts';
import { Installation } from '../../core/services/installation.ts';
import type { MessagePart } from '../../core/look/message-dialog.ts';
import { AuthService } from '../../core/books/auth.ts';
import type { LoginInfo } from '../../../../books/core/login-info.ts';
import { type AccountAnswer, LoginService } from '../../core/books/login.ts';
import { SessionService } from '../../core/books/session.ts';
import type { Problem } from './entry-field.ts';

/** This many accounts can be remembered on one device. */
const mostAccounts = 3;

/** What is said of a field that was left empty. */
const required = {
  orgname: 'ORGANISATION_NAME_IS_REQUIRED',
  email: 'EMAIL_IS_REQUIRED',
  password: 'PASSWORD_IS_REQUIRED',
  confirmPassword: 'CONFIRM_PASSWORD_IS_REQUIRED',
  code: 'CODE_IS_REQUIRED',
};
type FieldName = keyof typeof required;

/** What is said when no server has answered as it should. Why not is known when it is on this machine. */
const unanswered = ['NO_INTERNET', 'SOMETHING_WENT_WRONG'];
const shortestPassword = 4;

/** What the pages before sign-in have in common: what stops a form, and where the server's answer leads. */
@Injectable({ providedIn: 'root' })
export class AccountEntry {
  private readonly auth = inject(AuthService);
  private readonly bridge = inject(DesktopBridgeService);
  private readonly dialogs = inject(Dialogs);
  private readonly installation = inject(Installation);
  private readonly login = inject(LoginService);
  private readonly session = inject(SessionService);
  private readonly texts = inject(TranslocoService);

  /** The accounts that signed in on this device and did not sign out. */
  readonly accounts = this.auth.accounts;
  /** Typed on one of these pages, it stands on the next one, too: until somebody has signed in or out. */
  readonly email = linkedSignal({ source: () => this.auth.login()?.user.orgId, computation: () => '' });

  problem(key: string, field?: string): Problem {
    const trouble = unanswered.includes(key) ? this.bridge.serverTrouble() : null;
    return trouble
      ? { text: this.texts.translate(trouble.key, trouble.of) }
      : { text: this.texts.translate(key), field };
  }

  /** What the server says to somebody whom Google knows; null when they keep their password instead. */
  async continueWithGoogle(idToken: string): Promise<Awaited<AccountAnswer> | null> {
    const reply = await this.login.socialLogin({ idToken }, false);
    if (reply.status !== status.endsPassword) return reply;
    const agrees = await this.dialogs.confirm({
      title: this.texts.translate('GOOGLE_ENDS_PASSWORD'),
      text: this.texts.translate('GOOGLE_ENDS_PASSWORD_TXT'),
      confirmButtonText: this.texts.translate('CONTINUE_WITH_GOOGLE'),
    });
    return agrees ? this.login.socialLogin({ idToken }, true) : null;
  }

  /** What stops every sign-in from here, whatever is in the form. */
  obstacle(limitKey: string): Problem | null {
    return this.accounts().length >= mostAccounts ? this.problem(limitKey) : null;
  }

  /** What a request that is no sign-in was refused for. */
  refusal(reply: { status?: number; message?: string }, field?: string): Problem {
    const key = refusalOf(reply);
    if (key) return this.problem(key, field);
    return reply.message ? { text: reply.message, field } : this.problem('SOMETHING_WENT_WRONG');
  }

  tooShort(password: string): Problem | null {
    return password.length < shortestPassword ? this.problem('PASSWORD_TOO_SHORT', 'password') : null;
  }

  /** The first field that was left empty. */
  missing(fields: Partial<Record<FieldName, string>>): Problem | null {
    const empty = Object.entries(fields).find(([, text]) => !text.trim())?.[0] as FieldName | undefined;
    return empty ? this.problem(required[empty], empty) : null;
  }

  /** Signs in with what the server answered; answers what to show at the form when that does not go. */
  async enter(reply: AccountReply<LoginInfo>, way: SignInWay, email: string): Promise<Problem | null> {
    const { login, problem } = await this.read(reply, way, email);
    if (login && (await this.login.checkInvalidUser(login))) await this.login.fetchUserDBData(login);
    return problem;
  }

  /** The login record in the answer, or what to show at the form; neither when a dialog has said it. */
  async read(
    reply: AccountReply<LoginInfo>,
    way: SignInWay,
    email: string,
  ): Promise<{ login?: LoginInfo; problem: Problem | null }> {
    if (way === 'password' && reply.status) await this.offerLostBooks(email);
    const answer = readAccountReply(reply, way);
    if ('login' in answer) return { login: answer.login, problem: null };
    if ('refusal' in answer) return { problem: this.problem(answer.refusal, answer.field) };
    if ('message' in answer) return { problem: this.refusal(reply) };
    await this.tellOfDeletion(answer, email);
    return { problem: null };
  }

  /**
   * A server that has lost its data knows nobody, or only who has signed up again since. Books that are still here can go
   * there with their account. Whoever does that begins in them, and nothing here goes on.
   */
  async offerLostBooks(email: string): Promise<void> {
    const owner = await this.session.lostBooks(email);
    if (!owner) return;
    const { OpenAnewDialog } = await import('../sign-in/open-anew-dialog.ts');
    await this.dialogs.open(OpenAnewDialog, owner, { width: '560px' }).result;
  }

  /** The account is gone, or can be had back until a day. */
  private async tellOfDeletion({ deleted, date }: { deleted: string; date: string }, email: string): Promise<void> {
    const say = (key: string) => this.texts.translate<string>(key, { date });
    const message: MessagePart[] =
      deleted === 'ACC_DELETED'
        ? [say('ACCOUNT_ALREADY_DELETED_PERMANENTLY_MESSAGE')]
        : [
            say('ACCOUNT_WILL_BE_PERMANENTLY_DELETED_MESSAGE'),
            say('ACCOUNT_WILL_BE_PERMANENTLY_DELETED_CONSENT'),
            { mail: this.installation.settings.supportEmail },
          ];
    await this.dialogs.tell([{ strong: email }, ...message], say('ACCOUNT_TERMINATED'));
  }
}
