/** In milliseconds. */
const pause = 50;
/** So many: by the clock, a busy machine would try only once. */
const pauses = 20;

const isHeld = (error: unknown) => ['EACCES', 'EBUSY', 'EPERM'].includes((error as NodeJS.ErrnoException).code ?? '');
const sleeper = new Int32Array(new SharedArrayBuffer(4));

/**
 * Renames or deletes a file that another program may hold. Windows refuses that, and virus scanners open whatever is new
 * for a moment.
 */
export function whenLetGo<Answer>(work: () => Answer): Answer {
  for (let left = pauses; ; left--) {
    try {
      return work();
    } catch (error) {
      if (!isHeld(error) || !left) throw error;
      Atomics.wait(sleeper, 0, 0, pause);
    }
  }
}

/** For what nobody misses: when it cannot be cleared away, that spoils nothing that was done. */
export function clearAway(work: () => void): void {
  try {
    whenLetGo(work);
  } catch (error) {
    console.error(error);
  }
}
