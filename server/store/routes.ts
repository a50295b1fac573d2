import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { callerOf } from '../attempts.ts';
import type { Services } from '../doors.ts';
import { messagePage } from '../pages.ts';
import { Refusal } from '../refusal.ts';
import { checkSpace } from '../free-space.ts';
import { orderKey, orderNumber, placeOrder, readOrder, type Problems, type Sent } from './orders.ts';
import { closedPage, shopfrontPage, thanksPage } from './page.ts';
import { shopfrontOf, storeNamed } from './shopfront.ts';
import { storesPath } from './switch.ts';

const path = `${storesPath}/:storeName`;
const nameIn = (request: FastifyRequest) => (request.params as { storeName: string }).storeName;
const form = { type: 'object', additionalProperties: { type: 'string' } };

/** Within a quarter of an hour: a whole office may share an address. */
const mostOrders = 30;

/** The online stores as anybody sees them. */
export function storeRoutes(app: FastifyInstance, services: Services): void {
  const { attempts, database } = services;

  async function show(reply: FastifyReply, name: string, sent?: Sent, problems?: Problems) {
    const [store, shopfront] = await database.transaction(async (transaction) => {
      const found = await storeNamed(transaction, name);
      return [found, found?.isOpen ? await shopfrontOf(transaction, found) : null];
    });
    if (shopfront) return shopfrontPage(reply, shopfront, sent, problems);
    if (store) return closedPage(reply, store);
    return messagePage(reply.code(404), 'NO_STORE_HERE', 'CHECK_THE_ADDRESS');
  }

  app.get(path, async (request, reply) => {
    const key = String((request.query as { order?: unknown }).order ?? '');
    const ordered = await database.transaction(async (transaction) => {
      const store = key ? await storeNamed(transaction, nameIn(request)) : null;
      const number = store && (await orderNumber(transaction, store, key));
      return number && { store, number };
    });
    return ordered ? thanksPage(reply, ordered.store, ordered.number) : show(reply, nameIn(request));
  });

  app.post(path, { schema: { body: form } }, async (request, reply) => {
    const sent = request.body as Sent;
    const name = nameIn(request);
    if (sent['page']) return show(reply, name, sent);
    const key = orderKey(sent);
    try {
      await attempts.count(`orders from ${callerOf(request)}`, mostOrders);
      // Known first: whoever waits for the turn of its books keeps no connection from others.
      const organisation = (await storeNamed(database, name))?.organisation;
      const problems = await database.transaction(async (transaction) => {
        const store = await storeNamed(transaction, name);
        if (store && (await orderNumber(transaction, store, key))) return {};
        if (!store?.isOpen) return { '': 'STORE_CLOSED' };
        const { order, problems } = readOrder(await shopfrontOf(transaction, store), sent);
        if (Object.keys(problems).length) return problems;
        await checkSpace(services, transaction, store, request);
        await placeOrder(transaction, store, key, order);
        return {};
      }, organisation);
      if (Object.keys(problems).length) return show(reply, name, sent, problems);
      // Whoever loads the next page anew sends nothing.
      return reply.redirect(`${name}?order=${key}`, 303);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return show(reply, name, sent, { '': 'STORE_ORDER_NOT_TAKEN' });
    }
  });
}
