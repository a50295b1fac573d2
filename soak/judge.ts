import { entities } from '../protocol/entities.ts';
import type { ReturnedRecord } from '../protocol/wire.ts';
import { isUnsent, type Row } from '../protocol/rows.ts';
import { readable } from '../books/core/row-shapes.ts';
import type { Device } from './device.ts';

/** Compares what matters of a record: not its marks, and in any order. */
const textOf = ({ syncFlag, uniqueKey, ...record }: Row) =>
  JSON.stringify(Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1)));

/** Every way in which the books fell apart, in words. Nothing when all is well. */
export function judge(
  devices: Device[],
  server: Map<string, ReturnedRecord>,
  arrivals: ReadonlyMap<string, number>,
): string[] {
  return [
    ...devices.flatMap((device) => differences(device, server)),
    ...devices.flatMap((device) => unheard(device, arrivals)),
    ...overtaken(devices, server, arrivals),
    ...settingsLost(devices),
    ...(new Set(devices.map(balancesAt)).size > 1 ? ['the devices have different balances'] : []),
    ...devices.flatMap(repeatedNumbers),
  ];
}

function differences({ name, books }: Device, server: Map<string, ReturnedRecord>): string[] {
  const faults: string[] = [];
  const here = new Set<string>();
  for (const { store, key } of entities) {
    for (const row of books.rows(store)) {
      const place = `${store} ${row[key]}`;
      const there = server.get(place);
      if (here.has(place)) faults.push(`${name} has ${place} twice`);
      here.add(place);
      if (isUnsent(row)) faults.push(`${name} still has to send ${place}`);
      if (!there) faults.push(`${name} has ${place}, the server does not`);
      else if (textOf(readable(store, there)) !== textOf(row))
        faults.push(`${name} has another ${place} than the server`);
    }
  }
  for (const place of server.keys()) if (!here.has(place)) faults.push(`${name} lacks ${place}`);
  const facts = books.facts.dump();
  books.facts.makeAnew();
  if (facts.join('\n') !== books.facts.dump().join('\n')) faults.push(`${name}'s facts do not follow its records`);
  if (books.rows('deleteRecord').length) faults.push(`${name} still has to tell of deletions`);
  return faults;
}

const balancesAt = ({ books }: Device) => JSON.stringify([...books.facts.sums()].sort());

/** What a user did last to a record must have reached the server, whatever became of it there. */
function unheard({ name, last }: Device, arrivals: ReadonlyMap<string, number>): string[] {
  const deletions = new Set([...arrivals.keys()].map((what) => what.split(' deleted ')[0]));
  return [...last]
    .filter(([key]) => !key.startsWith('setting '))
    .filter(([key, what]) => (what === 'deleted' ? !deletions.has(key) : !arrivals.has(what)))
    .map(([key, what]) => `${name}'s last change of ${key} (${what}) never reached the server`);
}

/** Of everything that was done to a record, the server must hold what reached it last. */
function overtaken(
  devices: Device[],
  server: Map<string, ReturnedRecord>,
  arrivals: ReadonlyMap<string, number>,
): string[] {
  const latest = new Map<string, { what: string; place: number }>();
  const keys = new Map(devices.flatMap(({ edits }) => edits.map(({ id, key }) => [id, key])));
  for (const [what, place] of arrivals) {
    const [deleted, moment] = what.split(' deleted ');
    const key = moment ? deleted : keys.get(what);
    if (key) latest.set(key, { what: moment ? 'deleted' : what, place });
  }
  const standing = new Map([...server.values()].map((record) => [record.uniqueKey, String(record['edit'])]));
  return [...latest]
    .filter(([key, { what }]) => (standing.get(key) ?? 'deleted') !== what)
    .map(([key, { what }]) => `the server has ${standing.get(key) ?? 'no'} ${key}, but ${what} came later`);
}

/** All devices hold the same settings, and no choice fell back to one that it had replaced. */
function settingsLost(devices: Device[]): string[] {
  const texts = devices.map(({ books }) =>
    JSON.stringify([
      books.singleton('setting')?.['deviceSettings'],
      books.singleton('transactionNo')?.['formatNameSettings'],
    ]),
  );
  const settings = JSON.parse(devices[0].books.singleton('setting')!['deviceSettings']);
  const replaced = new Map(devices.flatMap(({ edits }) => edits.map(({ key, on, id }) => [`${key} ${on}`, id])));
  const names = new Set(
    devices.flatMap(({ edits }) => edits.map(({ key }) => key)).filter((key) => /^setting /.test(key)),
  );
  return [
    ...(new Set(texts).size > 1 ? ['the devices have different settings'] : []),
    ...[...names]
      .filter((name) => replaced.has(`${name} ${settings[name.slice('setting '.length)]}`))
      .map((name) => `${name} fell back behind ${replaced.get(`${name} ${settings[name.slice('setting '.length)]}`)}`),
  ];
}

function repeatedNumbers({ name, numbers }: Device): string[] {
  const seen = new Set<string>();
  return numbers
    .filter((number) => seen.has(number) || !seen.add(number))
    .map((number) => `${name} gave ${number} twice`);
}
