/*
 * Checks the places `byName` answers one by one against a full stable sort of the same rows.
 */
import { expect, test } from 'vitest';
import { seededRandom } from '../records/testing.ts';
import { byName } from './by-name.ts';

test('wherever somebody looks first, thousands of names are in order, and equal ones as they came', () => {
  const random = seededRandom(8);
  const rows = Array.from({ length: 5000 }, (_, key) => ({ key, name: `Party ${Math.floor(random() * 3000)}` }));
  const { compare } = new Intl.Collator(undefined, { numeric: true });
  const inOrder = rows.toSorted((one, other) => compare(one.name, other.name));
  const at = byName(rows, ({ name }) => name);
  // The last place is asked first, while nothing is in order; `toBe` wants the very same row.
  for (const place of [4999, 0, 2500, ...rows.keys()]) expect(at(place)).toBe(inOrder[place]);
});
