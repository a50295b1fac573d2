export const ms = (time: number): string =>
  time < 1000 ? `${time < 10 ? time.toFixed(1) : Math.round(time)} ms` : `${(time / 1000).toFixed(2)} s`;

/** Prints what was measured beside the most that it may be. One that is more fails the whole run. */
export function report(name: string, value: number, most: number, { say = ms, note = '' } = {}): void {
  const isKept = value <= most;
  if (!isKept) process.exitCode = 1;
  console.log(
    `${name.padEnd(46)} ${say(value).padStart(8)} of at most ${say(most).padStart(8)}  ${isKept ? 'ok' : 'MISSED'}  ${note}`,
  );
}

/** On the clock that all programs of this machine share. */
export const now = () => performance.timeOrigin + performance.now();

export async function timed(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The time that so many of a hundred do not exceed. */
export const percentile = (share: number, times: readonly number[]): number =>
  times.toSorted((a, b) => a - b)[Math.ceil((share / 100) * times.length) - 1];

export const median = (times: readonly number[]): number => percentile(50, times);
