/** Where Tab leads. */
export const tabStops = (place: Element): HTMLElement[] =>
  [...place.querySelectorAll<HTMLElement>('a, button, input, select, textarea, [tabindex]')].filter(
    (stop) => stop.tabIndex >= 0 && !stop.matches(':disabled') && stop.checkVisibility(),
  );

/** The next of them on the way from a place, which need not be one. */
export function nextStop(from: HTMLElement, stops: readonly HTMLElement[], isBack: boolean): HTMLElement | undefined {
  const side = isBack ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  return stops.filter((stop) => from.compareDocumentPosition(stop) & side).at(isBack ? -1 : 0);
}

/** As Tab does, also from where it does not lead. */
export const goOn = (from: HTMLElement, isBack: boolean): void =>
  nextStop(from, tabStops(from.closest('mat-dialog-container') ?? document.body), isBack)?.focus();
