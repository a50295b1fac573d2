import { isJsonString } from '../../core/json-text.ts';

/**
 * Terms and conditions are stored as a list of texts in JSON, but not every program that wrote them escaped the
 * quotes inside: a text ends at a quote that a comma, a bracket or nothing follows.
 */
export function readTerms(stored: string | null | undefined): string[] {
  const text = stored ?? '';
  if (isJsonString(text)) return [JSON.parse(text)].flat().filter(Boolean).map(String);
  const start = text.indexOf('[');
  if (start < 0) return text ? [text] : [];
  return [...text.slice(start + 1).matchAll(/"(.*?)("(?=\s*(,|\]|$))|$)/gs)].map(([, term]) => unescaped(term));
}

const escapes: Record<string, string> = { n: '\n', r: '\r', t: '\t', '"': '"', '\\': '\\' };
const unescaped = (text: string) => text.replace(/\\([nrt"\\])/g, (_, letter: string) => escapes[letter]);

/** Each text once. */
export const termsText = (terms: readonly string[]): string =>
  terms.length ? JSON.stringify([...new Set(terms)]) : '';
