import { status, type Headers, type Reply } from '../../protocol/wire.ts';
import { SyncFailure, type Exchange } from './sync-exchange.ts';

/** These answers are about who sends something or when, and say nothing of what was sent. */
const aboutSender: readonly number[] = [
  ...[status.wrongLogin, status.tokenInvalid, status.tokenExpired, status.accountDeleted],
  ...[status.booksUnknown, status.putBack, 408, 429],
];

/** The server takes none of it, and never will: it is sent as it is by then. */
export const isRefusal = (error: unknown): boolean =>
  error instanceof SyncFailure && error.status >= 400 && error.status < 500 && !aboutSender.includes(error.status);

/**
 * Sends lists of several kinds. A server that is older than this program refuses all of them for one kind that it does
 * not know: the others go, and that one waits until it does. `bodyOf` makes the request for some of the lists.
 */
export async function postKnown<Fields>(
  exchange: Exchange,
  path: string,
  lists: readonly string[],
  bodyOf: (lists: readonly string[]) => object,
  headers: Headers = {},
): Promise<Reply & Fields> {
  try {
    return await exchange.post<Fields>(path, bodyOf(lists), headers);
  } catch (error) {
    const isTooLarge = (error as SyncFailure).status === status.tooLarge;
    const known = isRefusal(error) && !isTooLarge ? await knownAmong(exchange, path, lists) : lists;
    if (known.length === lists.length) throw error;
    return exchange.post<Fields>(path, bodyOf(known), headers);
  }
}

async function knownAmong(exchange: Exchange, path: string, lists: readonly string[]): Promise<string[]> {
  const known: string[] = [];
  for (const list of lists) {
    try {
      await exchange.post(path, { [list]: [] });
      known.push(list);
    } catch (error) {
      if (!isRefusal(error)) throw error;
    }
  }
  return known;
}

/** Some of the fields of an object. */
export const only = <Value>(all: Readonly<Record<string, Value>>, names: readonly string[]): Record<string, Value> =>
  Object.fromEntries(names.flatMap((name) => (name in all ? [[name, all[name]]] : [])));
