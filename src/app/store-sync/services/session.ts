import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoService } from '@jsverse/transloco';
import { paths, status, type Reply } from '../../../../protocol/wire.ts';
import { LocalCache } from '../../core/caches.ts';
import { CommonService } from '../../core/services/common.ts';
import { DesktopBridgeService } from '../../core/services/desktop-bridge.ts';
import { EventHub } from '../../core/services/events.ts';
import { Installation } from '../../core/services/installation.ts';
import { NotificationService } from '../../core/services/notification.ts';
import { Books } from '../books.ts';
import type { Row } from '../database.ts';
import type { Draft } from '../draft.ts';
import { describeDevice, deviceHeaders, keepDeviceUuid } from '../device-facts.ts';
import { checkOnboarding, type LoginInfo } from '../login-info.ts';
import type { Headers } from '../server-client.ts';
import { AppState } from './app-state.ts';
import { AuthService } from './auth.ts';
import { DataStoreService } from './data-store.ts';
import { SyncDbService } from './sync-db.ts';

/** A server that takes longer, in milliseconds, does not keep anybody from the books on this device. */
const patience = 4000;

/** From sign-in to sign-out: the stored login, the books of its organisation and their synchronisation. */
@Injectable({ providedIn: 'root' })
export class SessionService {
  private readonly auth = inject(AuthService);
  private readonly books = inject(Books);
  private readonly bridge = inject(DesktopBridgeService);
  private readonly client = inject(DataStoreService);
  private readonly common = inject(CommonService);
  private readonly events = inject(EventHub);
  private readonly installation = inject(Installation).settings;
  private readonly notices = inject(NotificationService);
  private readonly router = inject(Router);
  private readonly state = inject(AppState);
  private readonly sync = inject(SyncDbService);
  private readonly texts = inject(TranslocoService);
  private isAsking = false;

  readonly login = this.auth.login;

  constructor() {
    this.client.onReply = (reply, sent) => this.heed(reply, sent);
  }

  /** The login that this device keeps; after a sign-out it has no token any more. */
  get stored(): LoginInfo | undefined {
    return this.books.rows('user')[0] as Row & LoginInfo;
  }

  /** Goes on as whoever is still signed in on this device; answers whether somebody is. */
  async checkUserDataExist(progress?: (share: number) => void): Promise<boolean> {
    const { stored } = this;
    const held = this.login();
    // Another window may have signed out whom this one still holds.
    const login = stored?.user.orgId === held?.user.orgId ? stored : (held ?? stored);
    if (!login?.access_token) {
      if (held) this.auth.checkOut();
      return false;
    }
    this.events.emit('userAuthenticationInProcess', true);
    const [answer] = await Promise.all([this.verifyToken(login), this.books.load(login.user.orgId, progress)]);
    const renewed = answer.login ?? (answer.isRefused ? null : login);
    if (renewed) {
      // A full disk keeps nobody from the books that are on it.
      if (!(await this.keep(renewed))) this.auth.checkIn(renewed);
      this.beginSync(renewed);
    } else {
      await this.books.write(['user'], async (draft) => {
        await this.endLogin(draft, login.user.orgId);
        return { status: status.done };
      });
      this.auth.checkOut();
      this.books.unload();
      this.notices.warn('SIGN_IN_AGAIN', true);
    }
    this.events.emit('userAuthenticationInProcess', false);
    return renewed !== null;
  }

  /** Begins the session of a successful sign-in and opens its first screen. */
  async signIn(login: LoginInfo): Promise<void> {
    this.sync.end();
    if (!(await this.keep(login))) return;
    try {
      await this.books.load(login.user.orgId);
    } catch (error) {
      console.error(error);
      // The start says what keeps the books closed.
      return location.reload();
    }
    this.beginSync(login);
    await this.router.navigateByUrl(checkOnboarding(login) ? '/onboarding' : '/syncing');
  }

  /** The signed-in user's record has changed: the server sent a fresh one, or the first steps are done. */
  async refresh(changes: Partial<LoginInfo>): Promise<boolean> {
    const login = this.login();
    return login !== null && this.keep({ ...login, ...changes });
  }

  /** Signs out. The books stay on this device, with whatever the server does not know yet. */
  async logoutUser(): Promise<void> {
    // Without a login in this window, it is the one of another window that has to end.
    const orgId = (this.login() ?? this.stored)?.user.orgId;
    const left = await this.books.write(['user', 'userAccounts'], async (draft) => {
      const accounts = this.books.rows('userAccounts').filter((account) => account.orgId === orgId);
      for (const account of accounts) await draft.drop('userAccounts', account);
      await this.endLogin(draft, orgId);
      return { status: status.done };
    });
    if (left.status !== status.done) return this.notices.error('SOMETHING_WENT_WRONG', true);

    this.sync.end();
    this.auth.checkOut();
    this.books.unload();
    this.state.reset();
    this.events.emit('userAuthenticationInProcess', false);
    const hasOthers = this.books.rows('userAccounts').length > 0;
    if (!hasOthers) LocalCache.destroyLocalCache(`POS-mode-enabled_${orgId}`);
    await this.router.navigateByUrl(hasOthers ? '/home/switch-user' : '/home/login');
  }

  /**
   * Forgets another remembered account with its books. Answers how many records only this device
   * has; then nothing is forgotten until the user agrees to lose them.
   */
  async forget(orgId: number, evenUnsent = false): Promise<number> {
    const unsent = await this.books.removeOrganisation(orgId, evenUnsent);
    if (!unsent || evenUnsent) {
      await this.books.write(['user', 'userAccounts'], async (draft) => {
        for (const store of ['user', 'userAccounts'] as const) {
          const rows = this.books.rows(store).filter((row) => (row['user']?.orgId ?? row.orgId) === orgId);
          for (const row of rows) await draft.drop(store, row);
        }
        return { status: status.done };
      });
    }
    return unsent;
  }

  /** Fetches all books anew. What the server does not know is sent first; answers whether that was possible. */
  async resetIndexDBRecord(): Promise<boolean> {
    const login = this.login()!;
    if (!(await this.sync.syncData())) return false;
    this.sync.end();
    const unsent = await this.books.removeOrganisation(login.user.orgId);
    await this.books.load(login.user.orgId);
    this.state.reset();
    this.beginSync(login);
    return unsent === 0;
  }

  /** Before the first steps are done there is nothing to send, and the usual settings must not come before the user's. */
  private beginSync(login: LoginInfo): void {
    if (checkOnboarding(login)) return;
    this.sync.begin(login);
    void this.sync.syncData();
  }

  /** Stores the login in one step, for this window and for the next start. */
  private async keep(login: LoginInfo): Promise<boolean> {
    const { user, registered_email: email } = login;
    const stored = await this.books.write(['user', 'userAccounts'], async (draft) => {
      const [row, ...others] = this.books.rows('user');
      for (const other of others) await draft.drop('user', other);
      await draft.put('user', { ...login, _uuid: row?._uuid });
      const account = this.books.rows('userAccounts').find(({ orgId }) => orgId === user.orgId);
      if (account?.['email'] !== email) await draft.put('userAccounts', { ...account, email, orgId: user.orgId });
      return { status: status.done };
    });
    if (stored.status === status.done) this.auth.checkIn(login);
    else this.notices.error('SOMETHING_WENT_WRONG', true);
    return stored.status === status.done;
  }

  /** The stored login only names who was here last; nobody is signed in by it any more. */
  private async endLogin(draft: Draft, orgId: number | undefined): Promise<void> {
    const { stored } = this;
    if (!stored || stored.user.orgId !== orgId) return;
    // The server's record holds the token twice.
    const user = { ...stored.user, accessToken: undefined };
    await draft.put('user', { ...stored, access_token: undefined, user });
  }

  /** The login as the server renews it. Where the server could not be asked, that says nothing about the login. */
  private async verifyToken(login: LoginInfo): Promise<{ isRefused?: boolean; login?: LoginInfo }> {
    const { user, access_token: accessToken } = login;
    const reply = await this.client.request<{ access_token: string; serverUpdatedTime: number; uuid: string }>(
      'POST',
      `${paths.validateToken}?id=${user.orgId}`,
      {
        headers: { accessToken, ...deviceHeaders(this.installation.buildType) },
        body: describeDevice(this.installation.version),
        timeout: patience,
      },
    );
    if (reply.status !== status.done || !reply.access_token) return { isRefused: !reply.httpError };
    if (reply.uuid) this.keepUuid(reply.uuid);
    const serverUpdatedTime = reply.serverUpdatedTime ?? user.serverUpdatedTime;
    const renewed = { ...login, access_token: reply.access_token, user: { ...user, serverUpdatedTime } };
    return { login: renewed };
  }

  private keepUuid(uuid: string): void {
    keepDeviceUuid(uuid);
    void this.bridge.sendMessage('device-identity', uuid);
  }

  /** What a reply says beside its answer: who this device is, and whether the user may go on. */
  private heed(reply: Reply & { login_info?: LoginInfo }, { accessToken }: Headers): void {
    if (reply.login_info?.uuid) this.keepUuid(reply.login_info.uuid);
    // The refusal of an earlier login says nothing about this one.
    if (!accessToken || accessToken !== this.login()?.access_token) return;
    if (reply.status === status.tokenExpired) void this.offerRenewal();
    if (reply.status === status.tokenInvalid) {
      void this.logoutUser();
      this.notices.warn('SIGN_IN_AGAIN', true);
    }
  }

  private async offerRenewal(): Promise<void> {
    if (this.isAsking) return;
    this.isAsking = true;
    const agrees = await this.common.openConfirm({
      title: this.texts.translate('TOKEN_EXPIRED'),
      text: this.texts.translate('TOKEN_REFRESH'),
      confirmButtonText: this.texts.translate('YES'),
    });
    this.isAsking = false;
    const login = this.login();
    if (!agrees || !login) return;
    const { login: renewed } = await this.verifyToken(login);
    if (!renewed) return this.notices.error('SOMETHING_WENT_WRONG', true);
    if (await this.keep(renewed)) this.beginSync(renewed);
  }
}
