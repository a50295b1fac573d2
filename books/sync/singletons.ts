import type { SingletonStore } from '../../protocol/entities.ts';
import { paths } from '../../protocol/wire.ts';
import { furthest, goOnFrom, reachedIn, readNumbering, type ReachedNumbers } from '../core/settings/numbering.ts';
import { isDamaged, isWhole } from '../core/settings/settings.ts';
import { isUnsent, type Row } from '../../protocol/rows.ts';
import { joinChoices, withoutLost } from '../core/joining.ts';
import { same } from '../core/json-text.ts';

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
  'hasLost',
  'wasSent',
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

/**
 * The row after the server has told its own: level with it, or still to be sent where something
 * was changed here. `known` is the server's row as it was told before.
 */
export function joinRows(known: Row | undefined, stored: Row | undefined, told: Row): Row {
  const ours = wholeOf(stored);
  const theirs = mended(told, ours);
  const before = choicesOf(ours && isUnsent(ours) ? known : ours);
  const base = known?.['hasLost'] ? withoutLost(before, choicesOf(theirs)) : before;
  // What the server had taken from here already is older than what was chosen there since.
  const sent = choicesOf(wholeOf(known?.['wasSent']));
  const there = sent ? joinChoices(base, sent, choicesOf(theirs), false) : choicesOf(theirs);
  const choices = joinChoices(sent ?? base, choicesOf(ours), there) as Row;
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
