import type { FastifyInstance, FastifyRequest } from 'fastify';
import { callerOf } from './attempts.ts';

/** In bytes, for each caller. An office has one address, and several of its devices may send or fetch much at once. */
const maxHeld = 100_000_000;
/** In bytes, about: what any request takes. Pictures are read while they are sent. */
const minSize = 100_000;

/** Proxies would take a 503 for a failure of this process, and soon of all of them, and turn everybody away. */
const refused = { status: 429, message: 'Please take the answers first that are on their way to you.' };

/** Refuses callers whose requests in progress already fill their share of the memory. */
export function limitMemory(app: FastifyInstance): void {
  const inProgress = new Map<FastifyRequest, { caller: string; size: number }>();
  app.addHook('onRequest', async (request, reply) => {
    inProgress.set(request, { caller: callerOf(request), size: minSize });
    reply.raw.once('close', () => inProgress.delete(request));
  });

  /** Notes how much a request takes from now on, unless the others of its caller leave no room. */
  function hasRoom(request: FastifyRequest, size: number): boolean {
    const own = inProgress.get(request);
    // The caller has hung up.
    if (!own) return true;
    let others = 0;
    for (const other of inProgress.values()) if (other !== own && other.caller === own.caller) others += other.size;
    if (others > maxHeld) return false;
    own.size = Math.max(minSize, size);
    return true;
  }

  // By now strangers who send much are refused.
  app.addHook('preParsing', async (request, reply) => {
    const { 'content-length': length, 'transfer-encoding': encoding } = request.headers;
    const most = request.routeOptions.bodyLimit ?? 0;
    const size = encoding ? most : Math.min(Number(length) || 0, most);
    if (!hasRoom(request, size)) return reply.code(refused.status).send(refused);
  });
  app.addHook('onSend', async (request, reply, payload) => {
    // Whoever takes nothing of it is given as long a second time before the connection is closed.
    reply.raw.setTimeout(app.server.timeout / 2, () => reply.raw.destroy());
    const size = typeof payload === 'string' ? Buffer.byteLength(payload) : 0;
    if (size <= minSize || hasRoom(request, size)) return payload;
    // What was asked for may have been done: a device takes this for a lost answer, and asks once more.
    reply.code(refused.status).headers({ 'Content-Type': 'application/json', 'Cache-Control': 'no-store' });
    return JSON.stringify(refused);
  });
}
