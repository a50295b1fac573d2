import type { Socket } from 'node:net';
import process from 'node:process';
import { isDamaged, isDiskFull } from '../books/store/file.ts';
import { taken } from '../protocol/line.ts';
import type { ServerTrouble } from '../protocol/shell.ts';
import { run } from '../server/run.ts';

const folder = process.env['QUIREWELL_SERVER_DATA']!;
/** Settles when the shell has been told, or is gone. */
const tell = (report: ServerTrouble | typeof taken | null) =>
  new Promise((resolve) => process.send!(report, undefined, undefined, resolve));

function tellOf(error: Error): Promise<unknown> {
  const key = isDamaged(error) ? 'SERVER_DAMAGED' : isDiskFull(error) ? 'SERVER_NEEDS_ROOM' : 'SERVER_FAILED';
  return tell({ key, of: { folder, reason: error.message } });
}

/** Runs the server for the shell: when the shell is gone, however it went, the server ends too. */
try {
  await run(async (app) => {
    app.addHook('onError', async (_, __, error) => {
      if (isDamaged(error)) await tellOf(error);
    });
    await app.ready();
    // Its clock, by which callers are dropped who never finish, starts with this event.
    app.server.emit('listening');
    process.on('message', (_, caller?: Socket) => {
      if (!caller) return;
      void tell(taken);
      app.server.emit('connection', caller);
    });
  });
  await tell(null);
} catch (error) {
  console.error(`The server cannot start: ${(error as Error).message}`);
  await tellOf(error as Error);
  process.exit(1);
}
