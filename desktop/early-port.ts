import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import { createServer as createPort, type Server as Port } from 'node:net';
import { Door } from './door.ts';
import { isTaken, listen } from './free-port.ts';

export interface EarlyPort {
  readonly server: Server;
  readonly door: Door;
  /** From now on callers are answered. */
  serve(answer: RequestListener): void;
  close(): void;
}

/** Browsers lead names below "localhost" to both addresses of a machine: nobody else may listen at the other one. */
async function listenAtBoth(server: Server, twin: Port, wanted: number): Promise<number> {
  const port = await listen(server, wanted);
  try {
    await once(twin.listen(port, '::1'), 'listening');
  } catch (error) {
    if (isTaken(error)) {
      await once(server.close(), 'close');
      return listenAtBoth(server, twin, port + 1);
    }
    // This machine has only one of them.
  }
  return port;
}

/** The interface's one port, open before anything stands behind it: a window on its way there loses no time. */
export async function openEarlyPort(wanted: number): Promise<EarlyPort> {
  const server = createServer();
  const twin = createPort({ allowHalfOpen: true, noDelay: true }, (caller) => server.emit('connection', caller));
  const { promise: answered, resolve: serve } = Promise.withResolvers<RequestListener>();
  server.on('request', async (request, response) => (await answered)(request, response));
  const address = `http://127.0.0.1:${await listenAtBoth(server, twin, wanted)}`;
  const close = () => {
    server.close();
    twin.close();
  };
  return { server, door: new Door(address), serve, close };
}
