/** What a press is for: a link, a button and a field with its label are one thing, whatever is drawn in them. */
function hitBy({ target }: Event): EventTarget | null {
  const thing = (target as Element).closest('a, button, label');
  return (thing as HTMLLabelElement | null)?.control ?? thing ?? target;
}

/**
 * The second click of a double click is meant for what the first one hit, and not for what has come to its place: there it
 * does nothing, nor does it take the focus. Browsers count clicks by place and time alone.
 */
export function keepSecondClicks(): void {
  let hit: EventTarget | null = null;
  const keep = (event: MouseEvent) => {
    if (event.type === 'mousedown' && event.detail < 2) hit = hitBy(event);
    if (event.detail < 2 || hitBy(event) === hit) return;
    event.preventDefault();
    event.stopPropagation();
  };
  for (const press of ['mousedown', 'click'] as const) window.addEventListener(press, keep, { capture: true });
}

/** How far a hand that only presses may slip, in pixels. */
const slip = 4;

/** Whether it can be pressed where it lies now, and no question has come in front of it. */
function isInReach(thing: HTMLElement): boolean {
  const { x, y, width, height } = thing.getBoundingClientRect();
  return thing.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}

/**
 * A press is for what it hit, also when that has moved away under it: whoever leaves a field that was wrong takes what was
 * said about it away, and everything below comes up. The browser then clicks what holds both places.
 */
export function keepPressed(): void {
  let press: MouseEvent | null = null;
  // The second one of a double click was not for what has come to its place.
  const begin = (event: MouseEvent) => (press = event.defaultPrevented ? null : event);
  const click = (event: MouseEvent) => {
    const hit = press && hitBy(press);
    const isSamePlace = press && Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) <= slip;
    press = null;
    if (!event.isTrusted || !event.detail || !isSamePlace || !(hit instanceof HTMLElement)) return;
    if (hit === hitBy(event) || !(event.target as Element).contains(hit) || !isInReach(hit)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    hit.click();
  };
  window.addEventListener('mousedown', begin, { capture: true });
  window.addEventListener('click', click, { capture: true });
}
