import type { FastifyInstance, FastifyRequest } from 'fastify';
import { finished, type Readable } from 'node:stream';
import { callerOf } from './attempts.ts';

/** In bytes, for each caller: what they send is kept in memory until it is answered, and an answer until it is taken. */
const mostHeld = 50_000_000;
/** In bytes, about: what is kept of a stream, or of an answer without words. */
const least = 100_000;

const sizeOf = (payload: unknown): number =>
  typeof payload === 'string' || Buffer.isBuffer(payload) ? Math.max(least, Buffer.byteLength(payload)) : least;

/** Proxies would take a 503 for a failure of this process, and soon of all of them, and turn everybody away. */
const refused = { status: 429, message: 'Please take the answers first that are on their way to you.' };

/** Nobody fills the memory with answers that they don't read, or with many requests at once. One always has room. */
export function limitMemory(app: FastifyInstance): void {
  const held = new Map<string, number>();
  const parts = new WeakMap<FastifyRequest, number>();

  /** Holds so much for a request, in the place of what was held for it; answers whether there is room. */
  function hold(request: FastifyRequest, size: number): boolean {
    const caller = callerOf(request);
    const others = (held.get(caller) ?? 0) - (parts.get(request) ?? 0);
    if (size && others && others + size > mostHeld) return false;
    parts.set(request, size);
    if (others + size) held.set(caller, others + size);
    else held.delete(caller);
    return true;
  }

  app.addHook('onRequest', async (request, reply) => void finished(reply.raw, () => hold(request, 0)));
  // By now strangers who send much are refused.
  app.addHook('preParsing', async (request, reply) => {
    const { 'content-length': length, 'transfer-encoding': encoding } = request.headers;
    const most = request.routeOptions.bodyLimit ?? 0;
    const size = encoding ? most : Math.min(Number(length) || 0, most);
    if (!hold(request, size)) return reply.code(refused.status).send(refused);
  });
  app.addHook('onSend', async (request, reply, payload) => {
    // Whoever takes nothing of it is given as long a second time before the connection is closed.
    reply.raw.setTimeout(app.server.timeout / 2, () => reply.raw.destroy());
    if (hold(request, sizeOf(payload))) return payload;
    (payload as Partial<Readable> | null)?.destroy?.();
    // What was asked for may have been done: a device takes this for a lost answer, and asks once more.
    reply.code(refused.status).headers({ 'Content-Type': 'application/json', 'Cache-Control': 'no-store' });
    return JSON.stringify(refused);
  });
}
