export interface Measure {
  name: string;
  ratio: number;
  bound: number;
  detail: string;
}

export const ms = (time: number) => `${time < 10 ? time.toFixed(2) : Math.round(time)} ms`;

export async function timed(work: () => Promise<unknown> | unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

export const median = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 1];

/** The longest time in which the window answers nothing while the work runs. */
export async function longestSilence(work: () => Promise<unknown>): Promise<number> {
  let longest = 0;
  let last = performance.now();
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = () => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    port2.postMessage(0);
  };
  port2.postMessage(0);
  await work();
  port1.close();
  return longest;
}
