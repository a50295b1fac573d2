export const isMac = navigator.userAgent.includes('Mac');

/** Many people double-click every button; clicks closer together than this, in milliseconds, are one to them. */
export const doubleClick = 500;

/** Whoever writes on presses the next key sooner than this, in milliseconds; whoever rests so long has finished, or reads. */
export const pause = 1_000;

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'altKey' | 'shiftKey' | 'ctrlKey' | 'metaKey'>;

/**
 * A key press as shortcuts name it: "Ctrl+Shift+D", "Enter". Keyboards that write no Latin letters still have the keys
 * where others have them.
 */
export function pressedKeys({ key, code, altKey, shiftKey, ctrlKey, metaKey }: KeyPress): string {
  const letter = /^[a-z0-9]$/i.test(key) ? key.toUpperCase() : /^(?:Key|Digit)(.)$/.exec(code)?.[1];
  const name = letter ?? (key === ' ' ? 'Space' : key);
  return [(ctrlKey || metaKey) && 'Ctrl', altKey && 'Alt', shiftKey && 'Shift', name].filter(Boolean).join('+');
}

export const closesWindow = (press: KeyPress): boolean => /^Ctrl\+(Shift\+)?W$/.test(pressedKeys(press));

/**
 * The shortcut to a screen that a key press makes, such as "Alt+Shift+S". Where someone types, a press that writes a
 * letter is theirs: Shift with a letter everywhere, and on a Mac also Alt with one.
 */
export function shortcutOf(press: KeyPress, isTyping: boolean, isMac: boolean): string | null {
  const keys = pressedKeys(press);
  // Ctrl and Alt together are how some keyboards write their third signs.
  const isShortcut = /^(Alt|Shift|Alt\+Shift)\+[A-Z0-9]$/.test(keys);
  return isShortcut && !(isTyping && (!press.altKey || isMac)) ? keys : null;
}

/**
 * Whether it writes a letter, a figure or a sign where somebody types. Some keys write two at once; those that write none
 * have a name.
 */
export const isLetter = ({ key, ctrlKey, altKey, metaKey }: KeyPress): boolean =>
  /^(?!\s|\w\w)./.test(key) && ctrlKey === altKey && !metaKey;

/** Whether letters that are pressed now go into a field, or choose in a list. */
export const isTypingIn = (element: EventTarget | null): boolean =>
  element instanceof HTMLElement &&
  (element.isContentEditable ||
    element.matches(
      'textarea, select, option, [role=listbox], [role=menu] *, input:not([type=checkbox], [type=radio])',
    ));

/** Answers later whether somebody types in another place than now: then the focus has gone on already, and stays. */
export function typingElsewhere(): () => boolean {
  const place = document.activeElement;
  return () => document.activeElement !== place && isTypingIn(document.activeElement);
}

/** Whether a key that is pressed means something to the field, tick or button that has the focus, and not to its table. */
export const isForControl = ({ target, key }: KeyboardEvent): boolean =>
  (target as HTMLElement).matches('input:not([type=checkbox]), select') ||
  ((target as HTMLElement).matches('button, a, [type=checkbox]') && [' ', 'Enter'].includes(key));

/**
 * Whether a key is pressed for a part of the screen. The menu and the bar around the screen have keys of their own, but
 * none with Ctrl: those are printed on the screen, and mean it from there, too.
 */
export function isPressedFor(part: HTMLElement, { target, ctrlKey, metaKey }: KeyboardEvent): boolean {
  const place = target as HTMLElement;
  if (place.contains(part) || part.contains(place)) return true;
  const screen = part.closest('main');
  return (ctrlKey || metaKey) && !!screen?.parentElement?.contains(place) && !screen.contains(place);
}

/** The same press for another place, at the time when it was made: a scanner is known by its speed. */
export function pressedAgain(event: KeyboardEvent): KeyboardEvent {
  const again = new KeyboardEvent(event.type, event);
  Object.defineProperty(again, 'timeStamp', { value: event.timeStamp });
  return again;
}
