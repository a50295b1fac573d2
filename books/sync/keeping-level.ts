import { setTimeout } from 'node:timers/promises';
import type { BooksMessages, NamedRecord, SyncEnd, SyncNews } from '../../protocol/books.ts';
import { beginsHere } from '../core/login-info.ts';
import type { StoredLogin } from '../store/signed-in.ts';
import type { StoredBooks } from '../store/stored-books.ts';
import { firstData } from './first-data.ts';
import type { ProfilePictures } from './profile-pictures.ts';
import { repairBooks } from './repairs.ts';
import type { ServerClient } from './server-client.ts';
import type { TellNews } from './sync-exchange.ts';
import { SyncRun, tokenRefused, type Errand } from './sync-run.ts';
import { changeSyncState } from './sync-state.ts';

/** Other devices change pictures now and then. */
const timeBetweenPictures = 5 * 60_000;

/** Others' work is looked for so often, as long as somebody has worked here lately. In milliseconds, like all of these. */
const timeBetweenLooks = 15_000;
const lately = 5 * 60_000;
/** Nobody waits longer for what others have done. */
const longestWait = 300;

/** What is told of books that nobody works with yet. */
const progress: readonly (keyof SyncNews)[] = [
  'syncProcessStart',
  'pullReceiveRecordResponse',
  'pullEntityData',
  'pullSettingEntityData',
  'receiveResponseData',
  'currentStartPullEntity',
  'currentEndPullEntity',
];

interface Ends {
  books: StoredBooks;
  client: ServerClient;
  login: StoredLogin;
  /** The name that the server has given this device. */
  device: string;
  pictures: () => ProfilePictures;
}

function runOf({ books, client, login, device }: Ends, tell: TellNews): SyncRun {
  const { orgId, createdTime } = login.user;
  return new SyncRun({
    books,
    client,
    orgId,
    device,
    tell,
    accessToken: login.access_token,
    firstData: () => (beginsHere(login) ? firstData(orgId, createdTime) : null),
  });
}

/** Keeps open books and the server level, with everything that follows from a run. */
export class KeepingLevel {
  /** What the last run has told, for windows that open later. */
  news: Partial<SyncNews> = {};
  private run: SyncRun | null = null;
  /** Fetches all books once more. */
  private fetching: SyncRun | null = null;
  private ends: Ends | null = null;
  private workedAt = 0;
  private looks: ReturnType<typeof setInterval> | undefined;
  private picturesAt = 0;
  private hasNewPictures = true;
  /** One after the other, or an earlier choice might arrive last. */
  private pictureWork: Promise<void> = Promise.resolve();
  private readonly tell: <Name extends 'news' | 'notice'>(channel: Name, payload: BooksMessages[Name]) => void;

  constructor(tell: KeepingLevel['tell']) {
    this.tell = tell;
  }

  begin(ends: Ends): void {
    if (this.ends?.books !== ends.books) [this.picturesAt, this.hasNewPictures] = [0, true];
    this.ends = ends;
    this.hear('unknownToServer', false);
    this.run = runOf(ends, (name, value) => this.hear(name, value));
    void this.run.syncData();
    this.looks = setInterval(() => {
      if (Date.now() - this.workedAt < lately) void this.look();
    }, timeBetweenLooks).unref();
  }

  /** Somebody is working with the books. */
  noteWork(): void {
    this.workedAt = Date.now();
  }

  /** Before a number is given: somebody may just have given the same. */
  async hearOthers(): Promise<void> {
    await Promise.race([this.look(), setTimeout(longestWait)]);
  }

  private async look(): Promise<void> {
    if (await this.run?.look()) await this.refreshPictures();
  }

  /** Whoever looks at the pictures sees what others have chosen. */
  refreshPictures(): Promise<void> {
    this.wantPictures();
    return (this.pictureWork = this.pictureWork.then(() => this.levelPictures()).catch(console.error));
  }

  private wantPictures(): void {
    [this.picturesAt, this.hasNewPictures] = [0, true];
  }

  /** Fetches all that the server has into other books; answers whether all of it has come. */
  async fetchInto(books: StoredBooks): Promise<boolean> {
    const run = runOf({ ...this.ends!, books }, (name, value) => progress.includes(name) && this.hear(name, value));
    this.fetching = run;
    const end = await run.syncData();
    run.cancel();
    // Those that are worked with have sent more meanwhile.
    if (end === 'complete') books.write((draft) => changeSyncState(draft, books.orgId, () => ({ level: undefined })));
    return end === 'complete';
  }

  /** Stops what runs; what it has told stays until the books are closed. */
  pause(): void {
    clearInterval(this.looks);
    this.run?.cancel();
    this.run = null;
  }

  end(): void {
    this.fetching?.cancel();
    this.pause();
    this.news = {};
  }

  async sync(errand?: Errand, isAskedFor = false): Promise<{ end: SyncEnd; isReported: boolean }> {
    const { run } = this;
    if (isAskedFor) this.wantPictures();
    const end = (await run?.syncData(errand)) ?? 'cancelled';
    // Without a connection there is nothing to say, and another sign-in has its own question.
    return { end, isReported: end === 'failed' && !!run!.failure && !tokenRefused.includes(run!.failure) };
  }

  hear<Name extends keyof SyncNews>(name: Name, value: SyncNews[Name]): void {
    if (name === 'editYielded') {
      const { told, ...record } = value as SyncNews['editYielded'];
      return this.tell('notice', { key: 'EDIT_YIELDED', of: { name: told }, records: [record] });
    }
    if (name === 'met') {
      const { textKey, records } = value as SyncNews['met'];
      return this.tellMet(textKey, records);
    }
    if (name === 'serverPutBack') return this.tell('notice', { key: 'SERVER_PUT_BACK', isGrave: true });
    this.news[name] = value;
    this.tell('news', { name, value });
    // After a complete run everything is here that others have changed, and the server can be reached.
    if (name !== 'syncProcessComplete' || !value) return;
    for (const doubt of ['unknownToServer', 'clockInDoubt'] as const) if (this.news[doubt]) this.hear(doubt, false);
    const { books } = this.ends!;
    if (repairBooks(books)) void this.run?.syncData();
    // They have come for the first time.
    if (!books.facts.hasClosed()) void books.closeYears().catch(console.error);
    if (!this.run?.wasIdle) this.hasNewPictures = true;
    this.pictureWork = this.pictureWork.then(() => this.levelPictures()).catch(console.error);
  }

  /** Names the records, and leads to them. */
  private tellMet(key: string, records: readonly NamedRecord[]): void {
    const [name, other] = records.map((record) => record.name);
    this.tell('notice', { key, of: { name, other }, records });
  }

  private async levelPictures(): Promise<void> {
    const pictures = this.ends!.pictures();
    if (await pictures.sendChosen()) this.tell('notice', { key: 'PICTURE_NOT_TAKEN' });
    await pictures.sendLost();
    if (!this.hasNewPictures || Date.now() - this.picturesAt < timeBetweenPictures) return;
    this.hasNewPictures = false;
    this.picturesAt = Date.now();
    if (!(await pictures.refresh())) this.hasNewPictures = true;
  }
}
