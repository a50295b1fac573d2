/** What a stored text holds; a damaged one counts as absent, and one that was read already is what it is. */
export function readJson<T>(stored: unknown): T | null {
  if (typeof stored !== 'string') return (stored ?? null) as T | null;
  try {
    return JSON.parse(stored);
  } catch {
    return null;
  }
}

/** The objects of a stored list. */
export const readList = <T extends object>(stored: unknown): T[] =>
  ([readJson(stored)].flat() as T[]).filter((row) => row && typeof row === 'object');

/** Whether the value's text reads as JSON. */
export function isJsonString(value: unknown): boolean {
  try {
    JSON.parse(String(value));
    return true;
  } catch {
    return false;
  }
}

export const same = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b);
