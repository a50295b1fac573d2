/** Answers questions that take their time, from the file as it is, beside whoever writes it. */
import { setImmediate as breathe } from 'node:timers/promises';
import { parentPort, workerData } from 'node:worker_threads';
import { AccountLists } from './lists/account-lists.ts';
import { Lists } from './lists/lists.ts';
import type { ReadingOrder, ReadingPart, ReadingQuestion, ReadingReply } from './reading.ts';
import { watched } from './records/watched-source.ts';
import { PreparedReport } from './reports/prepared-report.ts';
import { questions, type Sources } from './reports/questions.ts';
import { reportNamed } from './reports/reports.ts';
import { Reader } from './store/reader.ts';

const { path, isQuick, isForWhole } = workerData as ReadingPart;
const reader = new Reader(path);
/** The question that is being answered, and what the answer is made of. */
let present = 0;
let reads = new Set<string>();
const read = (what: string) => void reads.add(what);
const lists = new Lists(reader, read);
const books = watched(reader, read);
const accounts = new AccountLists(reader);
const report = new PreparedReport(reader, read, reportNamed, (share) => tell({ id: present, share }));
const sources: Sources = { books, lists, accounts, report, read };
const tell = (reply: ReadingReply) => parentPort!.postMessage(reply);
reader.onDamage = () => tell({ isDamaged: true });

/** What takes its time is worked out before anybody asks, as soon as nobody waits for something else. */
let pause: ReturnType<typeof setTimeout>;
const quiet = 300;

async function inSteps<Answer>(steps: Generator<void, Answer>): Promise<Answer> {
  for (;;) {
    const { done, value } = reader.atOnce(() => steps.next());
    if (done) return value;
    await breathe();
  }
}

async function makeAhead(): Promise<void> {
  try {
    if (isQuick && (await inSteps(lists.workAhead()))) workAhead();
    if (!isQuick && reader.office.settings.inventoryEnable) reader.atOnce(() => reader.stockHistory.getReady());
  } catch (error) {
    console.error(error);
  }
}

function workAhead(): void {
  clearTimeout(pause);
  pause = setTimeout(() => void makeAhead(), quiet);
}

async function answer({ id, name, asked }: ReadingQuestion): Promise<void> {
  try {
    if (isQuick) await inSteps(lists.preparing(name, asked as never));
    [present, reads] = [id, new Set()];
    const answer = reader.atOnce(() => questions[name](sources, asked as never));
    tell({ id, text: `{"answer":${JSON.stringify(answer) ?? 'null'},"reads":${JSON.stringify([...reads])}}` });
  } catch (error) {
    console.error(`${name}:`, error);
    tell({ id, error: String(error) });
  }
  if (!isForWhole) return workAhead();
  // Nobody asks for the same again soon, and it takes up much room.
  report.forget();
}

function follow({ touched, accounts: changed, hasSettings }: Exclude<ReadingOrder, ReadingQuestion>): void {
  reader.refresh(changed, isQuick ? undefined : touched);
  accounts.forget();
  report.forget();
  if (hasSettings) lists.followSettings();
  lists.follow(new Set(touched), new Set(changed));
}

/** What was saved while one was worked out is heard of before the next: what is remembered of the books goes with it. */
let others = Promise.resolve();

parentPort!.on('message', (order: ReadingOrder) => {
  // Months may be closed meanwhile: what has moved in them would be missing.
  if ('touched' in order) return reader.atOnce(() => follow(order));
  if (isQuick) void answer(order);
  else others = others.then(() => breathe()).then(() => answer(order));
});
