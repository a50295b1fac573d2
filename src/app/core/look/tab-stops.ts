/** Where Tab leads. */
export const tabStops = (place: Element): HTMLElement[] =>
  [...place.querySelectorAll<HTMLElement>('a, button, input, select, textarea, [tabindex]')].filter(
    (stop) => stop.tabIndex >= 0 && !stop.matches(':disabled') && stop.checkVisibility(),
  );

/** As Tab does, also from where it does not lead. */
export function goOn(from: HTMLElement, isBack: boolean): void {
  const stops = tabStops(from.closest('mat-dialog-container') ?? document.body);
  const side = isBack ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
  const ahead = stops.filter((stop) => from.compareDocumentPosition(stop) & side);
  ahead.at(isBack ? -1 : 0)?.focus();
}
