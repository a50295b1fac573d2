import { once } from 'node:events';
import type { AddressInfo, Server } from 'node:net';

/** Windows keeps whole ranges of them for others, a hundred at a time and often several in a row. */
const portsTried = 1000;
/** A port that is kept for others is refused like one that needs rights. */
export const isTaken = (error: unknown) =>
  ['EADDRINUSE', 'EACCES'].includes((error as NodeJS.ErrnoException).code ?? '');

/** Listens on the wanted port, or on the next one that is free; on any where 0 is wanted. */
export async function listen(server: Server, wanted: number, host = '127.0.0.1'): Promise<number> {
  for (let port = wanted; ; port++) {
    try {
      await once(server.listen(port, host), 'listening');
      return (server.address() as AddressInfo).port;
    } catch (error) {
      if (!isTaken(error) || port >= wanted + portsTried) throw error;
    }
  }
}
