/** Whether the value's text reads as JSON. */
export function isJsonString(value: unknown): boolean {
  try {
    JSON.parse(String(value));
    return true;
  } catch {
    return false;
  }
}
