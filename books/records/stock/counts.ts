import type { Row } from '../../../protocol/rows.ts';
import { stampOf } from '../../core/days/days.ts';

interface Counted {
  counted: number;
  /** With the time zone in which it was counted, so that every device knows on which day that was. */
  countedAt: string;
}

/** `zone` is the difference from universal time, such as "+05:30". */
function countedIn(zone: string, counted: number, at: number): Counted {
  const difference = -Date.parse(`1970-01-01T00:00${zone}`);
  return { counted, countedAt: new Date(at + difference).toISOString().slice(0, -1) + zone };
}

export function countedNow(counted: number): Counted {
  const ahead = -new Date().getTimezoneOffset();
  const parts = [Math.abs(ahead) / 60, Math.abs(ahead) % 60].map((part) => String(part | 0).padStart(2, '0'));
  return countedIn(`${ahead < 0 ? '-' : '+'}${parts.join(':')}`, counted, Date.now());
}

/**
 * Between which moments documents of a count's day were made after it. Nothing when it was made on another day: then it
 * holds for the end of its own.
 */
export function afterCount({ countedAt, createdDate }: Row): [from: number, to: number] | null {
  const [day, zone] = [String(countedAt).slice(0, 10), String(countedAt).slice(-6)];
  return stampOf(day) === createdDate ? [Date.parse(countedAt), Date.parse(`${day}T24:00${zone}`)] : null;
}

/**
 * Phones and earlier versions correct a count by changing only `physicalStock`. Returns the count with that quantity, as
 * counted at the time of their edit; null if something else has changed it. All devices come to the same.
 */
export function recounted(before: Row, after: Row): Row | null {
  const { countedAt } = before;
  const { physicalStock, device_modified_on: at } = after;
  const isSame = (name: string) => (before[name] ?? '') === (after[name] ?? '');
  // Records of other programs may hold anything here.
  if (!Number.isFinite(Date.parse(countedAt) + at) || isSame('physicalStock') || isSame('device_modified_on'))
    return null;
  const isOnlyQuantity =
    (!after['countedAt'] || isSame('countedAt')) &&
    ['createdDate', 'comment', 'uniqueKeyProductEntity'].every((name) => isSame(name));
  return isOnlyQuantity ? { ...after, ...countedIn(countedAt.slice(-6), physicalStock, at) } : null;
}

/** Whether a count was only adjusted to the sales and purchases of its day. */
export const isSameCount = (before: Row | undefined, after: Row): boolean =>
  !!before &&
  !recounted(before, after) &&
  ['uniqueKeyProductEntity', 'createdDate', 'countedAt'].every((name) => before[name] === after[name]);
