import type { FastifyInstance } from 'fastify';
import type { SingletonStore } from '../protocol/entities.ts';
import { latestOf } from '../books/core/settings/numbering.ts';
import { paths } from '../protocol/wire.ts';
import { headerOf, signedIn, type Services } from './doors.ts';
import { isTooIntricate } from './intricate.ts';
import { singleton, store, takeTimes, type Content } from './records.ts';
import { tooLarge, wrongRequest } from './refusal.ts';
import { storing } from './free-space.ts';

/**
 * The highest next number that any device reached, by series and prefix. Two devices that count
 * apart, or one that comes back with an old prefix, can then never make a counter fall.
 */
type Reached = Record<string, number>;

function advance(reached: Reached, series: string, prefix: unknown, next: unknown, known = reached): number {
  const place = `${series} ${prefix ?? ''}`;
  // A device that has not heard that a series was set back still counts where it was.
  const counted = latestOf(place, known);
  reached[counted] = Math.max(Number(next) || 0, reached[counted] ?? 0);
  return reached[latestOf(place, reached)];
}

/** Many times the fields that any of these records has, and in bytes many times its length. */
const mostFields = 300;
const longest = 1_000_000;

function numberingOf(text: unknown): Content {
  try {
    const numbering = isTooIntricate(String(text)) ? null : JSON.parse(String(text));
    const isObject = numbering && typeof numbering === 'object' && !Array.isArray(numbering);
    if (isObject && Object.keys(numbering).length <= mostFields) return numbering;
  } catch {
    // Refused below, like everything else that is no numbering.
  }
  throw wrongRequest('The numbering settings cannot be read.');
}

function mergeNumbering(standing: Content, sent: Content): Content {
  const reached = { ...(standing['reached'] as Reached) };
  const known = (sent['reached'] ?? {}) as Reached;
  for (const [place, next] of Object.entries(known)) {
    reached[place] = Math.max(Number(next) || 0, reached[place] ?? 0);
  }
  const numbering = numberingOf(sent['formatNameSettings']);
  if (standing['formatNameSettings']) {
    for (const [name, value] of Object.entries(numberingOf(standing['formatNameSettings']))) numbering[name] ??= value;
  }
  for (const name of Object.keys(numbering).filter((key) => key.endsWith('FormatNo'))) {
    const prefix = numbering[name.replace(/No$/, 'Name')];
    numbering[name] = advance(reached, name, prefix, numbering[name], known);
  }
  return { ...sent, formatNameSettings: JSON.stringify(numbering), reached };
}

export function mergeStoreSettings(standing: Content, sent: Content): Content {
  const reached = { ...(standing['reached'] as Reached) };
  const merged = { ...standing, ...sent };
  merged['transactionNumber'] = advance(reached, 'order', merged['ecomSaleOrderPrefix'], merged['transactionNumber']);
  return { ...merged, reached };
}

export const keepTheRest = (standing: Content, sent: Content): Content => ({ ...standing, ...sent });

/** What a device says of its store's name and switch is what it has heard, or an attempt to take another one's. */
const mergeOrganisation = (standing: Content, sent: Content): Content => ({
  ...standing,
  ...sent,
  storeName: standing['storeName'] ?? '',
  enableDisableOnlineStoreApp: standing['enableDisableOnlineStoreApp'] ?? 0,
  lockStoreName: standing['lockStoreName'] ?? 0,
});

interface SingletonKind {
  store: SingletonStore;
  push: string;
  pull: string;
  /** The field of both replies that holds the record. */
  reply: string;
  /** The field that names the organisation. */
  owner: 'orgId' | 'id';
  /** What the texts and numbers of a push must be. */
  fields: Readonly<Record<string, readonly string[]>>;
  /** How what was sent joins what stands. What a device leaves out stays as it is. */
  merge: (standing: Content, sent: Content) => Content;
}

const text = ['string', 'null'];

/** The records that an organisation has once. */
const kinds: readonly SingletonKind[] = [
  {
    store: 'setting',
    push: paths.addSettings,
    pull: paths.pullSettings,
    reply: 'settings',
    owner: 'orgId',
    fields: { deviceSettings: text, webSettings: text },
    merge: keepTheRest,
  },
  {
    store: 'transactionNo',
    push: paths.addNumbering,
    pull: paths.pullNumbering,
    reply: 'settings',
    owner: 'orgId',
    fields: { formatNameSettings: ['string'] },
    merge: mergeNumbering,
  },
  {
    store: 'organization',
    push: paths.addOrganization,
    pull: paths.pullOrganization,
    reply: 'record',
    owner: 'id',
    fields: { org: ['object'] },
    merge: mergeOrganisation,
  },
  {
    store: 'ecommSetting',
    push: paths.addStoreSettings,
    pull: paths.pullStoreSettings,
    reply: 'ecommSettings',
    owner: 'orgId',
    fields: { siteSettings: text, transactionNumber: ['number', 'string'], ecomSaleOrderPrefix: text },
    merge: mergeStoreSettings,
  },
];

export function singletonRoutes(app: FastifyInstance, services: Services): void {
  for (const kind of kinds) {
    app.get(
      `/${kind.pull}`,
      signedIn(services, async (transaction, { organisation }, request) => {
        const after = Number(headerOf(request, 'lastEpoch')) || 0;
        return { [kind.reply]: await singleton(transaction, organisation, kind.store, after) };
      }),
    );

    const properties = Object.fromEntries(Object.entries(kind.fields).map(([name, type]) => [name, { type }]));
    app.post(`/${kind.push}`, {
      schema: { body: { type: 'object', properties, required: 'org' in properties ? ['org'] : [] } },
      ...storing(services, async (transaction, session, request) => {
        const body = request.body as Content;
        const sent = (body['org'] ?? body) as Content;
        if (Object.keys(sent).length > mostFields) throw wrongRequest('These are too many fields.');
        const owner = sent[kind.owner] || session.organisation;
        if (Number(owner) !== session.organisation) throw wrongRequest('This belongs to another organisation.');
        const time = await takeTimes(transaction, session, 1);
        const { _uuid, syncFlag, ...content } = { ...sent, [kind.owner]: owner };
        const known = Number(headerOf(request, 'lastEpoch') || Infinity);
        const stored = await store(transaction, session, kind.store, kind.store, content, time, kind.merge, known);
        // What was left out stays, so that it would grow with every new field.
        if (stored && Buffer.byteLength(JSON.stringify(stored)) > longest) throw tooLarge();
        if (stored) return { [kind.reply]: stored };
        return { [kind.reply]: await singleton(transaction, session.organisation, kind.store), outdated: true };
      }),
    });
  }

  app.post(`/${paths.tillMode}`, {
    schema: { body: { type: 'object', required: ['posStatus'], properties: { posStatus: { enum: [0, 1] } } } },
    ...storing(services, async (transaction, session, request) => {
      const { posStatus } = request.body as { posStatus: 0 | 1 };
      const time = await takeTimes(transaction, session, 1);
      const sent = { id: session.organisation, posStatus };
      // Each time it is meant anew: another device may have said otherwise.
      const text = `till ${time}`;
      await store(transaction, session, 'organization', 'organization', sent, time, keepTheRest, Infinity, text);
    }),
  });
}
