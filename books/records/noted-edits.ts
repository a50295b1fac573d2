import { entityOfList, type EntityStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { same } from '../core/json-text.ts';
import { NumberTaker } from '../core/settings/numbering.ts';
import { textFieldNames } from './documents/document-fields.ts';
import { changed, type Office, type Saving } from './office.ts';

/** Where people write what they want to remember, as forms and records name it. */
const notes = ['notes', 'note', 'narration', 'comment', 'description'];

/** What people write on a record: it says nothing about its money. */
const texts = new Set([...notes, ...textFieldNames, 'listItemCustomField']);

const isObject = (value: unknown): value is Row => !!value && typeof value === 'object';

/** A form as it is meant: a lone Enter is no note. */
export function withoutBlankNotes<Form>(form: Form): Form {
  if (Array.isArray(form)) return form.map(withoutBlankNotes) as Form;
  if (!isObject(form)) return form;
  const isBlank = ([field, value]: [string, unknown]) =>
    notes.includes(field) && typeof value === 'string' && !value.trim();
  return Object.fromEntries(
    Object.entries(form).map((entry) => [entry[0], isBlank(entry) ? '' : withoutBlankNotes(entry[1])]),
  ) as Form;
}

/** Whether two versions of a form say the same, whatever is written on them. */
export function sameBesideTexts(before: unknown, after: unknown): boolean {
  if (!isObject(before) || !isObject(after)) return (before ?? null) === (after ?? null);
  const fields = Object.keys({ ...before, ...after }).filter((field) => !texts.has(field));
  return fields.every((field) => sameBesideTexts(before[field], after[field]));
}

/** A record as it is stored, with the texts that differ between two others made of it. */
function withTexts<T>(stored: T, before: unknown, after: unknown): T {
  if (!isObject(stored) || !isObject(before) || !isObject(after)) return stored;
  if (Array.isArray(stored)) return stored.map((row, place) => withTexts(row, before[place], after[place])) as T;
  const edited = Object.entries(after).filter(([field, value]) =>
    texts.has(field) ? !same(before[field], value) : isObject(value) && isObject(stored[field]),
  );
  const changes = edited.map(([field, value]) => [
    field,
    texts.has(field) ? value : withTexts(stored[field], before[field], value),
  ]);
  return { ...stored, ...Object.fromEntries(changes) };
}

/**
 * Of an edit that changes texts alone: the figures of the record, of its voucher and of what settles it stay as whoever
 * wrote them has worked them out. `before` is what the same save makes of the form as it was.
 */
export function noted(store: EntityStore, before: Saving, after: Saving, office: Office): Saving {
  const [unchanged, edited] = [before, after].map(({ lists }) => lists(new NumberTaker({})) as Record<string, Row[]>);
  const lists = Object.entries(edited).map(([list, rows]) => {
    const { store: kind, key } = entityOfList(list)!;
    // The time of a save tells which payment belongs to it.
    const saved = kind === store || kind === 'payment' ? rows : [];
    const again = saved.flatMap((row) => {
      const stored = office.record(kind, row[key]);
      const before = unchanged[list].find((other) => other[key] === row[key]);
      return stored ? changed(withTexts(stored, before, row)) : [];
    });
    return [list, again];
  });
  return { lists: () => Object.fromEntries(lists), remove: {} };
}
