import type { SingletonStore } from '../../../protocol/entities.ts';
import { paths } from '../../../protocol/wire.ts';
import type { FormatNameSettings } from '../core/numbering.ts';
import { isUnsent, type Row } from './database.ts';
import { merge, same } from './merge.ts';

/** How the one row of a settings store travels. */
export interface Singleton {
  store: SingletonStore;
  pull: string;
  push: string;
  /** The field of both replies that holds the row. */
  reply: string;
}

export const singletons: readonly Singleton[] = [
  { store: 'setting', pull: paths.pullSettings, push: paths.addSettings, reply: 'settings' },
  { store: 'ecommSetting', pull: paths.pullStoreSettings, push: paths.addStoreSettings, reply: 'ecommSettings' },
  { store: 'transactionNo', pull: paths.pullNumbering, push: paths.addNumbering, reply: 'settings' },
  { store: 'organization', pull: paths.pullOrganization, push: paths.addOrganization, reply: 'record' },
];

/** What travels with the user's choices but is none of them. */
const marks = new Set([
  '_uuid',
  'orgId',
  'syncFlag',
  'serverUpdatedTime',
  'deviceModifiedDate',
  'device_modified_on',
  'pushFlag',
  'recordVersion',
  'reached',
]);
const choicesOf = (row: Row | undefined) =>
  row && Object.fromEntries(Object.entries(row).filter(([name]) => !marks.has(name)));

/**
 * The row after the server has told its own: level with it, or still to be sent where something
 * was changed here. `known` is the server's row as it was told before.
 */
export function joinRows(known: Row | undefined, ours: Row | undefined, theirs: Row): Row {
  const choices = merge(choicesOf(ours && isUnsent(ours) ? known : ours), choicesOf(ours), choicesOf(theirs)) as Row;
  if (ours?.['formatNameSettings'] && choices['formatNameSettings']) {
    choices['formatNameSettings'] = countOn(choices, [ours, theirs]);
  }
  const level = same(choices, choicesOf(theirs));
  return { ...theirs, ...choices, syncFlag: level ? 3 : 1 };
}

/** No next number ever falls while its prefix stays, or it would be given twice. */
function countOn(joined: Row, sides: Row[]): string {
  const [numbering, ...reached]: FormatNameSettings[] = [joined, ...sides].map((row) =>
    JSON.parse(row['formatNameSettings']),
  );
  for (const counter of Object.keys(numbering).filter((name) => name.endsWith('FormatNo'))) {
    const prefix = counter.replace(/No$/, 'Name');
    const counts = reached
      .filter((side) => side[prefix] === numbering[prefix])
      .map((side) => Number(side[counter]) || 1);
    numbering[counter] = Math.max(...counts, 1);
  }
  return JSON.stringify(numbering);
}
