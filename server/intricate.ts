/** In fields, entries and what holds them: many times what any device sends at once, or an invoice of 5,000 lines. */
const mostParts = 250_000;
/** Lists and objects within each other. Records hardly ever have more than four. */
const deepest = 50;

/**
 * Whether a JSON text would keep everybody waiting while it is taken apart: that takes as long as it has parts, however
 * short they are.
 */
export function isTooIntricate(text: string): boolean {
  let [parts, depth, isQuoted] = [0, 0, false];
  for (let place = 0; place < text.length; place++) {
    const sign = text[place];
    if (isQuoted) {
      if (sign === '\\') place++;
      else if (sign === '"') isQuoted = false;
    } else if (sign === '"') isQuoted = true;
    else if (sign === ',') parts++;
    else if (sign === ']' || sign === '}') depth--;
    else if (sign === '[' || sign === '{') {
      parts++;
      depth++;
    }
    if (parts > mostParts || depth > deepest) return true;
  }
  return false;
}
