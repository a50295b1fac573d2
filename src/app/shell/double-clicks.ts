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
