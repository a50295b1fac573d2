/**
 * Asks one question at a time. Of those that come while an answer is awaited, only the last is asked, and only the
 * answer to the newest counts.
 */
export function newestAnswer<Question, Answer>(
  ask: (question: Question) => Promise<Answer>,
  take: (answer: Answer) => void,
  fail: () => void = () => undefined,
): (question: Question) => void {
  let isAsking = false;
  let next: { question: Question } | null = null;

  async function work(): Promise<void> {
    isAsking = true;
    while (next) {
      const { question } = next;
      next = null;
      try {
        const answer = await ask(question);
        if (!next) take(answer);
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
