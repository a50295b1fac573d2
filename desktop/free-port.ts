import { once } from 'node:events';
import type { Server } from 'node:net';

const portsTried = 100;

/** Listens on the wanted port, or on the next one that is free. */
export async function listen(server: Server, wanted: number, host = '127.0.0.1'): Promise<number> {
  for (let port = wanted; ; port++) {
    try {
      await once(server.listen(port, host), 'listening');
      return port;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE' || port >= wanted + portsTried) throw error;
    }
  }
}
