import type { SyncEnd } from '../../protocol/books.ts';
import { status, type Reply } from '../../protocol/wire.ts';
import { isUnsent, type Row } from '../../protocol/rows.ts';
import { usualAccounts, type FirstData } from './first-data.ts';
import { staysForOthers } from '../records/money/vouchers.ts';
import type { StoredBooks } from '../store/stored-books.ts';
import type { ServerClient } from './server-client.ts';
import { Exchange, SyncFailure, type TellNews } from './sync-exchange.ts';
import { isLasting } from './lasting-records.ts';
import { isLevel } from './news.ts';
import { isUnmarked, sendAgain } from './put-back.ts';
import { pullChanges, takeBack } from './sync-pull.ts';
import { isFollower, pushDeletions, withAlong, withoutClaimed } from './sync-deletions.ts';
import { pushRecords } from './sync-push.ts';
import { levelSettings, Unprepared } from './sync-settings.ts';
import { changeSyncState, syncStateOf } from './sync-state.ts';

export type { SyncEnd };

export interface SyncOptions {
  books: StoredBooks;
  client: ServerClient;
  orgId: number;
  accessToken: string;
  /** The name by which the server knows this device. */
  device?: string;
  /** Answers null when a new organisation's books are not begun on this device. */
  firstData: () => FirstData | null;
  tell?: TellNews;
  /** Milliseconds until a failed run is tried again; each further failure doubles them. */
  patience?: number;
}

/** Something that somebody wants of the server beside what every run does. */
export type Errand = (exchange: Exchange) => Promise<void>;

const longestPatience = 5 * 60_000;
/** After these, only a new sign-in helps, which the user is offered when such a reply arrives. */
export const tokenRefused: (number | null)[] = [status.tokenInvalid, status.tokenExpired];

/**
 * Keeps one organisation's books on this device level with the server's. Whatever is saved or
 * deleted is sent without anyone asking; what is saved during a run goes with one more run after
 * it, and a run that fails is tried again until it succeeds or the user leaves.
 */
export class SyncRun {
  /** The status that ended the last run, when it failed: 0 when nobody answered, -1 when this device could not store. */
  failure: number | null = null;
  /** The last run has found nothing to send, and nothing new. */
  wasIdle = false;
  private readonly options: SyncOptions;
  private readonly cancelled = new AbortController();
  private running: Promise<SyncEnd> | null = null;
  private askedAgain = false;
  private readonly errands: Errand[] = [];
  private failures = 0;
  private retry: ReturnType<typeof setTimeout> | undefined;
  private readonly stopListening: () => void;

  constructor(options: SyncOptions) {
    this.options = options;
    this.stopListening = options.books.onChange((changes) => {
      if ([...changes.values()].some(({ put }) => put.some(isUnsent))) void this.syncData();
    });
  }

  /** Answers when everything saved before the call has been sent, or the attempt has failed. An errand goes first. */
  syncData(errand?: Errand): Promise<SyncEnd> {
    clearTimeout(this.retry);
    if (errand) this.errands.push(errand);
    if (this.running) this.askedAgain = true;
    return (this.running ??= this.work());
  }

  /** Fetches what others have done; answers whether there was anything. Else nobody sees that it was looked for. */
  async look(): Promise<boolean> {
    // A run that has failed is tried again by itself.
    if (this.failure !== null) return false;
    const isIdle = !this.running && (await isLevel(this.newExchange()).catch(() => true));
    if (isIdle || this.cancelled.signal.aborted) return false;
    return (await this.syncData()) === 'complete';
  }

  private newExchange(): Exchange {
    const { tell = () => undefined } = this.options;
    return new Exchange({ ...this.options, signal: this.cancelled.signal, tell });
  }

  /** The user leaves: nothing more is sent, stored or told. */
  cancel(): void {
    this.cancelled.abort();
    clearTimeout(this.retry);
    this.stopListening();
  }

  private async work(): Promise<SyncEnd> {
    let end: SyncEnd;
    do {
      this.askedAgain = false;
      end = await this.once();
    } while (this.askedAgain && (end === 'complete' || this.mayRecover(end)));
    this.running = null;
    // Whoever wanted one is told that it failed, and asks again.
    if (end !== 'complete') this.errands.length = 0;
    if (end === 'complete') this.failures = 0;
    if (this.mayRecover(end)) {
      const delay = Math.min((this.options.patience ?? 5000) * 2 ** this.failures++, longestPatience);
      this.retry = setTimeout(() => void this.syncData(), delay);
    }
    return end;
  }

  private mayRecover(end: SyncEnd): boolean {
    return end === 'failed' && !tokenRefused.includes(this.failure);
  }

  /** After an answer that the server does not know what it was shown, `copied` is the mark of that answer. */
  private async once(isPutBack = false, copied?: string, isLost = isPutBack): Promise<SyncEnd> {
    const exchange = this.newExchange();
    exchange.tell('syncProcessComplete', false);
    exchange.tell('syncProcessStart', true);
    exchange.tell('syncProcessFailed', false);
    this.failure = null;
    try {
      this.wasIdle = !isPutBack && !this.errands.length && (await isLevel(exchange));
      if (this.wasIdle) return this.complete(exchange);
      // If this run breaks off, the next one is whole, too: what has come from here may be missing here all the same.
      exchange.write((draft) => changeSyncState(draft, exchange.orgId, () => ({ level: undefined })));
      if (isPutBack || isUnmarked(exchange)) await sendAgain(exchange, isLost, copied);
      for (; this.errands.length; this.errands.shift()) await this.errands[0](exchange);
      // What is deleted from now on waits for the next run, which first sends the records saved with it.
      const deletions = exchange.books.rows('deleteRecord').filter(isUnsent);
      const late = deletions.filter(({ entityType: store }) => isLasting(store) || staysForOthers(store));
      const waiting = withAlong(late, deletions);
      // The server brings back whatever is changed. Of accounts and products it has to be known first what was deleted,
      // and of what only follows documents.
      await pushRecords(exchange, ({ store }, records) =>
        isLasting(store) || isFollower(store) ? records.filter(({ isEdit }) => !isEdit) : records,
      );
      await pushDeletions(
        exchange,
        deletions.filter((note) => !waiting.includes(note)),
      );
      const level = await levelSettings(exchange, this.options.firstData);
      await this.pull(exchange, level);
      // These wait until all is here that may name what they delete.
      await takeBack(exchange, waiting);
      await pushRecords(exchange, withoutClaimed(exchange));
      await pushDeletions(exchange, waiting);
      // Some could only go once those deletions were known.
      await pushRecords(exchange, withoutClaimed(exchange));
    } catch (error) {
      if (this.cancelled.signal.aborted) return 'cancelled';
      this.failure = error instanceof SyncFailure ? error.status : -1;
      if (this.failure === status.putBack && !isPutBack) {
        const { mark } = (error as SyncFailure).cause as Reply;
        // With a later one nobody can say whether anything was lost.
        return this.once(true, mark, !(mark && mark > exchange.mark!));
      }
      exchange.tell('syncProcessStart', false);
      exchange.tell('syncProcessFailed', true);
      return error instanceof Unprepared ? 'unprepared' : 'failed';
    }
    return this.complete(exchange);
  }

  private complete(exchange: Exchange): SyncEnd {
    // Whoever waits for the end hears of it once, when nothing is left to send.
    if (!this.askedAgain) {
      exchange.tell('syncProcessStart', false);
      exchange.tell('syncProcessComplete', true);
    }
    return 'complete';
  }

  /** Only now that all of it is stored do the books count as level up to the server's time. */
  private async pull(exchange: Exchange, level: string | undefined): Promise<void> {
    const { begun, serverTime: before } = syncStateOf(exchange);
    const serverTime = await pullChanges(exchange, before ?? 0);
    const accounts = begun ? (this.options.firstData()?.accounts ?? []) : this.missingAccounts();
    exchange.write(
      (draft) => {
        const missing = accounts.filter((row) => !draft.find('account', row['uniqueKeyOfAccount']));
        draft.upsert([['account', missing]]);
        changeSyncState(draft, exchange.orgId, () => ({ serverTime, level, begun: false }));
      },
      { outlivesPowerCut: true },
    );
  }

  /** Another program may have begun the books without any accounts; nobody could work in those. */
  private missingAccounts(): Row[] {
    const { books, orgId } = this.options;
    return books.rows('account').length ? [] : usualAccounts(orgId, Date.now());
  }
}
