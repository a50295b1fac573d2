import { inject, provideEnvironmentInitializer } from '@angular/core';
import { isLetter } from '../pressed-keys.ts';
import { Notices } from '../services/notices.ts';
import { meantPlace } from './meant-place.ts';
import { goOn } from './tab-stops.ts';

/** Letters that come closer together than this, in milliseconds, are the beginning of one name. */
const pause = 1_000;

/** After these keys another name begins, or another choice has been made. */
const begunAnew = /^( |Backspace|Delete|Escape|Home|End|Page|Arrow)/;

/**
 * In every list of a field, open or closed, typing finds a choice by any of its words. Where it is closed, Enter means what
 * it does in the fields around; where it is open, Enter and Tab take what is marked. What names no choice leaves the list as
 * it was, which hears of it by the event `unfound` and may know what is meant. Otherwise whoever goes on is told: without
 * a look at it, the list says something else than was typed.
 */
export const provideListKeys = () =>
  provideEnvironmentInitializer(() => {
    const notices = inject(Notices);
    let typed = { text: '', at: 0, list: null as Element | null, isOpen: false, before: '', isFound: true };

    // An open list has its keys to itself: they move and close nothing that stands around it or behind it.
    const pressInList = (event: KeyboardEvent) => {
      const marked = (event.target as Element).closest('option');
      const list = marked?.closest('select');
      const isShortcut = !isLetter(event) && (event.ctrlKey || event.altKey || event.metaKey);
      if (!list || event.isComposing || isShortcut) return;
      event.stopPropagation();
      if (event.key === 'Tab') take(list, marked!, event.shiftKey);
      else find(event, list, marked);
    };
    document.addEventListener('keydown', pressInList, { capture: true });
    document.addEventListener('keydown', (event) => {
      const list = event.target as HTMLSelectElement;
      // Some browsers keep the keys of an open one to themselves.
      if (list.matches('select:not(:open)') && !event.defaultPrevented && !event.isComposing) find(event, list, null);
    });
    document.addEventListener('focusout', ({ target }) => {
      if (typed.list !== target) return;
      typed.list = null;
      if (!typed.isFound && !typed.isOpen) notices.warn('NOT_IN_THE_LIST', true, { text: typed.text });
    });

    function find(event: KeyboardEvent, list: HTMLSelectElement, marked: HTMLOptionElement | null): void {
      if (event.key === 'Enter' && !marked) return submit(event, list.form);
      const isOpen = !!marked;
      const isMore = typed.list === list && typed.isOpen === isOpen && event.timeStamp - typed.at < pause;
      const text = (isMore ? typed.text : '') + event.key;
      // It stands between two words, or opens the list.
      const isSpace = event.key === ' ' && isMore;
      const choice = isLetter(event) || isSpace ? choiceFor(list, text, marked) : undefined;
      const isKnown = !choice && (isLetter(event) || isSpace) && isTold(list, text);
      if (!isLetter(event) && !choice && !isKnown) {
        if (begunAnew.test(event.key)) typed.list = null;
        return;
      }
      event.preventDefault();
      const before = isMore ? typed.before : list.value;
      typed = { text, at: event.timeStamp, list, isOpen, before, isFound: !!choice || isKnown };
      if (marked) choice?.focus();
      else if (!isKnown) choose(list, choice ?? { value: typed.before });
    }
  });

/** The one that is meant by what was typed, from the present one on. */
export function choiceFor(
  list: HTMLSelectElement,
  text: string,
  present: HTMLOptionElement | null = null,
): HTMLOptionElement | undefined {
  const choices = [...list.options].filter(({ disabled }) => !disabled);
  const names = choices.map((choice) => choice.text);
  return choices[meantPlace(names, text, choices.indexOf(present ?? list.selectedOptions[0]))];
}

/** Whether somebody knows what is meant by a text that names no choice. */
const isTold = (list: HTMLSelectElement, text: string): boolean =>
  !list.dispatchEvent(new CustomEvent('unfound', { detail: text, cancelable: true }));

/** The browser alone would take nothing. */
function take(list: HTMLSelectElement, marked: HTMLOptionElement, isBack: boolean): void {
  choose(list, marked);
  // It closes the list by itself, and stays there.
  setTimeout(() => document.activeElement === list && goOn(list, isBack));
}

function choose(list: HTMLSelectElement, { value }: Pick<HTMLOptionElement, 'value'>): void {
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
