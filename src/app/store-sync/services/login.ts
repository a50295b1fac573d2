/*
 * Turns account actions into requests through the window's server client and leaves storing and
 * opening a sign-in to the session service. GET requests carry just the headers they are given,
 * while POST requests also describe the device. Calls made for the signed-in user read the auth
 * service's current record when they run. If a different organisation's user is still stored on
 * the device, a dialogue and the router decide where the window goes.
 */
import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoService } from '@jsverse/transloco';
import { paths } from '../../../../protocol/wire.ts';
import type { AccountReply } from '../../core/account-replies.ts';
import { SessionCache } from '../../core/caches.ts';
import { CommonService } from '../../core/services/common.ts';
import { Installation } from '../../core/services/installation.ts';
import { getSocialLoginDetails, type GoogleUser } from '../account-requests.ts';
import { describeDevice, deviceHeaders } from '../device-facts.ts';
import type { LoginInfo } from '../login-info.ts';
import type { Answer, Headers } from '../server-client.ts';
import { AuthService } from './auth.ts';
import { DataStoreService } from './data-store.ts';
import { SessionService } from './session.ts';

export type AccountAnswer = Promise<Answer<AccountReply<LoginInfo>>>;

/** Asks the server about accounts, and signs in with what it answers. */
@Injectable({ providedIn: 'root' })
export class LoginService {
  private readonly auth = inject(AuthService);
  private readonly client = inject(DataStoreService);
  private readonly common = inject(CommonService);
  private readonly installation = inject(Installation).settings;
  private readonly router = inject(Router);
  private readonly session = inject(SessionService);
  private readonly texts = inject(TranslocoService);

  login = ({ email, password }: { email: string; password: string }): AccountAnswer =>
    this.post(paths.login, { 'User-Name': email, Password: password, uniqueId: '', Version: '' });

  loginWithCode = ({ email, code }: { email: string; code: string }): AccountAnswer =>
    this.post(paths.loginWithCode, { 'User-Name': email, uniqueCode: code });

  socialLogin = (user: GoogleUser): AccountAnswer => this.post(paths.socialLogin, {}, getSocialLoginDetails(user));

  forgotPassword = ({ email }: { email: string }): AccountAnswer => this.get(paths.forgotPassword, { email });

  verifyEmail = ({ email }: { email: string }): AccountAnswer => this.post(paths.verifyEmail, { email });

  changePassword = ({
    currentPassword,
    newPassword,
  }: {
    currentPassword: string;
    newPassword: string;
  }): AccountAnswer =>
    this.get(paths.changePassword, { ...this.token(), currentPass: currentPassword, newPass: newPassword });

  sendEmailVerification(): AccountAnswer {
    // Somebody must be signed in: with no login record this throws before a request is made.
    const { userId, email, emailVerificationParam: auth = '' } = this.auth.login()!.user;
    return this.get(paths.resendVerification, { ...this.token(), email, auth, id: String(userId) });
  }

  changeEmail = ({ newEmail, password }: { newEmail: string; password: string }): AccountAnswer =>
    this.post(paths.changeEmail, { ...this.token(), email: this.auth.login()!.user.email, newEmail, password });

  /** The signed-in user's record as the server has it now; this device keeps it. */
  async getLoginData(): AccountAnswer {
    const reply = await this.get(paths.loginResponse, this.token());
    const fresh = reply.login_info;
    // The sign-in is looked up after the reply has come, because the user may have signed out or
    // changed meanwhile. If nobody is signed in by then, the organisation compares with undefined
    // and the reply is not kept, though the caller still receives it.
    if (fresh?.access_token && fresh.user.orgId === this.auth.login()?.user.orgId) await this.session.refresh(fresh);
    return reply;
  }

  /** Somebody else may still be signed in on this device; then the user chooses whose books to open. */
  async checkInvalidUser(login: LoginInfo): Promise<boolean> {
    const { stored } = this.session;
    // Organisations are compared, not users: with 7 stored, another user of 7 gets true, and a
    // user of 8 gets false.
    if (!stored?.access_token || stored.user.orgId === login.user.orgId) return true;
    // Not awaited: the caller has its false while the dialogue is still open, and the navigation
    // follows from there.
    void this.offerStoredUser(stored, login);
    return false;
  }

  private async offerStoredUser(stored: LoginInfo, login: LoginInfo): Promise<void> {
    const names = { wanted: login.organization_name, present: stored.organization_name };
    const switches = await this.common.openConfirm({
      title: this.texts.translate('SOMEBODY_IS_SIGNED_IN'),
      text: this.texts.translate('SOMEBODY_IS_SIGNED_IN_TEXT', names),
      confirmButtonText: this.texts.translate('SWITCH_USER'),
    });
    // The stored data is checked only after the user agrees to switch; declining and a failed
    // check both end at '/unauthorize-user'.
    const goesOn = switches && (await this.session.checkUserDataExist());
    await this.router.navigateByUrl(goesOn ? '/dashboard' : '/unauthorize-user');
  }

  fetchUserDBData = (login: LoginInfo): Promise<void> => this.session.signIn(login);

  /**
   * A function, not a stored value, so that each request takes the token of the record held at
   * that moment.
   */
  private token = (): Headers => ({ accessToken: this.auth.login()?.access_token ?? '' });

  private get = (path: string, headers: Headers): AccountAnswer => this.client.request('GET', path, { headers });

  /** A request about an account tells from which device it comes. */
  post(path: string, headers: Headers, body: object = {}): AccountAnswer {
    // The order of the spreads decides who wins: the caller's headers replace device headers of
    // the same name, but in the body the device description replaces the caller's fields.
    return this.client.request('POST', path, {
      headers: {
        ...deviceHeaders(this.installation.buildType),
        'utm-tag': SessionCache.getCache('utm-tag') ?? '',
        ...headers,
      },
      body: { ...body, ...describeDevice(this.installation.version) },
    });
  }
}
