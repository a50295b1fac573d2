import { translate } from '@jsverse/transloco';

/** Keys that bear another name on some keyboards. */
const nameKeys: Readonly<Record<string, string>> = { Delete: 'DEL', Shift: 'SHIFT' };

const nameOf = (key: string): string => (nameKeys[key] ? translate(nameKeys[key]) : key);

/** A key press as buttons and menus show it, in the words of the keyboard: "Ctrl Shift D". */
export const keysText = (keys: string | undefined): string => keys?.split('+').map(nameOf).join(' ') ?? '';
