import { keyName } from '../../../protocol/shell.ts';

/** What lets this browser's pages in for as long as the program runs. */
export const runKey = (): string => localStorage.getItem(keyName) ?? 'none';

/** A socket to a program on this machine. */
export const ownSocket = (path: string): WebSocket => new WebSocket(`ws://${location.host}${path}`, runKey());
