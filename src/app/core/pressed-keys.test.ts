import { expect, test } from 'vitest';
import { closesWindow, isLetter, shortcutOf } from './pressed-keys.ts';

const press = (modifiers: string, key: string, code: string) => ({
  key,
  code,
  altKey: modifiers.includes('alt'),
  shiftKey: modifiers.includes('shift'),
  ctrlKey: modifiers.includes('ctrl'),
  metaKey: modifiers.includes('meta'),
});

test.each([
  ['a capital on the page', press('shift', 'D', 'KeyD'), {}, 'Shift+D'],
  ['a capital in a field', press('shift', 'D', 'KeyD'), { isTyping: true }, null],
  ['Alt in a field', press('alt shift', 'S', 'KeyS'), { isTyping: true }, 'Alt+Shift+S'],
  ['Alt in a field of a Mac, where it writes ß', press('alt', 'ß', 'KeyS'), { isTyping: true, isMac: true }, null],
  ['Alt on the page of a Mac', press('alt', 'ß', 'KeyS'), { isMac: true }, 'Alt+S'],
  ['a Hindi keyboard', press('alt', 'े', 'KeyS'), {}, 'Alt+S'],
  ['the letter that the key writes, not its place', press('alt', 'a', 'KeyQ'), {}, 'Alt+A'],
  ['a sign written with AltGr', press('ctrl alt', 'ś', 'KeyS'), {}, null],
  ['a plain letter', press('', 's', 'KeyS'), {}, null],
  ['a digit', press('alt', '2', 'Digit2'), {}, 'Alt+2'],
  ['Shift alone', press('shift', 'Shift', 'ShiftLeft'), {}, null],
])('%s', (_, pressed, { isTyping = false, isMac = false }: { isTyping?: boolean; isMac?: boolean }, expected) =>
  expect(shortcutOf(pressed, isTyping, isMac)).toBe(expected),
);

test.each([
  ['with caps lock', press('ctrl', 'W', 'KeyW'), true],
  ['on a Hindi keyboard', press('ctrl', 'ै', 'KeyW'), true],
  ['not where a French keyboard has Z', press('ctrl', 'z', 'KeyW'), false],
  ['not for a sign written with AltGr', press('ctrl alt', 'w', 'KeyW'), false],
])('the window is closed by Ctrl+W: %s', (_, pressed, expected) => expect(closesWindow(pressed)).toBe(expected));

test.each([
  ['a sign written with AltGr', press('ctrl alt', '€', 'KeyE'), true],
  ['two letters of one Hindi key', press('', 'त्र', 'Digit6'), true],
  ['an accent that waits for its letter', press('', 'Dead', 'Quote'), false],
  ['a shortcut', press('ctrl', 's', 'KeyS'), false],
  ['the space bar', press('', ' ', 'Space'), false],
])('whether it writes a letter: %s', (_, pressed, expected) => expect(isLetter(pressed)).toBe(expected));
