type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'altKey' | 'shiftKey' | 'ctrlKey' | 'metaKey'>;

/** Keyboards that write no Latin letters still have the keys where others have them. */
const letterOf = ({ key, code }: KeyPress) =>
  (/^[a-z0-9]$/i.test(key) ? key : /^(?:Key|Digit)(.)$/.exec(code)?.[1])?.toUpperCase();

export const closesWindow = (press: KeyPress): boolean =>
  (press.ctrlKey || press.metaKey) && !press.altKey && letterOf(press) === 'W';

/**
 * The shortcut that a key press makes, such as "Alt+Shift+S". Where someone types, a press that writes a letter
 * is theirs: Shift with a letter everywhere, and on a Mac also Alt with one.
 */
export function shortcutOf(press: KeyPress, isTyping: boolean, isMac: boolean): string | null {
  const { altKey, shiftKey, ctrlKey, metaKey } = press;
  // Ctrl and Alt together are how some keyboards write their third signs.
  if (ctrlKey || metaKey || (!altKey && !shiftKey) || (isTyping && (!altKey || isMac))) return null;
  const letter = letterOf(press);
  return letter ? `${altKey ? 'Alt+' : ''}${shiftKey ? 'Shift+' : ''}${letter}` : null;
}

/** Whether letters that are pressed now go into a field, or choose in a list. */
export const isTypingIn = (element: EventTarget | null): boolean =>
  element instanceof HTMLElement &&
  (element.isContentEditable ||
    element.matches('textarea, select, [role=listbox], [role=menu] *, input:not([type=checkbox], [type=radio])'));
