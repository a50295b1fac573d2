/** The part marked `data-form`, or the whole screen. */
const formOfScreen = () => document.querySelector<HTMLElement>('[data-form]') ?? document.querySelector('main');

/**
 * Closes a form while its record is being saved, so that nothing is entered that isn't saved. Returns a function that opens
 * it again, with the focus where it was, unless it has moved on.
 */
export function closeFields(form = formOfScreen()): () => void {
  // A form is closed by its whole save, and by each request of it.
  if (!form || form.inert) return () => undefined;
  const focused = document.activeElement as HTMLElement | null;
  form.inert = true;
  return () => {
    form.inert = false;
    if (document.activeElement === document.body) focused?.focus();
  };
}
