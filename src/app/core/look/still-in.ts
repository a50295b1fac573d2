/** Whether the focus that goes stays in the same part of the screen, or only another window has come in front of it. */
export const isStillIn = ({ currentTarget, relatedTarget }: FocusEvent): boolean =>
  [relatedTarget as Node | null, document.activeElement].some((place) => (currentTarget as Node).contains(place));
