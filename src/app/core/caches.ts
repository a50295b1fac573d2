const read = (storage: Storage, key: string): string | null => {
  const text = storage.getItem(key);
  // A missing value that was once written as text.
  if (text === 'undefined') storage.removeItem(key);
  return text === 'undefined' ? null : text || null;
};

/** Small texts that a window keeps by name until it closes. */
export const SessionCache = {
  getCache: (key: string) => read(sessionStorage, key),
  setCache: (key: string, text: string) => sessionStorage.setItem(key, text),
  destroyCache: (key: string) => sessionStorage.removeItem(key),
  destroyAllCache: () => sessionStorage.clear(),
};

/** Small texts that survive restarts and are shared by all windows. */
export const LocalCache = {
  getLocalCache: (key: string) => read(localStorage, key),
  setLocalCache: (key: string, text: string) => localStorage.setItem(key, text),
  destroyLocalCache: (key: string) => localStorage.removeItem(key),
};
