import type { Row } from '../../../protocol/rows.ts';
import { stampOf } from '../../core/days/days.ts';

/** What was found on a shelf, and when: as the clock beside it showed it, so that every device knows on which day. */
export function countedNow(qty: number): { counted: number; countedAt: string } {
  const now = Date.now();
  const ahead = -new Date(now).getTimezoneOffset();
  const shown = new Date(now + ahead * 60_000).toISOString().slice(0, -1);
  const [hours, minutes] = [Math.abs(ahead) / 60, Math.abs(ahead) % 60].map((part) =>
    String(part | 0).padStart(2, '0'),
  );
  return { counted: qty, countedAt: `${shown}${ahead < 0 ? '-' : '+'}${hours}:${minutes}` };
}

/**
 * Between which moments documents of a count's day were made after it. Nothing when it was made on another day: then it
 * holds for the end of its own.
 */
export function afterCount({ countedAt, createdDate }: Row): [from: number, to: number] | null {
  const [day, zone] = [String(countedAt).slice(0, 10), String(countedAt).slice(-6)];
  return stampOf(day) === createdDate ? [Date.parse(countedAt), Date.parse(`${day}T24:00${zone}`)] : null;
}

/** Whether nobody has changed a count: its stock follows the day by itself. */
export const isSameCount = (before: Row | undefined, after: Row): boolean =>
  !!before && ['uniqueKeyProductEntity', 'createdDate', 'countedAt'].every((name) => before[name] === after[name]);
