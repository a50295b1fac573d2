import { Injectable, signal } from '@angular/core';
import type { LoginInfo, RememberedAccount } from '../../../../protocol/books.ts';

/** Who is signed in, as this window has heard it from the books. */
@Injectable({ providedIn: 'root' })
export class AuthService {
  readonly login = signal<LoginInfo | null>(null);
  /** The accounts that signed in on this device and did not sign out. */
  readonly accounts = signal<readonly RememberedAccount[]>([]);

  isLoggedIn = (): boolean => this.login() !== null;
}
