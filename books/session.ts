import {
  type BooksMessages,
  type BooksRequests,
  type LoginInfo,
  type Opened,
  type Owner,
  type SyncEnd,
} from '../protocol/books.ts';
import type { Asked } from '../protocol/line.ts';
import type { DeviceFacts } from '../protocol/shell.ts';
import { encodeHeaders, paths, status, type Headers, type Reply } from '../protocol/wire.ts';
import { checkOnboarding } from './core/login-info.ts';
import { openAnew } from './open-anew.ts';
import { OpenBooks, type Tell } from './open-books.ts';
import { setAsideHere } from './records/refused-records.ts';
import { Reading } from './reading.ts';
import { clearAway } from './store/held-files.ts';
import type { StoredBooks } from './store/stored-books.ts';
import { isDiskFull, Library } from './store/library.ts';
import { SignedIn, type StoredLogin } from './store/signed-in.ts';
import { describeDevice, deviceHeaders, type Device } from './sync/device-facts.ts';
import { ProfilePictures } from './sync/profile-pictures.ts';
import { compareAll } from './sync/put-back.ts';
import { reportRefused, retryRefused } from './sync/refused.ts';
import { ServerClient } from './sync/server-client.ts';
import { KeepingLevel } from './sync/keeping-level.ts';
import { isThisMachine } from './sync/this-machine.ts';
import { TakeOver } from './take-over.ts';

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

/** By these answers of the server a login has ended. Every other one, an error on the way for example, means "later". */
const endings: number[] = [status.tokenInvalid, status.tokenExpired, status.accountDeleted];

/** No shorter pause ends a login. */
const longPause = 180 * 24 * 60 * 60_000;

/** In milliseconds: after so long the server is shown the login again, which renews it. */
const longestUnseen = 24 * 60 * 60_000;

/** Other than 0, which says that nobody has answered. */
const notDone = -1;

/** What is on this device alone, and is no change that the server waits for. */
const deviceStores = ['deleteRecord', 'unsyncRecords', 'profileImages'] as const;

/** Who is signed in on this device: their books, their way to the server, and what keeps the two level. */
export class Session {
  readonly client: ServerClient;
  readonly library: Library;
  /** How the last window's browser names itself. */
  agent = '';
  readonly tell: Tell;
  private readonly surroundings: Surroundings;
  private readonly kept: SignedIn;
  /** Logins that the server has answered; one of them counts when a window takes it. */
  private readonly answered = new Map<number, StoredLogin>();
  private readonly open: OpenBooks;
  private readonly level: KeepingLevel;
  private anew: Promise<boolean> | null = null;
  private coming: { from: string; takeOver: TakeOver } | null = null;
  /** One thing after the other: nobody signs out while somebody signs in. */
  private work: Promise<unknown> = Promise.resolve();

  constructor(surroundings: Surroundings, tell: Tell) {
    this.surroundings = surroundings;
    this.tell = tell;
    this.library = new Library(surroundings.folder);
    this.kept = new SignedIn(surroundings.folder, surroundings.machine);
    this.client = new ServerClient(surroundings.server);
    this.client.onReply = (reply, sent) => this.heed(reply, sent);
    this.open = new OpenBooks(this.library, tell, (books) => void this.next(() => this.mendWhileOpen(books)));
    this.level = new KeepingLevel(tell);
  }

  get login(): StoredLogin | null {
    return this.kept.login;
  }

  get accounts() {
    return this.kept.accounts;
  }

  /** The books that are open. Whoever asks without any is told so. */
  get books(): StoredBooks {
    if (!this.open.books) throw new Error('There are no open books.');
    return this.open.books;
  }

  get reading(): Reading {
    return this.books && this.open.reading!;
  }

  get device(): Device {
    const { facts, version } = this.surroundings;
    return { facts, version, uuid: this.kept.uuid, agent: this.agent };
  }

  /** They go with the login of the organisation whose books they come from, whoever signs in meanwhile. */
  get pictures(): ProfilePictures {
    const { client, books } = this;
    return new ProfilePictures(client, books, () =>
      this.login?.user.orgId === books.orgId ? this.login.access_token : '',
    );
  }

  /** Goes on as whoever is still signed in on this device. */
  begin(): Promise<void> {
    this.keepRenewed();
    return this.next(async () => {
      // An earlier version noted them nowhere else.
      for (const { orgId, email } of this.accounts) {
        if (!this.library.ownerOf(orgId)) this.library.noteOwner({ orgId, email, organisation: email });
      }
      if (!this.login) return;
      await this.openBooks();
      // The server is asked meanwhile; its silence says nothing about the login.
      void this.verify().then(() => this.beginSync());
    });
  }

  /** A login holds for some weeks from its last renewal, and the program may run for longer. */
  private keepRenewed(): void {
    const isDue = () => Date.now() - (this.login?.checkedAt ?? Infinity) > longestUnseen;
    setInterval(() => isDue() && void this.verify(), 60 * 60_000).unref();
  }

  async end(): Promise<void> {
    this.level.end();
    await this.open.end();
  }

  /** As soon as nobody is just signing in or out. */
  whenReady(): Promise<Opened> {
    return this.next(async () => this.opened());
  }

  /** They close for a moment when they are opened anew, after a flight for example: whoever asks meanwhile waits. */
  async whenOpen(): Promise<void> {
    if (this.login && !this.open.books) await this.next(async () => undefined);
  }

  opened(): Opened {
    return {
      login: this.login && withoutTokens(this.login),
      accounts: this.accounts,
      rows: this.open.rows(),
      standing: this.open.standing(),
      news: this.level.news,
      obstacle: this.open.obstacle,
    };
  }

  /** What a new window has to say to the person who opened it. */
  takeNotice = (): BooksMessages['notice'] | null => this.open.takeNotice();

  /** Opens the books of an account that the server has let in, or goes on with a changed login. */
  signIn(orgId: number, changes: Partial<LoginInfo> = {}): Promise<boolean> {
    return this.next(async () => {
      const present = this.login?.user.orgId === orgId ? this.login : null;
      const fresh = this.answered.get(orgId);
      if (!present && !fresh) return false;
      const others = [this.login, ...this.answered.values()];
      this.answered.clear();
      this.enter({ ...present, ...fresh, ...changes } as StoredLogin);
      if (!present || !this.open.books) await this.openBooks();
      this.beginSync();
      for (const login of others) this.giveBack(login);
      this.tell('opened', this.opened());
      this.tellNotice();
      return !this.open.obstacle;
    });
  }

  private enter(login: StoredLogin): void {
    this.kept.signIn(login);
    this.noteOwner();
  }

  private noteOwner(): void {
    const { registered_email: email, organization_name: organisation, user } = this.login!;
    this.library.noteOwner({ orgId: user.orgId, email, organisation });
  }

  /** The books stay on this device, with whatever the server does not know yet. Somebody else may have signed in by now. */
  signOut(orgId?: number): Promise<boolean> {
    return this.next(async () => {
      if (orgId !== undefined && orgId !== this.login?.user.orgId) return false;
      await this.leave();
      return true;
    });
  }

  private async leave(): Promise<void> {
    const { login } = this;
    if (login) this.kept.forget(login.user.orgId);
    this.open.obstacle = null;
    await this.end();
    this.giveBack(login);
    this.tell('opened', this.opened());
  }

  /** Whoever finds a token that is no longer used shall not get in with it. Without a connection it runs out by itself. */
  private giveBack(login: StoredLogin | null): void {
    if (!login || login.access_token === this.login?.access_token) return;
    void this.client.request('POST', paths.signOut, { headers: { accessToken: login.access_token } });
  }

  /** Forgets another account with its books; answers how many changes only this device has. */
  forget(orgId: number, evenUnsent: boolean): Promise<number> {
    return this.next(async () => {
      if (orgId === this.login?.user.orgId) return 0;
      const unsent = this.library.has(orgId) ? await this.countUnsent(orgId) : 0;
      if (unsent && !evenUnsent) return unsent;
      this.library.remove(orgId);
      this.kept.forget(orgId);
      this.tell('opened', this.opened());
      return unsent;
    });
  }

  private async countUnsent(orgId: number): Promise<number> {
    try {
      const books = await this.library.open(orgId);
      // What the server has refused is nowhere else either.
      const refused = books.rows('unsyncRecords').filter((row) => row['rejectedFor'] !== setAsideHere);
      const unsent = books.countUnsent() + refused.length;
      books.close();
      return unsent;
    } catch (error) {
      console.error(error);
      return this.library.unsentOf(orgId);
    }
  }

  /** Has the server let the person go on after the login has run out. */
  async renew(agrees = true): Promise<boolean> {
    this.tell('login-expired', false);
    const isRenewed = agrees && (await this.verify());
    if (isRenewed) this.beginSync();
    return isRenewed;
  }

  /** This machine is in another time zone now, and its books tell the days by that. */
  moveTo(zone: string): Promise<void> {
    return this.next(async () => {
      const named = (timeZone?: string) => new Intl.DateTimeFormat('en', { timeZone }).resolvedOptions().timeZone;
      if (named(zone) === named()) return;
      process.env['TZ'] = zone;
      if (!this.open.books) return;
      await this.openBooks();
      this.beginSync();
      this.tell('opened', this.opened());
    });
  }

  noteWork = (): void => this.level.noteWork();

  refreshPictures = (): Promise<void> => this.level.refreshPictures();

  /** Learns what others have just done, as far as that goes in a moment. */
  hearOthers = (): Promise<void> => this.level.hearOthers();

  /** Brings this device and the server level now. */
  sync = (isThorough = false, isAskedFor = false): Promise<{ end: SyncEnd; isReported: boolean }> =>
    this.level.sync(isThorough ? compareAll : undefined, isAskedFor);

  /** Answers how many of them the server has taken, or how many were reported; null when it could not be asked. */
  mendRefused = async (wish: Asked<BooksRequests, 'mend-refused'>): Promise<number | null> => {
    let count: number | null = null;
    await this.level.sync(async (exchange) => {
      count = await (wish.isReport ? reportRefused(exchange) : retryRefused(exchange, wish.keys));
    });
    return count;
  };

  /**
   * Fetches all books anew, after what is new here was sent. Those that are here are worked with until the others are
   * complete; answers whether they are.
   */
  beginAnew(): Promise<boolean> {
    return (this.anew ??= this.fetchAnew().finally(() => (this.anew = null)));
  }

  private async fetchAnew(): Promise<boolean> {
    const present = this.books;
    if ((await this.sync()).end !== 'complete' || this.open.books !== present) return false;
    const { orgId } = present;
    const books = this.library.beginComing(orgId);
    const hasCome = await this.level.fetchInto(books);
    return this.next(async () => {
      const isReady = hasCome && (await this.hasSentAll(present));
      if (isReady) {
        books.write((draft) => {
          for (const store of deviceStores) for (const row of present.rows(store)) draft.put(store, row);
        });
      }
      books.close();
      if (isReady) await this.takeComing(orgId);
      else clearAway(() => this.library.dropComing(orgId));
      return isReady;
    });
  }

  /** Nothing may be left behind that was saved while the others were fetched. */
  private async hasSentAll(books: StoredBooks): Promise<boolean> {
    for (let attempt = 0; attempt < 3; attempt++) {
      if (this.open.books !== books) return false;
      if (!books.countUnsent()) return true;
      if ((await this.sync()).end !== 'complete') return false;
    }
    return false;
  }

  private async takeComing(orgId: number): Promise<void> {
    await this.end();
    try {
      this.library.takeComing(orgId);
    } finally {
      await this.openBooks();
      this.beginSync();
      this.tell('opened', this.opened());
    }
  }

  /** Books on this device that this address belongs to, while the server does not know their account. */
  async lostBooks(email: string): Promise<Owner | null> {
    const wanted = email.trim().toLowerCase();
    for (const owner of this.library.owners()) {
      // Whom the server has just let in it knows.
      if (owner.email.toLowerCase() !== wanted || this.answered.has(owner.orgId)) continue;
      if ((await this.validate(owner.orgId)).status === status.booksUnknown) return owner;
    }
    return null;
  }

  /**
   * Opens the account anew on a server that has lost it, and goes on with the same books there, whoever was signed in.
   * Another device may have done so before: then the password has to be that account's, and the books of both are joined.
   */
  async openAnew(orgId: number, password: string): Promise<Reply & { orgId?: number }> {
    const { login, device } = this;
    const owner = this.library.ownerOf(orgId);
    const known = await this.validate(orgId);
    if (!owner || known.status !== status.booksUnknown) return { status: known.httpError ? known.status : notDone };
    const { email, organisation } = owner;
    const ask = (path: string, headers: Headers, user = {}) =>
      this.client.request<{ login_info: StoredLogin }>('POST', path, {
        headers: { ...headers, ...deviceHeaders(device) },
        body: { user, ...describeDevice(device) },
      });
    let answer = await ask(paths.register, {}, { email, pass: password, userName: organisation });
    if (answer.status === status.taken) answer = await ask(paths.login, { 'User-Name': email, Password: password });
    const { status: verdict, login_info: fresh } = answer;
    if (!fresh) return { status: verdict, ...('message' in answer && { message: answer.message }) };
    return this.next(async () => {
      // Another window may have signed somebody in meanwhile, or removed the account.
      if (this.login !== login || !this.library.has(orgId)) return { status: notDone };
      const others = [login, fresh, ...this.answered.values()];
      const isMoved = await this.moveBooks(orgId, fresh);
      // Or the next look at the server would take these for deleted.
      if (isMoved) await this.pictures.sendMissing();
      for (const other of others) this.giveBack(other);
      this.beginSync();
      this.tell('opened', this.opened());
      return { status: isMoved ? status.done : notDone, orgId: fresh.user.orgId };
    });
  }

  /** The file that they come from stays, in case that its server comes back. */
  private async moveBooks(from: number, to: StoredLogin): Promise<boolean> {
    // Nothing may be saved meanwhile that would stay behind.
    await this.end();
    this.answered.clear();
    const takeOver = new TakeOver(this.library);
    try {
      const books = await this.library.open(from);
      await openAnew(books, to.user.orgId, takeOver, (share) => this.tell('opening', share)).finally(() =>
        books.close(),
      );
      await takeOver.finish();
      this.enter({ ...to, isOnboardingCompleted: true });
      this.kept.forget(from);
      this.library.forgetOwner(from);
    } catch (error) {
      console.error(error);
      takeOver.giveUp();
    }
    if (this.login) await this.openBooks();
    return this.login?.user.orgId === to.user.orgId;
  }

  /** The key of the text that tells why something could not be stored, if the person can help it. */
  explain(error: unknown): string | undefined {
    console.error(error);
    return isDiskFull(error) ? 'DISK_FULL' : undefined;
  }

  /** Books that an earlier version kept in the window; whoever was signed in there goes on here. */
  takeOver(part: Asked<BooksRequests, 'take-over'>): Promise<boolean> {
    return this.next(async () => {
      if ('from' in part) {
        this.coming?.takeOver.giveUp();
        this.coming = { from: part.from, takeOver: new TakeOver(this.library) };
        return !this.kept.takenFrom.includes(part.from);
      }
      const { from, takeOver } = this.coming!;
      if ('store' in part) takeOver.put(part.store, part.rows);
      else {
        await this.end();
        await takeOver.finish();
        this.coming = null;
        const known = new Set(this.accounts.map(({ orgId }) => orgId));
        this.kept.keep({
          uuid: this.kept.uuid || from,
          login: this.login ?? takeOver.login,
          accounts: [...this.accounts, ...takeOver.accounts.filter(({ orgId }) => !known.has(orgId))],
          takenFrom: [...this.kept.takenFrom, from],
        });
        if (this.login) await this.openBooks();
        this.beginSync();
        this.tell('opened', this.opened());
      }
      return true;
    });
  }

  private next<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    const turn = this.work.then(work);
    this.work = turn.catch(() => undefined);
    return turn;
  }

  private async openBooks(): Promise<void> {
    await this.end();
    this.noteOwner();
    await this.open.begin(this.login!.user.orgId);
  }

  private async mendWhileOpen(books: StoredBooks): Promise<void> {
    if (this.open.books !== books) return;
    this.level.end();
    await this.open.mend(books.orgId);
    this.beginSync();
    this.tell('opened', this.opened());
    this.tellNotice();
  }

  private tellNotice(): void {
    const notice = this.takeNotice();
    if (notice) this.tell('notice', notice);
  }

  /** Before the first steps are done there is nothing to send, and the usual settings must not come before the user's. */
  private beginSync(): void {
    const { login, client } = this;
    const { books } = this.open;
    this.level.pause();
    if (!login || !books || checkOnboarding(login)) return;
    this.level.begin({ books, client, login, device: this.kept.uuid, pictures: () => this.pictures });
  }

  /** Asks the server whether the login still holds; answers whether it has renewed it. */
  private async verify(): Promise<boolean> {
    const { login } = this;
    if (!login) return false;
    const { user } = login;
    const reply = await this.validate(user.orgId, login.access_token);
    if (this.login !== login) return false;
    if (reply.httpError) return false;
    if (reply.status !== status.done || !reply.access_token) {
      await this.refuse(login, reply.status);
      return false;
    }
    if (reply.uuid) this.kept.keep({ uuid: reply.uuid });
    const serverUpdatedTime = reply.serverUpdatedTime ?? user.serverUpdatedTime;
    const { access_token, email = login.registered_email } = reply;
    this.enter({ ...login, registered_email: email, access_token, user: { ...user, email, serverUpdatedTime } });
    if (email !== login.registered_email) this.tell('opened', this.opened());
    return true;
  }

  /**
   * Also without a token the server says whether it knows the organisation. Not through `heed`, which would ask once more
   * after each refusal.
   */
  private validate(orgId: number, accessToken = '') {
    type Fields = { access_token: string; serverUpdatedTime: number; uuid: string; email: string };
    const address = `${this.client.baseUrl}${paths.validateToken}?id=${orgId}`;
    const headers = encodeHeaders({ accessToken, ...deviceHeaders(this.device) });
    return this.client.direct<Fields>('POST', address, { headers, body: describeDevice(this.device) });
  }

  /**
   * The login ends. Only when the server has lost the books, or is another one, would nobody get back to them: then they
   * stay open, as without a connection.
   */
  private async refuse(login: StoredLogin, verdict: number): Promise<void> {
    const isUnknown = verdict === status.booksUnknown;
    if (isUnknown && !checkOnboarding(login)) return this.level.hear('unknownToServer', true);
    if (!isUnknown && !endings.includes(verdict)) return;
    if (verdict === status.tokenInvalid && this.isClockInDoubt(login)) return this.level.hear('clockInDoubt', true);
    await this.next(async () => {
      // Several requests can be refused at once.
      if (this.login !== login) return;
      const { unsent } = this.open.standing();
      await this.leave();
      if (unsent) this.tell('notice', { key: 'SIGN_IN_AGAIN_TO_SEND', of: { unsent }, isGrave: true });
      else this.tell('notice', { key: 'SIGN_IN_AGAIN' });
    });
  }

  /**
   * The server on this machine goes by the same clock. When that stands far ahead, every login looks long unused, and holds
   * again as soon as the clock is put right.
   */
  private isClockInDoubt({ checkedAt = Infinity }: StoredLogin): boolean {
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
