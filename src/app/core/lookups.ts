/** The field `result` of the first row whose field `key` has the value, from any table of the system. */
export const configItem = <Row extends object, Result extends keyof Row>(
  rows: readonly Row[],
  key: keyof Row,
  value: unknown,
  result: Result,
): Row[Result] | undefined => rows.find((row) => row[key] === value)?.[result];
