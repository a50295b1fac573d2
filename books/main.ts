/**
 * The books as a program of their own. The shell starts it, tells it where it is, and hands it the sockets of the
 * windows; when the shell is gone, however it went, the books close too.
 */
import type { Socket } from 'node:net';
import { taken } from '../protocol/line.ts';
import { admitTo, booksServices } from './services.ts';
import type { Surroundings } from './logins.ts';
import { Session } from './session.ts';
import { Windows, type Knock } from './windows.ts';

export type BooksOrder = { begin: Surroundings } | { knock: Knock } | typeof taken;
export type BooksReport = 'ready' | typeof taken;

const windows = new Windows();
let session: Session | undefined;

/** When the shell is gone, that is no error: the books close as soon as they hear of it. */
const tellShell = (report: BooksReport) => process.send!(report, undefined, undefined, () => undefined);

function begin(surroundings: Surroundings): void {
  session = new Session(surroundings, windows.tellAll);
  const { noteWork, hearOthers } = session;
  const admit = admitTo(session);
  windows.serve(booksServices(session, { ...surroundings, hearOthers }), (request) => {
    // The shell has windows ask for that also when nobody is there.
    if (request.channel !== 'sync') noteWork();
    return admit(request);
  });
  void session.begin();
  tellShell('ready');
}

/** Greets the windows whose lines the shell has not let go of yet. It would read their first requests. */
const arriving: (() => void)[] = [];

async function meet(knock: Knock, connection: Socket, books: Session): Promise<void> {
  tellShell(taken);
  await new Promise<void>((resolve) => arriving.push(resolve));
  books.logins.agent = String(knock.headers['user-agent'] ?? '');
  const tell = await windows.receive(knock, connection);
  tell('opened', await books.whenReady());
  for (const notice of [books.takeNotice(), windows.takeUnheard()]) if (notice) tell('notice', notice);
}

async function end(): Promise<void> {
  windows.close();
  await session?.end();
  process.exit();
}

process.on('message', (order: BooksOrder, connection?: Socket) => {
  if (order === taken) arriving.shift()?.();
  else if ('begin' in order) begin(order.begin);
  else if (session && connection) meet(order.knock, connection, session).catch(() => connection.destroy());
});
process.on('disconnect', () => void end());
for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => void end());
