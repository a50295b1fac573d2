/*
 * Registers the routes by which devices exchange records with the server. A device pushes records
 * and deletions, asks cheaply whether there is news, pulls the changes since its watermarks, and
 * fetches records by their keys. The schemas and the answers are both built from the table of
 * entities, so a kind that is added there is known to all of these routes. Work on the books runs
 * in transactions that the wrappers from doors.ts and free-space.ts provide.
 */
import type { FastifyInstance } from 'fastify';
import { entities, entityOfIdList, entityOfList, singletonCollections, type Entity } from '../protocol/entities.ts';
import { batch, paths, status, type NewsReply } from '../protocol/wire.ts';
import { allChanges, nextChanges } from './changes.ts';
import { devicesShown, isSeenLately, noteSeen, noteUnmarked } from './devices.ts';
import { forBooks, headerOf, inTurn, sessionBehind, signedIn, type Services } from './doors.ts';
import { isLevelSince } from './marks.ts';
import {
  checkAnswer,
  deleteRecords,
  isKey,
  lastChange,
  passTimes,
  pushRecords,
  recordsByKey,
  type Content,
} from './records.ts';
import { checkSpace, storing } from './free-space.ts';

/** Every request waits for the one before it, so none may ask for much more than devices do. */
const mostItems = 10 * batch;
/** A phone reports at once all that it has deleted, however long ago. */
const mostDeletions = 100_000;

/**
 * Names that are not listed are let through unchecked, as the schema does not forbid them; listsIn
 * drops them later.
 */
const listsOf = (names: readonly string[], items: object, maxItems = mostItems) => ({
  type: 'object',
  properties: Object.fromEntries(names.map((name) => [name, { type: 'array', items, maxItems }])),
});
export const recordLists = listsOf(
  entities.map((entity) => entity.entityName),
  // Many times the fields that any kind has.
  { type: 'object', maxProperties: 300 },
);
const keyNames = entities.map((entity) => entity.entityId);
const keyLists = listsOf(keyNames, { type: 'string' });
const numbers = listsOf(keyNames, { type: 'number' }, mostDeletions);
const deletions = listsOf(keyNames, { type: 'string' }, mostDeletions);
/**
 * `times` and `versions` hold a list of numbers for each kind, matched to the keys by position:
 * the third number belongs to the third key.
 */
const deletionBody = { ...deletions, properties: { ...deletions.properties, times: numbers, versions: numbers } };
/**
 * Each property besides `most` counts as a watermark and must be a number. As `most` is at least 1
 * when it is given, a plain truth test tells later whether pages are asked for.
 */
const watermarks = {
  type: 'object',
  properties: { most: { type: 'integer', minimum: 1, maximum: Number.MAX_SAFE_INTEGER } },
  additionalProperties: { type: 'number' },
};

const collections = [
  ...entities.map((entity) => [entity.store, entity.collection] as const),
  ...Object.entries(singletonCollections),
];

/** The lists of a request. Of kinds that only a newer version knows nothing is answered, and they stay on the device. */
const listsIn = <Item>(body: unknown, entityOf: (name: string) => Entity | undefined) =>
  Object.entries(body as Record<string, Item[]>).flatMap(([name, items]) => {
    // This also keeps `times` and `versions` of a deletion from being taken for lists of keys.
    const entity = entityOf(name);
    return entity ? [[entity, items] as const] : [];
  });

/** Other requests are answered between two portions, each of which is a transaction. */
const portionSize = 1000;

/** Splits many keys into portions. Few stay together. */
function portionsOf(lists: readonly (readonly [entity: Entity, keys: string[]])[]) {
  // 2502 keys give portions of 1000, 1000 and 502 that begin at 0, 1000 and 2000. An empty list
  // still gives one empty portion, so that its name appears in the answer.
  const parts = lists.flatMap(([entity, keys]) =>
    Array.from({ length: Math.ceil(keys.length / portionSize) || 1 }, (_, place) => {
      const from = place * portionSize;
      return { entity, from, keys: keys.slice(from, from + portionSize) };
    }),
  );
  // Up to 1000 keys of all kinds together share one transaction. Beyond that each part gets its
  // own: 600 sales and 600 payments make two.
  return lists.flatMap(([, keys]) => keys).length > portionSize ? parts.map((part) => [part]) : [parts];
}

export function recordRoutes(app: FastifyInstance, services: Services): void {
  app.post(`/${paths.add}`, {
    schema: { body: recordLists },
    ...storing(services, async (transaction, session, request) => {
      const answer: Content = {};
      const joinsEdits = request.headers['edits'] === 'joined';
      const lists = listsIn<Content>(request.body, entityOfList);
      // Records without a usable key are left out of the size check, but still go to pushRecords
      // for their verdict.
      const keysOf = (entity: Entity, records: Content[]) => records.map((record) => record[entity.key]).filter(isKey);
      // What is newer here is answered in the place of what was sent.
      await checkAnswer(
        transaction,
        session.organisation,
        lists.map(([entity, records]) => [entity, keysOf(entity, records)]),
      );
      const show = await devicesShown(transaction, session);
      for (const [entity, records] of lists) {
        const returned = await pushRecords(transaction, session, entity, records, joinsEdits);
        answer[entity.entityName] = returned.map(show);
      }
      return answer;
    }),
  });

  app.post(`/${paths.remove}`, {
    schema: { body: deletionBody },
    ...forBooks(services),
    // Calls signedIn once for each portion instead of wrapping the whole route, so that one
    // request can span several transactions. If a later portion fails, the earlier ones stay
    // deleted.
    handler: async (request) => {
      const { times, versions } = request.body as Partial<Record<'times' | 'versions', Record<string, number[]>>>;
      const answer: Content = {};
      // Shared by the portions, so that space is checked when a deletion first makes the data
      // grow, and not again in the same request.
      let hasGrown = false;
      for (const portion of portionsOf(listsIn<string>(request.body, entityOfIdList))) {
        const { handler } = signedIn(services, async (transaction, session) => {
          const deleted: Content = {};
          for (const { entity, from, keys } of portion) {
            const { entityId: name } = entity;
            // Cut at the same place as the keys, or the numbers would belong to other records. A
            // list that was not sent stays undefined.
            const told = [times, versions].map((numbers) => numbers?.[name]?.slice(from, from + portionSize));
            const result = await deleteRecords(transaction, session, entity, keys, ...told);
            // The size of the request counts once.
            if (result.hasGrown && !hasGrown) await checkSpace(services, transaction, session, request);
            hasGrown ||= result.hasGrown;
            // Keys whose records stay are left out, which is how the device learns that its
            // deletion was not carried out.
            deleted[name] = keys.filter((key) => !result.staying.has(key));
          }
          return deleted;
        });
        // Lists of the portions are joined in order. Of other values, such as the status, the last
        // portion's stands.
        for (const [name, value] of Object.entries(await handler(request))) {
          answer[name] = Array.isArray(value) ? [...((answer[name] as string[]) ?? []), ...value] : value;
        }
      }
      return answer;
    },
  });

  // Takes a turn only when the device has to be noted as seen; otherwise the question is answered
  // without waiting in line.
  app.get(`/${paths.news}`, async (request): Promise<NewsReply> => {
    const shown = headerOf(request, 'mark');
    const session = await sessionBehind(services.database, request, isLevelSince(headerOf(request, 'since'), shown));
    const hasNews = !session.beside;
    // What is new is fetched next, which notes it as well.
    if (!hasNews && !isSeenLately(session))
      await inTurn(services, request, (transaction, now) => noteSeen(transaction, now, shown));
    return { status: status.done, hasNews };
  });

  app.post(`/${paths.changes}`, {
    schema: { body: watermarks },
    ...signedIn(services, async (transaction, session, request) => {
      const { organisation } = session;
      if (!headerOf(request, 'mark')) await noteUnmarked(transaction, session);
      // `most` is taken out first, since what remains is handed on as watermarks.
      const { most, ...after } = request.body as Record<string, number>;
      const now = await passTimes(transaction, organisation, 1);
      return most
        ? nextChanges(transaction, organisation, after, now, most)
        : allChanges(transaction, organisation, after, now);
    }),
  });

  app.post(`/${paths.records}`, {
    schema: { body: keyLists },
    ...signedIn(services, async (transaction, session, request) => {
      const { organisation } = session;
      const answer: Content = {};
      // A key that is listed twice is read, counted and answered once. This must precede the size
      // check, which would otherwise count its record again and again.
      const asked = listsIn<string>(request.body, entityOfIdList).map(
        ([entity, keys]) => [entity, [...new Set(keys)]] as const,
      );
      // Comes before the reading, so that an answer that is too large is refused before its
      // records are loaded.
      await checkAnswer(transaction, organisation, asked);
      const show = await devicesShown(transaction, session);
      for (const [entity, keys] of asked) {
        answer[entity.entityName] = (await recordsByKey(transaction, organisation, entity, keys)).map(show);
      }
      return answer;
    }),
  });

  app.get(
    `/${paths.epochs}`,
    signedIn(services, async (transaction, { organisation }) => {
      const answer: Record<string, string> = {};
      for (const [kind, collection] of collections) {
        // Kinds without a collection name have nothing to be answered under and are passed over.
        if (collection) answer[collection] = String(await lastChange(transaction, organisation, kind));
      }
      return answer;
    }),
  );
}
