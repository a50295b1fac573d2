import { expect, test } from 'vitest';
import { choiceFinder } from './choices.ts';

const find = choiceFinder(
  [
    { name: 'Harbour Cafe', note: 'Bristol' },
    { name: 'The Green Cafe' },
    { name: 'Café Lumière', note: 'Lyon' },
    { name: 'Decafé' },
    { name: 'Joanne Bryan' },
    { name: 'Gloss black 2.5L' },
    { name: 'की दुकान' },
    { name: 'कला केंद्र' },
    { name: 'फरीदा स्टोर' },
    { name: 'फ़रीदा स्टोर' },
    { name: 'चाँद ज्वेलर्स' },
  ].map((choice, place) => ({ key: String(place), ...choice })),
);

test.each([
  ['cafe', ['Café Lumière', 'Harbour Cafe', 'The Green Cafe', 'Decafé']],
  ['LUMIERE', ['Café Lumière']],
  ['bristol har', ['Harbour Cafe']],
  ['की', ['की दुकान']],
  ['फरीदा', ['फरीदा स्टोर', 'फ़रीदा स्टोर']],
  ['फ़रीदा स्टोर', ['फ़रीदा स्टोर', 'फरीदा स्टोर']],
  ['चांद', ['चाँद ज्वेलर्स']],
  ['nobody', []],
  ['bry jo', ['Joanne Bryan']],
  ['Ann Ryan', []],
  ['Gloss black 5L', []],
])('"%s" finds the nearest names first', (term, names) => {
  expect(find(term, 9).found.map(({ name }) => name)).toEqual(names);
});

test('shows a few and tells how many there are', () => {
  expect(find('cafe', 2)).toMatchObject({ found: { length: 2 }, total: 4 });
  expect(find('', 2)).toMatchObject({ found: { length: 2 }, total: 11 });
});
