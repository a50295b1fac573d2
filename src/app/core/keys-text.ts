import { translate } from '@jsverse/transloco';

/** A key press as buttons and menus show it, in the words of the keyboard: "Ctrl Shift D". */
export const keysText = (keys: string | undefined): string =>
  keys?.replaceAll('+', ' ').replace('Delete', () => translate('DEL')) ?? '';
