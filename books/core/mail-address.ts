/** Whether a text can be an e-mail address; only a mail proves that it is one. */
export const isMailAddress = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/.test(text);
