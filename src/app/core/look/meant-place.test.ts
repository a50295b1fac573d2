import { expect, test } from 'vitest';
import { meantPlace } from './meant-place.ts';

const terms = ['No due date', 'On receipt', 'In 7 days', 'In 30 days', 'Custom day', 'Days of grace'];

test.each<[string, string, number, string | undefined]>([
  ['a word in the middle', '30', 0, 'In 30 days'],
  ['with what stands between the words', 'in 3', 2, 'In 30 days'],
  ['the beginning of a name before that of a later word', 'da', 0, 'Days of grace'],
  ['a letter goes on to the next one', 'i', 2, 'In 30 days'],
  ['again and again', 'ii', 3, 'In 7 days'],
  ['no other number', '33', 0, undefined],
  ['nothing inside of a word', 'ustom', 0, undefined],
])('typing finds a choice: %s', (_, typed, present, expected) => {
  expect(terms[meantPlace(terms, typed, present)]).toBe(expected);
});

test('the dot below a Hindi letter is no other letter, and names nothing alone', () => {
  const forms = ['फ़ॉर्म', 'फ़ोटो'];
  expect([meantPlace(forms, 'फ़', 0), meantPlace(forms, '़', 0)]).toEqual([0, -1]);
});

test('3 is no 30 where there is a 3, however often it is typed', () => {
  expect([0, 1].map((present) => meantPlace(['In 30 days', 'In 3 days'], '3', present))).toEqual([1, 1]);
});
