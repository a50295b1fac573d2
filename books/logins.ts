import type { BooksMessages, LoginInfo } from '../protocol/books.ts';
import type { DeviceFacts } from '../protocol/shell.ts';
import { encodeHeaders, paths, status, type Headers, type Reply } from '../protocol/wire.ts';
import type { Library } from './store/library.ts';
import { SignedIn, type StoredLogin } from './store/signed-in.ts';
import { describeDevice, deviceHeaders, type Device } from './sync/device-facts.ts';
import { ServerClient } from './sync/server-client.ts';
import { isThisMachine } from './sync/this-machine.ts';

/** What the program is told when it starts. */
export interface Surroundings {
  /** Where the books lie. */
  folder: string;
  /** The server's address; paths are appended as they are, so it ends with a slash. */
  server: string;
  /** Answers with a visitor's country; empty when nobody is asked. */
  geolocationUrl: string;
  version: string;
  facts: DeviceFacts;
  /** By what the files know the machine that they lie on, where it has such a mark. */
  machine?: string;
}

/** No shorter pause ends a login. */
const longPause = 180 * 24 * 60 * 60_000;

/** In milliseconds: after so long the server is shown the login again, which renews it. */
const longestUnseen = 24 * 60 * 60_000;

/** Who is signed in on this device, and what the server says of that. */
export class Logins {
  readonly client: ServerClient;
  readonly kept: SignedIn;
  /** Those that the server has answered; one of them counts when a window takes it. */
  readonly answered = new Map<number, StoredLogin>();
  /** How the last window's browser names itself. */
  agent = '';
  onRefusal: (login: StoredLogin, verdict: number) => Promise<void> = async () => undefined;
  /** Its person has another address now. */
  onRenamed = (): void => undefined;
  private readonly surroundings: Surroundings;
  private readonly library: Library;
  private readonly tell: (channel: 'login-expired', payload: BooksMessages['login-expired']) => void;

  constructor(surroundings: Surroundings, library: Library, tell: Logins['tell']) {
    this.surroundings = surroundings;
    this.library = library;
    this.tell = tell;
    this.kept = new SignedIn(surroundings.folder, surroundings.machine);
    this.client = new ServerClient(surroundings.server);
    this.client.onReply = (reply, sent) => this.heed(reply, sent);
  }

  get login(): StoredLogin | null {
    return this.kept.login;
  }

  get device(): Device {
    const { facts, version } = this.surroundings;
    return { facts, version, uuid: this.kept.uuid, agent: this.agent };
  }

  enter(login: StoredLogin): void {
    this.kept.signIn(login);
    this.noteOwner();
  }

  noteOwner(): void {
    const { registered_email: email, organization_name: organisation, user } = this.login!;
    this.library.noteOwner({ orgId: user.orgId, email, organisation });
  }

  /** Whoever finds a token that is no longer used shall not get in with it. Without a connection it runs out by itself. */
  giveBack(login: StoredLogin | null): void {
    if (!login || login.access_token === this.login?.access_token) return;
    void this.client.request('POST', paths.signOut, { headers: { accessToken: login.access_token } });
  }

  /** A login holds for some weeks from its last renewal, and the program may run for longer. */
  keepRenewed(): void {
    const isDue = () => Date.now() - (this.login?.checkedAt ?? Infinity) > longestUnseen;
    setInterval(() => isDue() && void this.verify(), 60 * 60_000).unref();
  }

  /** Asks the server whether the login still holds; answers whether it has renewed it. */
  async verify(): Promise<boolean> {
    const { login } = this;
    if (!login) return false;
    const { user } = login;
    const reply = await this.validate(user.orgId, login.access_token);
    if (this.login !== login) return false;
    if (reply.httpError) return false;
    if (reply.status !== status.done || !reply.access_token) {
      await this.onRefusal(login, reply.status);
      return false;
    }
    if (reply.uuid) this.kept.keep({ uuid: reply.uuid });
    const serverUpdatedTime = reply.serverUpdatedTime ?? user.serverUpdatedTime;
    const { access_token, email = login.registered_email } = reply;
    this.enter({ ...login, registered_email: email, access_token, user: { ...user, email, serverUpdatedTime } });
    if (email !== login.registered_email) this.onRenamed();
    return true;
  }

  /**
   * Also without a token the server says whether it knows the organisation. Not through `heed`, which would ask once more
   * after each refusal.
   */
  validate(orgId: number, accessToken = '') {
    type Fields = { access_token: string; serverUpdatedTime: number; uuid: string; email: string };
    const address = `${this.client.baseUrl}${paths.validateToken}?id=${orgId}`;
    const headers = encodeHeaders({ accessToken, ...deviceHeaders(this.device) });
    return this.client.direct<Fields>('POST', address, { headers, body: describeDevice(this.device) });
  }

  /**
   * The server on this machine goes by the same clock. When that stands far ahead, every login looks long unused, and holds
   * again as soon as the clock is put right.
   */
  isClockInDoubt({ checkedAt = Infinity }: StoredLogin): boolean {
    return isThisMachine(this.client.baseUrl) && Date.now() - checkedAt > longPause;
  }

  /** What a reply says beside its answer: who this device is, who has signed in, and whether the user may go on. */
  private heed(reply: Reply & { login_info?: StoredLogin }, { accessToken }: Headers): void {
    const fresh = reply.login_info;
    if (fresh?.uuid) this.kept.keep({ uuid: fresh.uuid });
    if (fresh?.access_token) this.answered.set(fresh.user.orgId, fresh);
    // The refusal of an earlier login says nothing about this one.
    const { login } = this;
    if (!accessToken || accessToken !== login?.access_token) return;
    if (reply.status === status.tokenExpired) this.tell('login-expired', true);
    // Whether the login has ended or the server has lost the books, only this tells.
    if (reply.status === status.tokenInvalid) void this.verify();
  }
}

/** The server's record holds the token twice. */
export function withoutTokens({ access_token, checkedAt, user, ...login }: StoredLogin): LoginInfo {
  const { accessToken, ...known } = user as LoginInfo['user'] & { accessToken?: string };
  return { ...login, user: known };
}
