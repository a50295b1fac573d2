import type { FastifyInstance } from 'fastify';

/** In milliseconds. */
const longestWait = 5000;

/**
 * What has been asked is answered before the end; nobody new is let in. Connections are not waited for: a browser keeps
 * some open that it may never use.
 */
export function answerBeforeEnd(app: FastifyInstance): void {
  let underWay = 0;
  let end: () => void = () => undefined;
  app.addHook('onRequest', async (_, reply) => {
    underWay++;
    reply.raw.once('close', () => {
      if (!--underWay) end();
    });
  });
  app.addHook('preClose', async () => {
    app.server.close();
    if (!underWay) return;
    await new Promise<void>((resolve) => {
      end = resolve;
      setTimeout(resolve, longestWait).unref();
    });
  });
}
