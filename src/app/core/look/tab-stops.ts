/** Where Tab leads. */
export const tabStops = (place: Element): HTMLElement[] =>
  [...place.querySelectorAll<HTMLElement>('a, button, input, select, textarea, [tabindex]')].filter(
    (stop) => stop.tabIndex >= 0 && !stop.matches(':disabled') && stop.checkVisibility(),
  );

/** As Tab does. */
export function goOn(from: HTMLElement, isBack: boolean): void {
  const stops = tabStops(from.closest('mat-dialog-container') ?? document.body);
  stops[stops.indexOf(from) + (isBack ? -1 : 1)]?.focus();
}
