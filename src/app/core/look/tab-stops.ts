/** Where Tab leads. */
export const tabStops = (place: Element): HTMLElement[] =>
  [...place.querySelectorAll<HTMLElement>('a, button, input, select, textarea, [tabindex]')].filter(
    (stop) => stop.tabIndex >= 0 && !stop.matches(':disabled') && stop.checkVisibility(),
  );
