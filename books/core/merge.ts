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

type Entry = { widgetUniqueKey: number; widgetSequence: number };
const isEntries = (value: unknown): value is Entry[] =>
  Array.isArray(value) && value.length > 0 && value.every((entry) => entry?.widgetUniqueKey);

/** Features and cards of the dashboard: each of them is joined by itself, and their order is one thing. */
function mergeEntries(base: readonly Entry[], ours: readonly Entry[], theirs: readonly Entry[]): Entry[] {
  const placesOf = (entries: readonly Entry[]) =>
    entries.map(({ widgetUniqueKey, widgetSequence }) => ({ key: widgetUniqueKey, widgetSequence }));
  const places = merge(placesOf(base), placesOf(ours), placesOf(theirs)) as ReturnType<typeof placesOf>;
  const others = placesOf([...theirs, ...ours]).filter(({ key }) => !places.some((place) => place.key === key));
  return [...places, ...new Map(others.map((place) => [place.key, place])).values()].map(({ key, widgetSequence }) => {
    const [before, here, there] = [base, ours, theirs].map((entries) =>
      entries.find(({ widgetUniqueKey }) => widgetUniqueKey === key),
    );
    return { ...(merge(before, here, there) as Entry), widgetSequence };
  });
}

/**
 * Joins two versions that were both made from `base`: what only one side changed is taken from
 * that side, field by field; where both did, ours counts because it comes later.
 */
export function merge(base: unknown, ours: unknown, theirs: unknown): unknown {
  if (ours === undefined || same(ours, base)) return theirs;
  if (theirs === undefined || same(theirs, base)) return ours;
  if (isEntries(ours) && isEntries(theirs)) return mergeEntries(isEntries(base) ? base : [], ours, theirs);
  const [before, here, there] = [fieldsOf(base), fieldsOf(ours), fieldsOf(theirs)];
  if (!here || !there) return ours;
  const joined = Object.fromEntries(
    Object.keys({ ...there, ...here }).map((name) => [name, merge(before?.[name], here[name], there[name])]),
  );
  return typeof ours === 'string' ? JSON.stringify(joined) : joined;
}
