import { provideEnvironmentInitializer } from '@angular/core';
import { isLetter } from '../pressed-keys.ts';
import { meantPlace } from './meant-place.ts';
import { goOn } from './tab-stops.ts';

/** Letters that come closer together than this, in milliseconds, are the beginning of one name. */
const pause = 1_000;

/**
 * In every list of a field, open or closed, typing finds a choice by any of its words. Where it is closed, Enter means what
 * it does in the fields around; where it is open, Enter and Tab take what is marked.
 */
export const provideListKeys = () =>
  provideEnvironmentInitializer(() => {
    let typed = { text: '', at: 0, list: null as Element | null, isOpen: false };

    // It closes the list alone, and not what stands behind.
    const keepBack = (event: KeyboardEvent) =>
      event.key === 'Escape' && (event.target as Element).closest('option') && event.stopPropagation();
    document.addEventListener('keydown', keepBack, { capture: true });
    document.addEventListener('keydown', (event) => {
      const place = event.target as HTMLElement;
      const list = place.closest('select');
      if (!list || event.defaultPrevented || event.isComposing) return;
      const marked = place.closest('option');
      if (marked && event.key === 'Tab') take(list, marked, event.shiftKey);
      // Some browsers keep the keys of an open list to themselves.
      else if (marked || !list.matches(':open')) find(event, list, marked);
    });

    function find(event: KeyboardEvent, list: HTMLSelectElement, marked: HTMLOptionElement | null): void {
      if (event.key === 'Enter' && !marked) return submit(event, list.form);
      const isOpen = !!marked;
      const isMore = typed.list === list && typed.isOpen === isOpen && event.timeStamp - typed.at < pause;
      if (!isLetter(event) && !(event.key === ' ' && isMore)) {
        if (event.key !== 'Shift') typed.list = null;
        return;
      }
      event.preventDefault();
      typed = { text: (isMore ? typed.text : '') + event.key, at: event.timeStamp, list, isOpen };
      const choices = [...list.options].filter(({ disabled }) => !disabled);
      const names = choices.map(({ text }) => text);
      const choice = choices[meantPlace(names, typed.text, choices.indexOf(marked ?? list.selectedOptions[0]))];
      if (marked) choice?.focus();
      else if (choice) choose(list, choice);
    }
  });

/** The browser alone would take nothing. */
function take(list: HTMLSelectElement, marked: HTMLOptionElement, isBack: boolean): void {
  choose(list, marked);
  // It closes the list by itself, and stays there.
  setTimeout(() => document.activeElement === list && goOn(list, isBack));
}

function choose(list: HTMLSelectElement, { value }: HTMLOptionElement): void {
  if (value === list.value) return;
  list.value = value;
  for (const name of ['input', 'change']) list.dispatchEvent(new Event(name, { bubbles: true }));
}

function submit(event: Event, form: HTMLFormElement | null): void {
  const button = form?.querySelector<HTMLElement>('[type=submit]');
  if (!button) return;
  event.preventDefault();
  // From there it is led to what is wrong.
  button.focus();
  button.click();
}
