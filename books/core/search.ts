const dayAtStart = /^(\d{4})-(\d{2})-(\d{2})/;

/** Whether the value, or anything in it, holds the text. Days are found as people write them, too: 17-05-2024. */
function holds(value: unknown, term: string): boolean {
  if (value === null || value === undefined) return false;
  if (typeof value === 'object') return Object.values(value).some((part) => holds(part, term));
  const text = String(value).toLowerCase();
  return text.includes(term) || text.replace(dayAtStart, '$3-$2-$1').includes(term);
}

/** The rows that hold the text in one of the fields, or anywhere when no fields are given. */
export function searchRows<T extends object>(
  rows: readonly T[] | null | undefined,
  term: string | null | undefined,
  fields: readonly string[] = [],
): readonly T[] {
  if (!rows || !term) return rows ?? [];
  const wanted = term.toLowerCase();
  const inRow = fields.length
    ? (row: T) => fields.some((field) => holds((row as Record<string, unknown>)[field], wanted))
    : (row: T) => holds(row, wanted);
  return rows.filter(inRow);
}

function compare(a: unknown, b: unknown): number {
  if (a === b) return 0;
  if (a === undefined || a === null) return 1;
  if (b === undefined || b === null) return -1;
  return a < b ? -1 : a > b ? 1 : 0;
}

/** The rows ordered by a field, whatever the case of its letters; rows without the field count as the highest. */
export function sortRows<T extends object>(rows: readonly T[], field: string, ascending = true): T[] {
  const keys = new Map(
    rows.map((row) => {
      const value = (row as Record<string, unknown>)[field];
      return [row, typeof value === 'string' ? value.trim().toUpperCase() : value];
    }),
  );
  const direction = ascending ? 1 : -1;
  return rows.toSorted((a, b) => direction * compare(keys.get(a), keys.get(b)));
}
