/**
 * Whether a click ends the marking of a text, which somebody wants to copy, and does not mean the row that it hits. The
 * word that a double click marks was not asked for.
 */
export function isMarkingText({ detail }: MouseEvent): boolean {
  const marked = getSelection();
  if (detail > 1) marked?.removeAllRanges();
  return marked?.type === 'Range';
}
