/** What a stored text holds; a damaged one counts as absent. */
export const readJson = <T>(text: string | null): T | null => (isJsonString(text) ? JSON.parse(text!) : null);

/** Whether the value's text reads as JSON. */
export function isJsonString(value: unknown): boolean {
  try {
    JSON.parse(String(value));
    return true;
  } catch {
    return false;
  }
}
