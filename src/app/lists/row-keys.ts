type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'altKey' | 'shiftKey' | 'ctrlKey' | 'metaKey'>;

/** A key press as actions name it: "Ctrl+Shift+D", "Enter". Letters count by their place on the keyboard. */
export function pressedKeys({ key, code, altKey, shiftKey, ctrlKey, metaKey }: KeyPress): string {
  const letter = /^Key(.)$/.exec(code)?.[1];
  const name = (/^[a-z]$/i.test(key) ? key.toUpperCase() : letter) ?? (key === ' ' ? 'Space' : key);
  return [(ctrlKey || metaKey) && 'Ctrl', altKey && 'Alt', shiftKey && 'Shift', name].filter(Boolean).join('+');
}

/** As buttons and menus show them: "Ctrl Shift D". */
export const keysText = (keys: string | undefined): string => keys?.replaceAll('+', ' ') ?? '';
