import { anything, isAffected } from '../../../../books/records/touched.ts';

interface Known {
  answer: Promise<unknown>;
  /** Of what it was made; unknown until it is there. */
  reads: ReadonlySet<string> | null;
}

/** So many answers are kept for whoever comes back to a screen: the dashboard and the bell alone ask ten questions. */
const mostKept = 24;
/** What is taken along has tens of thousands of rows: a few such answers would fill a window's memory. */
const mostRows = 2000;
const isHuge = (answer: unknown): boolean =>
  ((answer as { rows?: readonly unknown[] } | null)?.rows?.length ?? 0) > mostRows;

/** The same question has the same answer, until something changes of which the answer was made. */
export class KnownAnswers {
  private readonly answers = new Map<string, Known>();

  find<Answer>(question: string, ask: () => Promise<{ answer: Answer; reads: readonly string[] }>): Promise<Answer> {
    const known = this.answers.get(question) ?? this.asked(question, ask);
    this.answers.delete(question);
    this.answers.set(question, known);
    if (this.answers.size > mostKept) this.answers.delete(this.answers.keys().next().value!);
    return known.answer as Promise<Answer>;
  }

  private asked<Answer>(question: string, ask: () => Promise<{ answer: Answer; reads: readonly string[] }>): Known {
    const known: Known = { answer: Promise.resolve(), reads: null };
    const drop = () => void (this.answers.get(question) === known && this.answers.delete(question));
    known.answer = ask().then(
      ({ answer, reads }) => {
        known.reads = new Set(reads);
        if (isHuge(answer)) drop();
        return answer;
      },
      (error) => {
        drop();
        throw error;
      },
    );
    return known;
  }

  /** What is still being answered may be of either state. */
  forget(touched: readonly string[] = [anything]): void {
    for (const [question, { reads }] of this.answers) {
      if (!reads || isAffected(reads, touched)) this.answers.delete(question);
    }
  }
}
