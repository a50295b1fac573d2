import { expect, test } from 'vitest';
import { moveCategory, putGroup, stepGroup, withoutCategory, type Categories } from './arranging.ts';

const category = (key: string, ...groups: string[]) => ({ key, name: key, isOwn: true, groups });
const categories = [category('A', 'a', 'b'), category('B'), category('C', 'c')];
const shown = (all: Categories) => all.map(({ key, groups }) => key + groups.join('')).join(' ');

test.each([
  ['down one place', stepGroup(categories, 'a', 1), 'Aba B Cc'],
  ['into the next category', stepGroup(categories, 'b', 1), 'Aa Bb Cc'],
  ['to the end of the one before', stepGroup(stepGroup(categories, 'c', -1), 'c', -1), 'Aabc B C'],
  ['nowhere beyond the last one', stepGroup(categories, 'c', 1), 'Aab B Cc'],
  ['where it is dropped', putGroup(categories, 'c', 'A', 1), 'Aacb B C'],
  ['a category up', moveCategory(categories, 'C', -2), 'Cc Aab B'],
  ['no category above the first', moveCategory(categories, 'A', -1), 'Aab B Cc'],
  ['home, when its category goes', withoutCategory(categories, 'A', () => 'C'), 'B Ccab'],
])('%s', (_, now, expected) => {
  expect(shown(now)).toBe(expected);
});
