import { SessionCache } from '../core/caches.ts';

const cacheKey = 'hide_show_comment';

/** Which lists show notes, by the names of the lists; those that nobody has asked about do. */
const switches = (): Record<string, boolean> => JSON.parse(SessionCache.getCache(cacheKey) ?? '{}');

export const showsNotes = (list: string): boolean => switches()[list] ?? true;

export const rememberNotes = (list: string, isShown: boolean): void =>
  SessionCache.setCache(cacheKey, JSON.stringify({ ...switches(), [list]: isShown }));
