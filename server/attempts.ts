import { Refusal } from './refusal.ts';

const span = 15 * 60 * 1000;

/** Counts what may be guessed at: passwords, codes, addresses. Old counts are forgotten. */
export class Attempts {
  private readonly times = new Map<string, number[]>();

  /** Notes one more attempt on the subject, or refuses it when there were too many lately. */
  count(subject: string, most: number): void {
    const since = Date.now() - span;
    if (this.times.size > 10_000) this.forget(since);
    const recent = (this.times.get(subject) ?? []).filter((time) => time > since);
    if (recent.length >= most) throw new Refusal(429, 'Too many attempts. Please try again in 15 minutes.');
    this.times.set(subject, [...recent, Date.now()]);
  }

  /** An attempt that turned out right does not count. */
  forgive(subject: string): void {
    this.times.get(subject)?.pop();
  }

  private forget(since: number): void {
    for (const [subject, times] of this.times) if (!(times.at(-1)! > since)) this.times.delete(subject);
  }
}
