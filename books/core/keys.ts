/**
 * A new global key: the kind of record, the time, and enough chance that two devices never
 * make the same one. Keys are compared whole; nothing reads them apart.
 */
export function generateUUID(prefix: string): string {
  const random = crypto.getRandomValues(new Uint8Array(17));
  const hex = [...random.subarray(0, 8)].map((byte, place) => (place === 0 ? (byte & 3) | 8 : byte & 15).toString(16));
  const rest = [...random.subarray(8)].map((byte) => (byte % 36).toString(36));
  return `${prefix}_${Date.now()}${hex.join('')}${rest.join('')}`;
}
