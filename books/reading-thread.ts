/** Answers questions that take their time, from the file as it is, beside whoever writes it. */
import { parentPort, workerData } from 'node:worker_threads';
import { Lists } from './lists/lists.ts';
import type { ReadingOrder, ReadingReply } from './reading.ts';
import type { ReportQuestion } from './reports/report.ts';
import { reportNamed } from './reports/reports.ts';
import { Reader } from './store/reader.ts';

const reader = new Reader(workerData as string);
const lists = new Lists(reader);
const tell = (reply: ReadingReply) => parentPort!.postMessage(reply);
reader.onDamage = () => tell({ isDamaged: true });

const questions: Record<string, (asked: never) => unknown> = {
  rows: (asked: Parameters<Lists['rows']>[0]) => lists.rows(asked),
  keys: (asked: Parameters<Lists['keys']>[0]) => lists.keys(asked),
  getReady: (asked: Parameters<Lists['getReady']>[0]) => lists.getReady(asked),
  report: ({ report, ...question }: ReportQuestion & { report: string }) => reportNamed(report).make(reader, question),
  recordedDays: () => reader.recordedDays(),
};

parentPort!.on('message', (order: ReadingOrder) => {
  if ('touched' in order) {
    reader.refresh(order.accounts);
    if (order.hasSettings) lists.forget();
    else lists.follow(new Set(order.touched), new Set(order.accounts));
    return;
  }
  const { id, name, asked } = order;
  try {
    tell({ id, text: JSON.stringify(questions[name](asked as never)) ?? 'null' });
  } catch (error) {
    console.error(`${name}:`, error);
    tell({ id, error: String(error) });
  }
});
