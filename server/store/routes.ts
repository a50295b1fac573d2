import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { callerOf } from '../attempts.ts';
import type { Transaction } from '../database/database.ts';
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
    const store = await storeNamed(database, name);
    if (store?.isOpen) return shopfrontPage(reply, await shopfrontOf(database, store), sent, problems);
    if (store) return closedPage(reply, store);
    return messagePage(reply.code(404), 'NO_STORE_HERE', 'CHECK_THE_ADDRESS');
  }

  app.get(path, async (request, reply) => {
    const key = String((request.query as { order?: unknown }).order ?? '');
    const store = key ? await storeNamed(database, nameIn(request)) : null;
    const number = store && (await orderNumber(database, store, key));
    return number ? thanksPage(reply, store, number) : show(reply, nameIn(request));
  });

  app.post(path, { schema: { body: form } }, async (request, reply) => {
    const sent = request.body as Sent;
    const name = nameIn(request);
    if (sent['page']) return show(reply, name, sent);
    const key = orderKey(sent);
    try {
      await attempts.count(`orders from ${callerOf(request)}`, mostOrders);
      const store = await storeNamed(database, name);
      if (!store) return show(reply, name);
      // Arranging a large store takes long. What was offered when the order came counts.
      const read = store.isOpen && readOrder(await shopfrontOf(database, store), sent);
      const place = async (transaction: Transaction): Promise<Problems> => {
        if (await orderNumber(transaction, store, key)) return {};
        if (!read) return { '': 'STORE_CLOSED' };
        if (Object.keys(read.problems).length) return read.problems;
        await checkSpace(services, transaction, store, request);
        await placeOrder(transaction, store, key, read.order);
        return {};
      };
      const problems = await database.transaction(place, store.organisation, callerOf(request));
      if (Object.keys(problems).length) return show(reply, name, sent, problems);
      // Whoever loads the next page anew sends nothing.
      return reply.redirect(`${name}?order=${key}`, 303);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      return show(reply, name, sent, { '': 'STORE_ORDER_NOT_TAKEN' });
    }
  });
}
