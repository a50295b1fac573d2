import { provideEnvironmentInitializer } from '@angular/core';
import { goOn } from './tab-stops.ts';

/** In the open list of a field Tab takes what is marked and goes on. The browser alone would take nothing. */
export const provideListKeys = () =>
  provideEnvironmentInitializer(() => {
    document.addEventListener('keydown', ({ key, shiftKey, target }) => {
      const list = key === 'Tab' && (target as Element).closest('option')?.closest('select');
      if (!list) return;
      const { value } = target as HTMLOptionElement;
      if (value !== list.value) {
        list.value = value;
        for (const name of ['input', 'change']) list.dispatchEvent(new Event(name, { bubbles: true }));
      }
      // It closes the list by itself, and stays there.
      setTimeout(() => document.activeElement === list && goOn(list, shiftKey));
    });
  });
