/** Where Home, End and the keys for a page lead in a list: after a page, both entries can still be seen together. */
export function farFrom<Entry extends Element>(
  from: Element,
  entries: readonly Entry[],
  key: string,
): Entry | undefined {
  const topOf = (entry: Element) => entry.getBoundingClientRect().top;
  const isNear = (entry: Element) => Math.abs(topOf(entry) - topOf(from)) < innerHeight / 2;
  switch (key) {
    case 'Home':
      return entries[0];
    case 'End':
      return entries.at(-1);
    case 'PageUp':
      return entries.find(isNear);
    case 'PageDown':
      return entries.findLast(isNear);
  }
  return undefined;
}
