import { provideEnvironmentInitializer } from '@angular/core';
import { keysText } from '../keys-text.ts';
import { isLetter, pressedKeys } from '../pressed-keys.ts';

/** Letters that come closer together than this, in milliseconds, are the beginning of one word. */
const pause = 500;

const steps: Readonly<Record<string, number | undefined>> = { ArrowDown: 1, ArrowUp: -1 };

const keysOf = (entry: HTMLElement): string | undefined => entry.querySelector('kbd')?.textContent.trim();

/**
 * The key that an entry of an open menu shows chooses it there, too. A letter goes to the next entry that begins with it,
 * at once: Enter takes what the letter has chosen. The menu itself would wait for more letters first. It does not learn
 * where they have led, and up and down go on from there.
 */
export const provideMenuKeys = () =>
  provideEnvironmentInitializer(() => {
    let word = '';
    let last = 0;
    const press = (event: KeyboardEvent) => {
      const { key, target, timeStamp } = event;
      const menu = (target as Element).closest('[role=menu]');
      if (!menu) return;
      const entries = [...menu.querySelectorAll<HTMLElement>('[role^=menuitem]:not([aria-disabled=true])')];
      const named = entries.find((entry) => keysOf(entry) === keysText(pressedKeys(event)));
      if (named) {
        event.preventDefault();
        event.stopImmediatePropagation();
        return named.click();
      }
      const place = entries.indexOf(target as HTMLElement);
      const step = place < 0 ? undefined : steps[key];
      if (!step && !isLetter(event)) return;
      event.stopImmediatePropagation();
      if (step) {
        event.preventDefault();
        return entries.at((place + step) % entries.length)!.focus();
      }
      const letter = key.toLocaleLowerCase();
      // The same one again goes on to the next.
      word = timeStamp - last < pause && word !== letter ? word + letter : letter;
      last = timeStamp;
      const here = Math.max(0, place + Number(word.length === 1));
      const inTurn = [...entries.slice(here), ...entries.slice(0, here)];
      inTurn.find((entry) => entry.textContent.trim().toLocaleLowerCase().startsWith(word))?.focus();
    };
    document.addEventListener('keydown', press, { capture: true });
  });
