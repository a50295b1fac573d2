const { compare } = new Intl.Collator(undefined, { numeric: true });

/** So many names are put in order at once. */
const few = 50;

/**
 * Answers which row stands at a place when all are in the order of their names. Thousands of names take their time to
 * compare, so they are only put in order where somebody looks.
 */
export function byName<Row>(rows: readonly Row[], nameOf: (row: Row) => string): (place: number) => Row {
  const names = rows.map(nameOf);
  const inOrder = (one: number, other: number) => compare(names[one], names[other]) || one - other;
  /** Whatever is in one part comes before all that is in the next. */
  const parts = [{ rows: [...names.keys()], isInOrder: false }];
  return (place) => {
    for (;;) {
      let [at, before] = [0, 0];
      while (place >= before + parts[at].rows.length) before += parts[at++].rows.length;
      const part = parts[at];
      if (part.isInOrder) return rows[part.rows[place - before]];
      if (part.rows.length <= few) {
        part.rows.sort(inOrder);
        part.isInOrder = true;
        continue;
      }
      const middle = part.rows[part.rows.length >> 1];
      const sides = Map.groupBy(part.rows, (row) => Math.sign(inOrder(row, middle)));
      parts.splice(at, 1, ...[-1, 0, 1].map((side) => ({ rows: sides.get(side) ?? [], isInOrder: false })));
    }
  };
}
