import { provideEnvironmentInitializer } from '@angular/core';

const messages = '[role=alert], app-toasts .error p';
let told = 0;

/** What is wrong stands beside the field, in its row or below the form: the nearest message is the one that is meant. */
function messageOf(field: Element): Element | null {
  for (let place = field.parentElement; place; place = place.parentElement) {
    const message = place.querySelector(messages);
    if (message) return message;
  }
  return null;
}

/** Says with a field what is wrong with it, unless its screen does so. */
function tell(field: Element): void {
  const isWrong = field.getAttribute('aria-invalid') === 'true';
  const present = field.getAttribute('aria-describedby');
  if (present && document.getElementById(present)) {
    if (!isWrong && present.startsWith('told-')) field.removeAttribute('aria-describedby');
    return;
  }
  const message = isWrong && messageOf(field);
  if (!message) return;
  message.id ||= `told-${told++}`;
  field.setAttribute('aria-describedby', message.id);
}

/** Ties every problem to its field for whoever cannot see that they belong together. */
export const provideToldProblems = () =>
  provideEnvironmentInitializer(() => {
    const observer = new MutationObserver((changes) => {
      for (const field of new Set(changes.map(({ target }) => target as Element))) tell(field);
    });
    observer.observe(document.body, { subtree: true, attributeFilter: ['aria-invalid'] });
    // Rows of long tables are drawn with what is wrong in them, and some messages come together with the focus.
    document.addEventListener('focusin', ({ target }) => setTimeout(() => tell(target as Element)));
  });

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
