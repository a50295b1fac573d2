import type { SingletonStore } from '../../protocol/entities.ts';
import { paths } from '../../protocol/wire.ts';
import { furthest, goOnFrom, reachedIn, readNumbering, type ReachedNumbers } from '../core/settings/numbering.ts';
import { isDamaged, isWhole } from '../core/settings/settings.ts';
import { isUnsent, type Row } from '../../protocol/rows.ts';
import { isObject, joinChoices, withoutLost } from '../core/joining.ts';
import { readJson, same } from '../core/json-text.ts';

/** How the one row of a settings store travels. */
export interface Singleton {
  store: SingletonStore;
  pull: string;
  push: string;
  /** The field of both replies that holds the row. */
  reply: string;
  /** It is sent with the time of this device. */
  isTimed?: true;
}

export const singletons: readonly Singleton[] = [
  { store: 'setting', pull: paths.pullSettings, push: paths.addSettings, reply: 'settings', isTimed: true },
  {
    store: 'ecommSetting',
    pull: paths.pullStoreSettings,
    push: paths.addStoreSettings,
    reply: 'ecommSettings',
    isTimed: true,
  },
  { store: 'transactionNo', pull: paths.pullNumbering, push: paths.addNumbering, reply: 'settings' },
  { store: 'organization', pull: paths.pullOrganization, push: paths.addOrganization, reply: 'record' },
];

/** What travels with the user's choices but is none of them. */
const notChosen = new Set([
  '_uuid',
  'orgId',
  'syncFlag',
  'serverUpdatedTime',
  'deviceModifiedDate',
  'device_modified_on',
  'pushFlag',
  'recordVersion',
  'reached',
  'changes',
  'lost',
  'wholeUpTo',
]);
const choicesOf = (row: Row | undefined) =>
  row && Object.fromEntries(Object.entries(row).filter(([name]) => !notChosen.has(name)));

const wholeOf = (row: Row | undefined): Row | undefined =>
  row && Object.fromEntries(Object.entries(row).filter(isWhole));

/** A row with the other side's texts in the place of damaged ones. */
const mended = (row: Row, other: Row | undefined): Row =>
  Object.fromEntries(
    Object.entries(row).map(([name, value]) => [name, isWhole([name, value]) ? value : (other?.[name] ?? value)]),
  );

/** What some choices were on the server, and what they became there. */
interface Change {
  at: number;
  was: Row;
  is: Row;
}
/** In characters: what can be made again, should the server lose it. It is written with every answer of the server. */
const mostChanges = 20_000;

/** The choices that are others in the `other` row. Numbers count on by themselves. */
const apartFrom = (row: Row, other: Row): Row =>
  Object.fromEntries(
    Object.entries(row).flatMap(([name, value]) => {
      if (name.endsWith('FormatNo') || same(value, other[name])) return [];
      const [parts, others] = [value, other[name]].map((one) => readJson(one));
      if (!isObject(parts) || !isObject(others)) return [[name, value]];
      const apart = apartFrom(parts, others);
      return Object.keys(apart).length ? [[name, parts === value ? apart : JSON.stringify(apart)]] : [];
    }),
  );

/** The server's row with what has changed since it was told first, as far back as anybody puts a server. */
export function withChanges(now: Row, known: Row | undefined): Row {
  const [was, is] = [known ?? now, now].map((row) => choicesOf(wholeOf(row))!);
  const change = { at: now.serverUpdatedTime, was: apartFrom(was, is), is: apartFrom(is, was) };
  const isNew = !known || Object.keys(change.is).length > 0;
  const changes = [...(known?.['changes'] ?? []), ...(isNew ? [change] : [])];
  while (JSON.stringify(changes).length > mostChanges) changes.shift();
  return { ...now, changes };
}

/**
 * The server's row after an earlier copy has taken its place: what was `lost` is made once more of what is there, except
 * where others have chosen anew. What another device has made of it says up to which time of before nothing is missing. It
 * is the same row when there is nothing to be made.
 */
export function withLost(told: Row, known: Row | undefined): Row {
  const { changes = [], lost = { after: Infinity, upTo: 0 }, wholeUpTo = 0 } = known ?? {};
  const since = Math.max(lost.after, told['wholeUpTo'] ?? 0);
  if (since >= lost.upTo) return told;
  const [choices, all] = [told, wholeOf(known)].map((row) => choicesOf(row)!);
  const isWhole = changes[0]?.at <= lost.after;
  // Of what came before these changes nobody knows more than what is missing there.
  const earlier = isWhole ? [] : [{ was: withoutLost(all, choices), is: all }];
  const made = (changes as Change[]).filter(({ at }) => at > since && at <= lost.upTo);
  const there = [...earlier, ...made].reduce((row, { was, is }) => joinChoices(was, is, row, false), choices);
  if (same(there, choices)) return told;
  return { ...told, ...there, ...(isWhole && { wholeUpTo: Math.max(since, wholeUpTo) }) };
}

/**
 * The row after the server has told its own: level with it, or still to be sent where something
 * was changed here. `known` is the server's row as it was told before.
 */
export function joinRows(known: Row | undefined, stored: Row | undefined, told: Row): Row {
  const ours = wholeOf(stored);
  const theirs = mended(told, ours);
  const base = choicesOf(ours && isUnsent(ours) ? known : ours);
  const choices = joinChoices(base, choicesOf(ours), choicesOf(theirs)) as Row;
  const isNumbering = choices['formatNameSettings'] && !isDamaged(choices);
  const joined = { ...told, ...choices, ...(isNumbering && countOn(choices, ours, theirs)) };
  const isLevel = same(choicesOf(joined), choicesOf(told)) && !(isNumbering && isFurther(joined['reached'], told));
  return { ...joined, syncFlag: isLevel ? 3 : 1 };
}

/** Whether some prefix has reached a number here that the server does not know of. */
function isFurther(reached: ReachedNumbers, told: Row): boolean {
  const there = isDamaged(told) ? furthest(told['reached']) : reachedIn(told);
  return Object.entries(reached).some(([place, next]) => next > (there[place] ?? 1));
}

/** No next number may fall behind one that was given here, or it would be given twice. */
function countOn(joined: Row, ours: Row | undefined, theirs: Row): Row {
  const numbering = readNumbering(joined['formatNameSettings']);
  const reached = furthest(reachedIn(ours), reachedIn(theirs));
  const goingOn = goOnFrom(numbering, reached);
  const isAhead = Object.entries(goingOn).some(([name, value]) => String(value) !== String(numbering[name]));
  return { reached, ...(isAhead && { formatNameSettings: JSON.stringify(goingOn) }) };
}
