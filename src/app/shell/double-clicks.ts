/** What a press is for: a button and a field with its label are one thing, whatever is drawn in them meanwhile. */
function hitBy({ target }: Event): EventTarget | null {
  const thing = (target as Element).closest('button, label');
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

/**
 * A press is for what it hit, also when that has moved away under it: whoever leaves a field that was wrong takes what was
 * said about it away, and everything below comes up. The browser then clicks what holds both places.
 */
export function keepPressed(): void {
  let press: MouseEvent | null = null;
  const click = (event: MouseEvent) => {
    const hit = press && hitBy(press);
    const isSamePlace = press && Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) <= slip;
    press = null;
    if (!event.isTrusted || !event.detail || !isSamePlace || !(hit instanceof HTMLElement)) return;
    if (!hit.isConnected || hit === event.target || !(event.target as Element).contains(hit)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    hit.click();
  };
  window.addEventListener('mousedown', (event) => (press = event), { capture: true });
  window.addEventListener('click', click, { capture: true });
}
