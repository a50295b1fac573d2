import { isIPv6 } from 'node:net';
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

/** Whose attempts count together: whoever has one IPv6 address has a whole network, which its first half names. */
export function callerOf({ ip }: { ip: string }): string {
  if (!isIPv6(ip) || ip.includes('.')) return ip;
  const [head, tail = []] = ip.split('::').map((part) => part.split(':').filter(Boolean));
  const groups = [...head, ...Array(8 - head.length - tail.length).fill('0'), ...tail];
  return groups.slice(0, 4).join(':');
}
