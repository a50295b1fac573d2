import type { FastifyInstance } from 'fastify';
import { entities, entityOfIdList, entityOfList, singletonCollections, type Entity } from '../protocol/entities.ts';
import { batch, paths } from '../protocol/wire.ts';
import { allChanges, nextChanges } from './changes.ts';
import { devicesShown } from './devices.ts';
import { signedIn, type Services } from './doors.ts';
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
import { checkRoom, storing } from './room.ts';

/** Every request waits for the one before it, so none may ask for much more than devices do. */
const mostItems = 10 * batch;

const listsOf = (names: readonly string[], items: object) => ({
  type: 'object',
  additionalProperties: false,
  properties: Object.fromEntries(names.map((name) => [name, { type: 'array', items, maxItems: mostItems }])),
});
export const recordLists = listsOf(
  entities.map((entity) => entity.entityName),
  // Many times the fields that any kind has.
  { type: 'object', maxProperties: 300 },
);
const keyNames = entities.map((entity) => entity.entityId);
const keyLists = listsOf(keyNames, { type: 'string' });
const deletions = {
  ...keyLists,
  properties: { ...keyLists.properties, times: listsOf(keyNames, { type: 'number' }) },
};
const watermarks = {
  type: 'object',
  properties: { most: { type: 'integer', minimum: 1, maximum: Number.MAX_SAFE_INTEGER } },
  additionalProperties: { type: 'number' },
};

const collections = [
  ...entities.map((entity) => [entity.store, entity.collection] as const),
  ...Object.entries(singletonCollections),
];

export function recordRoutes(app: FastifyInstance, services: Services): void {
  app.post(`/${paths.add}`, {
    schema: { body: recordLists },
    ...storing(services, async (transaction, session, request) => {
      const answer: Content = {};
      const joinsEdits = request.headers['edits'] === 'joined';
      const lists = Object.entries(request.body as Record<string, Content[]>).map(
        ([name, records]) => [entityOfList(name)!, records] as const,
      );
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
    schema: { body: deletions },
    ...signedIn(services, async (transaction, session, request) => {
      const { times, ...lists } = request.body as Record<string, string[]> & { times?: Record<string, number[]> };
      for (const [name, keys] of Object.entries(lists)) {
        const hasGrown = await deleteRecords(transaction, session, entityOfIdList(name)!, keys, times?.[name]);
        if (hasGrown) await checkRoom(services, transaction, session, request);
      }
      return lists;
    }),
  });

  app.post(`/${paths.changes}`, {
    schema: { body: watermarks },
    ...signedIn(services, async (transaction, { organisation }, request) => {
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
      const asked = Object.entries(request.body as Record<string, string[]>).map(
        ([name, keys]) => [entityOfIdList(name)!, [...new Set(keys)]] as const,
      );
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
        if (collection) answer[collection] = String(await lastChange(transaction, organisation, kind));
      }
      return answer;
    }),
  );
}
