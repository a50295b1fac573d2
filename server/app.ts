import cors from '@fastify/cors';
import Fastify, { type FastifyError, type FastifyInstance } from 'fastify';
import { setTimeout } from 'node:timers/promises';
import { Attempts } from './attempts.ts';
import { openDatabase } from './database/database.ts';
import { deviceRoutes } from './device-routes.ts';
import { strangersLimit, type Services } from './doors.ts';
import { answerBeforeEnd } from './ending.ts';
import { googleVerifier } from './google.ts';
import { isTooIntricate } from './intricate.ts';
import { mailer } from './mail.ts';
import { mailRoutes } from './mail-routes.ts';
import { limitMemory } from './memory.ts';
import { elsewherePage } from './pages.ts';
import { pictureRoutes } from './picture-routes.ts';
import { recordRoutes } from './record-routes.ts';
import { Refusal, wrongRequest } from './refusal.ts';
import type { Settings } from './settings.ts';
import { signInRoutes } from './sign-in-routes.ts';
import { singletonRoutes } from './singletons.ts';
import { storeRoutes } from './store/routes.ts';
import { storeSwitchRoutes } from './store/switch.ts';
import { supportRoutes } from './support-routes.ts';

/** In milliseconds: a database that says nothing for so long does not serve. */
const longestSilence = 5000;

const tooMuch = () => wrongRequest('This is too much at once.');

export async function buildApp(settings: Settings): Promise<FastifyInstance> {
  const app = Fastify({
    // Anybody may send these. Books come through doors of their own.
    bodyLimit: strangersLimit,
    // Nobody holds a connection for ever with a request that never ends.
    requestTimeout: 5 * 60_000,
    // Nor with an answer that they don't take.
    connectionTimeout: 60_000,
    forceCloseConnections: true,
    exposeHeadRoutes: false,
    // Attempts are counted by where a call comes from. A known proxy says it. Where none is named, there is one on this
    // machine only if the server, which speaks plain HTTP, is reached by HTTPS: any user of it could claim to be many.
    trustProxy: settings.proxies ?? (settings.publicAddress.startsWith('https:') && 'loopback'),
    // Pictures keep the names that their files had.
    routerOptions: { maxParamLength: 300 },
    // What arrives is checked as it is: a number in a text stays a text, and no field vanishes.
    ajv: { customOptions: { coerceTypes: false, removeAdditional: false, allowUnionTypes: true } },
  });
  answerBeforeEnd(app);
  limitMemory(app);
  const database = await openDatabase(settings);
  app.addHook('onClose', () => database.close());

  // Some requests of the interface come without a content type, and some without a body.
  const parseJson = app.getDefaultJsonParser('error', 'error');
  app.removeContentTypeParser(['application/json', 'text/plain']);
  app.addContentTypeParser(['application/json', 'text/plain'], { parseAs: 'string' }, (request, body, done) => {
    const text = String(body);
    if (isTooIntricate(text)) done(tooMuch());
    else if (text) parseJson(request, text, done);
    else done(null, {});
  });
  app.addContentTypeParser('application/x-www-form-urlencoded', { parseAs: 'string' }, (_, body, done) => {
    const text = String(body);
    // The server's own pages send a password, or an order from a store with thousands of products, and no books.
    if (text.length > 100_000) done(tooMuch());
    else done(null, Object.fromEntries(new URLSearchParams(text)));
  });

  // A refusal is a reply like any other, because the window reads no body of a failed request.
  app.setErrorHandler<FastifyError | Refusal>((error, request, reply) => {
    if (error instanceof Refusal) {
      const { status, message, mark } = error;
      return reply.send({ status, message, mark });
    }
    const code = error.statusCode ?? 500;
    if (code < 500) return reply.send({ status: code, message: error.message });
    // An address may hold a secret, and other fields of a database error hold parts of records.
    console.error(new Date().toISOString(), request.method, request.routeOptions.url, error.stack);
    return reply.code(code).send({ status: code, message: 'Something went wrong on the server.' });
  });
  app.setNotFoundHandler((_, reply) => reply.code(404).send({ status: 404, message: 'There is nothing here.' }));

  // A page of any address can have a browser call in its name, though it never reads the answer.
  const origins = [new URL(settings.publicAddress).origin, ...settings.allowedOrigins];
  app.addHook('onRequest', async ({ headers: { origin, accept }, url }, reply) => {
    if (!origin || origins.includes(origin)) return;
    if (accept?.includes('text/html')) return void (await elsewherePage(reply, settings.publicAddress + url));
    await reply.code(403).send({ status: 403, message: 'Not from this page.' });
  });
  // Caches on the way know a caller by other headers than this server does.
  app.addHook('onSend', async (_, reply) => {
    if (!reply.hasHeader('Cache-Control')) reply.header('Cache-Control', 'no-store');
  });
  await app.register(cors, { origin: settings.allowedOrigins, methods: ['GET', 'POST', 'DELETE'], maxAge: 86_400 });
  app.get('/health', () => ({ status: 200 }));
  // Proxies read the status of HTTP alone.
  app.get('/ready', async (_, reply) => {
    const answer = database.one('SELECT 1 AS ready').then(
      () => 200,
      () => 503,
    );
    const status = await Promise.race([answer, setTimeout(longestSilence, 503, { ref: false })]);
    return reply.code(status).send({ status });
  });

  const services: Services = {
    settings,
    database,
    attempts: new Attempts(database),
    sendMail: mailer(settings),
    verifyGoogle: googleVerifier(settings.google),
  };
  signInRoutes(app, services);
  mailRoutes(app, services);
  deviceRoutes(app, services);
  supportRoutes(app, services);
  recordRoutes(app, services);
  singletonRoutes(app, services);
  storeSwitchRoutes(app, services);
  storeRoutes(app, services);
  await pictureRoutes(app, services);
  return app;
}
