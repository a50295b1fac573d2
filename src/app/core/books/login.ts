import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoService } from '@jsverse/transloco';
import type { LoginInfo } from '../../../../protocol/books.ts';
import { paths, type Answer, type Headers } from '../../../../protocol/wire.ts';
import type { AccountReply } from '../account-replies.ts';
import { SessionCache } from '../caches.ts';
import { Dialogs } from '../services/dialogs.ts';
import { getSocialLoginDetails, type GoogleUser } from './account-requests.ts';
import { AuthService } from './auth.ts';
import { Server } from './server.ts';
import { SessionService } from './session.ts';

export type AccountAnswer = Promise<Answer<AccountReply<LoginInfo>>>;

/** Asks the server about accounts, and signs in with what it answers. */
@Injectable({ providedIn: 'root' })
export class LoginService {
  private readonly auth = inject(AuthService);
  private readonly server = inject(Server);
  private readonly dialogs = inject(Dialogs);
  private readonly router = inject(Router);
  private readonly session = inject(SessionService);
  private readonly texts = inject(TranslocoService);

  login = ({ email, password }: { email: string; password: string }): AccountAnswer =>
    this.post(paths.login, { 'User-Name': email, Password: password, uniqueId: '', Version: '' });

  loginWithCode = ({ email, code }: { email: string; code: string }): AccountAnswer =>
    this.post(paths.loginWithCode, { 'User-Name': email, uniqueCode: code });

  /** `endsPassword`: whether the person agrees that the account's password ends, where it may be somebody else's. */
  socialLogin = (user: GoogleUser, endsPassword: boolean): AccountAnswer =>
    this.post(paths.socialLogin, {}, { ...getSocialLoginDetails(user), endsPassword });

  forgotPassword = ({ email }: { email: string }): AccountAnswer =>
    this.server.request('GET', paths.forgotPassword, { headers: { email } });

  verifyEmail = ({ email }: { email: string }): AccountAnswer => this.post(paths.verifyEmail, { email });

  changePassword = (change: { currentPassword: string; newPassword: string }): AccountAnswer =>
    this.get(paths.changePassword, { currentPass: change.currentPassword, newPass: change.newPassword });

  sendEmailVerification(): AccountAnswer {
    const { userId, email, emailVerificationParam: auth = '' } = this.auth.login()!.user;
    return this.get(paths.resendVerification, { email, auth, id: String(userId) });
  }

  changeEmail = ({ newEmail, password }: { newEmail: string; password: string }): AccountAnswer =>
    this.post(paths.changeEmail, { email: this.auth.login()!.user.email, newEmail, password }, {}, true);

  /** The signed-in user's record as the server has it now; this device keeps it. */
  async getLoginData(): AccountAnswer {
    const reply = await this.get(paths.loginResponse);
    const fresh = reply.login_info;
    if (fresh && fresh.user.orgId === this.auth.login()?.user.orgId) await this.session.enter(fresh);
    return reply;
  }

  /** Somebody else may still be signed in on this device; then the user chooses whose books to open. */
  async checkInvalidUser(login: LoginInfo): Promise<boolean> {
    const { stored } = this.session;
    if (!stored || stored.user.orgId === login.user.orgId) return true;
    void this.offerStoredUser(stored, login);
    return false;
  }

  private async offerStoredUser(stored: LoginInfo, login: LoginInfo): Promise<void> {
    const names = { wanted: login.organization_name, present: stored.organization_name };
    const switches = await this.dialogs.confirm({
      title: this.texts.translate('SOMEBODY_IS_SIGNED_IN'),
      text: this.texts.translate('SOMEBODY_IS_SIGNED_IN_TEXT', names),
      confirmButtonText: this.texts.translate('SWITCH_USER'),
    });
    if (switches) this.session.begin();
    else await this.router.navigateByUrl('/unauthorize-user');
  }

  fetchUserDBData = (login: LoginInfo): Promise<void> => this.session.signIn(login);

  private get = (path: string, headers?: Headers): AccountAnswer =>
    this.server.request('GET', path, { headers, isOwn: true });

  /** A request about an account tells from which device it comes. */
  post(path: string, headers: Headers, body: object = {}, isOwn = false): AccountAnswer {
    const campaign = { 'utm-tag': SessionCache.getCache('utm-tag') ?? '' };
    return this.server.request('POST', path, { headers: { ...campaign, ...headers }, body, isOwn, hasDevice: true });
  }
}
