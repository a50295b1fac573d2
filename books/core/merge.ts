type Fields = Record<string, unknown>;

export const same = (a: unknown, b: unknown): boolean => a === b || JSON.stringify(a) === JSON.stringify(b);

/** The fields of an object, or of one that is stored as JSON text. */
function fieldsOf(value: unknown): Fields | null {
  if (typeof value === 'string' && value.startsWith('{')) {
    try {
      return JSON.parse(value);
    } catch {
      return null;
    }
  }
  return value && typeof value === 'object' && !Array.isArray(value) ? (value as Fields) : null;
}

/**
 * Joins two versions that were both made from `base`: what only one side changed is taken from
 * that side, field by field; where both did, ours counts because it comes later.
 */
export function merge(base: unknown, ours: unknown, theirs: unknown): unknown {
  if (ours === undefined || same(ours, base)) return theirs;
  if (theirs === undefined || same(theirs, base)) return ours;
  const [before, here, there] = [fieldsOf(base), fieldsOf(ours), fieldsOf(theirs)];
  if (!here || !there) return ours;
  const joined = Object.fromEntries(
    Object.keys({ ...there, ...here }).map((name) => [name, merge(before?.[name], here[name], there[name])]),
  );
  return typeof ours === 'string' ? JSON.stringify(joined) : joined;
}
