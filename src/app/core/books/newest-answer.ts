/**
 * Asks one question at a time. Of those that come while an answer is awaited, only the last is asked, and only the
 * answer to the newest counts. The same question comes again whenever somebody saves: whoever waited for a pause would
 * see nothing new as long as others work.
 */
export function newestAnswer<Question, Answer>(
  ask: (question: Question) => Promise<Answer>,
  take: (answer: Answer) => void,
  fail: () => void = () => undefined,
): (question: Question) => void {
  let isAsking = false;
  let next: { question: Question } | null = null;
  const isStillAsked = (question: Question) => !next || JSON.stringify(next.question) === JSON.stringify(question);

  async function work(): Promise<void> {
    isAsking = true;
    while (next) {
      const { question } = next;
      next = null;
      try {
        const answer = await ask(question);
        if (isStillAsked(question)) take(answer);
      } catch (error) {
        console.error(error);
        if (!next) fail();
      }
    }
    isAsking = false;
  }
  return (question) => {
    next = { question };
    if (!isAsking) void work();
  };
}
