import { expect, test, vi } from 'vitest';
import { KnownAnswers } from './known-answers.ts';

test('whoever comes back to the dashboard waits for nothing but what has changed meanwhile', async () => {
  const answers = new KnownAnswers();
  const ask = vi.fn((question: string) => Promise.resolve({ answer: question, reads: [question] }));
  const look = (...questions: string[]) =>
    Promise.all(questions.map((question) => answers.find(question, () => ask(question))));
  const dashboard = ['sales', 'profit', 'owed', 'due', 'stock', 'orders', 'early', 'doubles', 'refused', 'store'];
  await look(...dashboard);
  await look('a list', 'the same, searched', 'a report');
  ask.mockClear();
  answers.forget(['stock']);
  await look(...dashboard);
  expect(ask.mock.calls).toEqual([['stock']]);
});

test('what somebody takes along of a long list does not stay in memory', async () => {
  const answers = new KnownAnswers();
  const ask = vi.fn((count: number) => Promise.resolve({ answer: { rows: Array(count).fill(0) }, reads: [] }));
  for (const count of [40, 50_000, 40, 50_000]) await answers.find(String(count), () => ask(count));
  expect(ask.mock.calls).toEqual([[40], [50_000], [50_000]]);
});
