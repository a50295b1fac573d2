/*
 * Holds this window's sign-in as a signal, filled once from the session cache when the service is
 * created and read-only to others.
 */
import { Injectable, signal } from '@angular/core';
import { SessionCache } from '../../core/caches.ts';
import { readJson } from '../../core/json-text.ts';
import type { LoginInfo } from '../login-info.ts';

const key = 'QWB_LOGGED_IN_USER';

function held(): LoginInfo | null {
  const login = readJson<LoginInfo>(SessionCache.getCache(key));
  // A cached record without an access token counts as nobody signed in.
  return login?.access_token ? login : null;
}

/** Who is signed in in this window. */
@Injectable({ providedIn: 'root' })
export class AuthService {
  private readonly record = signal(held());
  readonly login = this.record.asReadonly();

  isLoggedIn = (): boolean => this.login() !== null;

  checkIn(login: LoginInfo): void {
    // The cache comes first, so whoever reacts to the signal finds it written.
    SessionCache.setCache(key, JSON.stringify(login));
    this.record.set(login);
  }

  /** Nothing of this window's session stays behind. */
  checkOut(): void {
    SessionCache.destroyAllCache();
    this.record.set(null);
  }
}
