type Texts = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

const read = (storage: Texts, key: string): string | null => {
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

/** The program, while it answers: in each run it is another address to a browser, which then knows nothing any more. */
let keeper: Texts | null = null;
const lasting = (): Texts => keeper ?? localStorage;

/** What earlier versions left with the browser. */
const left = /^(language|receipt-printer|sidebar-folded|POS-mode-enabled_\d+)$/;

/** Small texts that survive restarts and are shared by all windows. */
export const LocalCache = {
  getLocalCache: (key: string) => read(lasting(), key),
  setLocalCache: (key: string, text: string) => lasting().setItem(key, text),
  destroyLocalCache: (key: string) => lasting().removeItem(key),

  /** From now on the program keeps them; `texts` are those that it has, also when another window changes them. */
  keepWith(texts: Map<string, string>, keep: (name: string, text: string | null) => void): void {
    keeper = {
      getItem: (name) => texts.get(name) ?? null,
      setItem(name, text) {
        if (texts.get(name) !== text) keep(name, text);
        texts.set(name, text);
      },
      removeItem: (name) => void (texts.delete(name) && keep(name, null)),
    };
    for (const name of Object.keys(localStorage).filter((one) => left.test(one))) {
      if (!texts.has(name)) keeper.setItem(name, localStorage.getItem(name)!);
      localStorage.removeItem(name);
    }
  },
};
