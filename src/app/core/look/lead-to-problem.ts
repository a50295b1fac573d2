/**
 * Whoever saves by key stands at the button, or at a choice: when that is refused, the first field that is wrong comes
 * next, to be typed anew.
 */
export const leadToProblem = (place: Element): void =>
  void setTimeout(() => {
    if (!document.activeElement?.matches('body, select, [type=submit], [type=radio], [type=checkbox]')) return;
    const field = place.querySelector<HTMLElement>('[aria-invalid=true]:not(:disabled)');
    if (field instanceof HTMLInputElement) field.select();
    field?.focus();
  });
