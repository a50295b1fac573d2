import { ApplicationRef, inject, provideEnvironmentInitializer } from '@angular/core';
import { pressedAgain, pressedKeys } from '../core/pressed-keys.ts';
import { Scanner } from '../core/services/scanner.ts';
import { keepPressed, keepSecondClicks } from './double-clicks.ts';
import { KeysAhead } from './keys-ahead.ts';

/**
 * The screen is drawn when there is time for it, but quick hands don't wait for that. Each key and each press of the
 * mouse finds it as the one before has left it: else a field may still hold what was typed for the line before.
 */
export const provideQuickHands = () =>
  provideEnvironmentInitializer(() => {
    const app = inject(ApplicationRef);
    const ahead = inject(KeysAhead);
    window.addEventListener('pointerdown', touch, { capture: true });
    keepSecondClicks();
    keepPressed();
    window.addEventListener('keydown', press, { capture: true });
    document.addEventListener('focusin', mark);
    // Recognises scanned codes once all keys have reached the current fields.
    inject(Scanner);

    let isByTab = false;
    function touch(): void {
      isByTab = false;
      app.tick();
    }
    /** Browsers have Tab mark what fields of one line hold; some of these take a second one. */
    function mark({ target }: FocusEvent): void {
      if (isByTab && target instanceof HTMLTextAreaElement && target.rows === 1) target.select();
    }

    function press(event: KeyboardEvent): void {
      isByTab = event.key === 'Tab';
      if (event.repeat && isOnePress(event)) {
        event.preventDefault();
        return event.stopImmediatePropagation();
      }
      const before = document.activeElement;
      app.tick();
      if (ahead.hold(event)) return;
      const field = document.activeElement;
      if (!field || field === before) return;
      // The focus was on its way, and the key is meant for where it went. The browser types it there by itself.
      event.stopImmediatePropagation();
      if (!field.dispatchEvent(pressedAgain(event))) event.preventDefault();
    }
  });

/**
 * A key that does something is pressed once, however long it is held down: it must not answer the questions that it
 * raises, nor close or save what stands behind. Others write on, or move on.
 */
function isOnePress(event: KeyboardEvent): boolean {
  const target = event.target as HTMLElement;
  if (event.key === 'Enter') return !target.matches('textarea');
  return (
    ['Escape', 'Ctrl+S'].includes(pressedKeys(event)) || (event.key === ' ' && target.matches('tr, select, option'))
  );
}
