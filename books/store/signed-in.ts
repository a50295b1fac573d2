import { randomUUID } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { LoginInfo, RememberedAccount } from '../../protocol/books.ts';
import { readJson } from '../core/json-text.ts';
import { writeWholeFile } from './whole-file.ts';

/** With the token that opens the server to whoever holds it, and when that was last in order. */
export type StoredLogin = LoginInfo & { access_token: string; checkedAt?: number };

interface Kept {
  /** The name that the server has given this device. */
  uuid: string;
  login: StoredLogin | null;
  accounts: readonly RememberedAccount[];
  /** Where books have come from that an earlier version had kept. */
  takenFrom: readonly string[];
  /** The mark of the machine that is signed in. */
  machine: string;
}

/**
 * A copied folder is another device, and the token and the name belong to the first. The server refuses what stands here
 * instead, as it does with a login that has ended: then its person signs in, and until then the books open as ever.
 */
function onAnotherMachine({ user, ...login }: StoredLogin): StoredLogin {
  const { accessToken, ...known } = user as LoginInfo['user'] & { accessToken?: string };
  return { ...login, uuid: '', access_token: randomUUID(), checkedAt: undefined, user: known };
}

/** What belongs to the device and to no organisation: who is signed in, and which accounts it remembers. */
export class SignedIn {
  private readonly file: string;
  private kept: Kept;

  constructor(folder: string, machine = '') {
    this.file = join(folder, 'signed-in.json');
    const stored = existsSync(this.file) ? readJson<Kept>(readFileSync(this.file, 'utf8')) : null;
    this.kept = { uuid: '', login: null, accounts: [], takenFrom: [], machine: '', ...stored };
    const { login, machine: before } = this.kept;
    if (!machine || machine === before) return;
    this.keep(before ? { machine, uuid: '', login: login && onAnotherMachine(login) } : { machine });
  }

  get uuid(): string {
    return this.kept.uuid;
  }

  get login(): StoredLogin | null {
    return this.kept.login;
  }

  get takenFrom(): readonly string[] {
    return this.kept.takenFrom;
  }

  get accounts(): readonly RememberedAccount[] {
    return this.kept.accounts;
  }

  /** A full disk keeps nobody from going on; only the next start knows nothing of it. */
  keep(news: Partial<Kept>): void {
    this.kept = { ...this.kept, ...news };
    try {
      writeWholeFile(this.file, JSON.stringify(this.kept));
    } catch (error) {
      console.error(error);
    }
  }

  signIn(login: StoredLogin): void {
    const { registered_email: email, user } = login;
    const accounts = this.accounts.some(({ orgId }) => orgId === user.orgId)
      ? this.accounts.map((account) => (account.orgId === user.orgId ? { ...account, email } : account))
      : [...this.accounts, { email, orgId: user.orgId }];
    this.keep({ login: { ...login, checkedAt: Date.now() }, accounts });
  }

  /** Nothing of the login stays. */
  forget(orgId: number): void {
    this.keep({
      login: this.login?.user.orgId === orgId ? null : this.login,
      accounts: this.accounts.filter((account) => account.orgId !== orgId),
    });
  }
}
