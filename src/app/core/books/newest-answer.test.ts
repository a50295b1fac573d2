import { expect, test } from 'vitest';
import { newestAnswer } from './newest-answer.ts';

test('a list follows while others save faster than it is answered, and shows nothing that is wanted no more', async () => {
  const taken: string[] = [];
  const waiting: (() => void)[] = [];
  const ask = newestAnswer(
    ({ term }: { term: string }) => new Promise<string>((resolve) => waiting.push(() => resolve(term))),
    (answer) => taken.push(answer),
  );
  const answered = () => {
    waiting.shift()!();
    return new Promise((resolve) => setTimeout(resolve));
  };
  ask({ term: 'harb' });
  ask({ term: 'harb' });
  await answered();
  expect(taken).toEqual(['harb']);
  ask({ term: 'harbour' });
  await answered();
  await answered();
  expect(taken).toEqual(['harb', 'harbour']);
});
