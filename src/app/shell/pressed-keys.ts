type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'altKey' | 'shiftKey' | 'ctrlKey' | 'metaKey'>;

/**
 * The shortcut that a key press makes, such as "Alt+Shift+S". Where someone types, a press that writes a letter
 * is theirs: Shift with a letter everywhere, and on a Mac also Alt with one.
 */
export function shortcutOf(press: KeyPress, isTyping: boolean, isMac: boolean): string | null {
  const { key, code, altKey, shiftKey, ctrlKey, metaKey } = press;
  // Ctrl and Alt together are how some keyboards write their third signs.
  if (ctrlKey || metaKey || (!altKey && !shiftKey) || (isTyping && (!altKey || isMac))) return null;
  // Keyboards that write no Latin letters still have the keys where others have them.
  const letter = /^[a-z0-9]$/i.test(key) ? key : /^(?:Key|Digit)(.)$/.exec(code)?.[1];
  return letter ? `${altKey ? 'Alt+' : ''}${shiftKey ? 'Shift+' : ''}${letter.toUpperCase()}` : null;
}

/** Whether letters that are pressed now go into a field, or choose in a list. */
export const isTypingIn = (element: EventTarget | null): boolean =>
  element instanceof HTMLElement &&
  (element.isContentEditable ||
    element.matches('textarea, select, [role=listbox], [role=menu] *, input:not([type=checkbox], [type=radio])'));
