/** No hand presses one key so soon after another, in milliseconds, and Enter as soon after them. */
const quick = 50;
/** A scanner may stumble; after so many quick keys nobody takes it for a hand any more. */
const certain = 4;
const stumble = 150;

/** What was typed without a pause. */
export interface Run {
  text: string;
  at: number;
  /** What a scanner has typed: more than one sign, and Enter. */
  code?: string;
}

/** A hand may press two or three keys and Enter as quickly: then it is only a scan if there is such a code. */
export const isCertain = (text: string): boolean => text.length >= certain;

export const nothingTyped: Run = { text: '', at: 0 };

/** What has been typed with one more key; whatever writes nothing ends it. */
export function typedWith({ text, at: last }: Run, key: string, at: number): Run {
  const goesOn = !!text && at - last < (text.length < certain ? quick : stumble);
  if (key === 'Enter' && goesOn && text.length > 1) return { ...nothingTyped, code: text };
  if ([...key].length !== 1) return nothingTyped;
  return { text: goesOn ? text + key : key, at };
}

/** The same for a key as it was pressed. Capitals take two; a shortcut, and a letter that is still composed, write none. */
export function pressedWith(run: Run, event: KeyboardEvent): Run {
  const { key, ctrlKey, altKey, metaKey, repeat, isComposing, timeStamp } = event;
  if (['Shift', 'CapsLock'].includes(key)) return run;
  return typedWith(run, ctrlKey || altKey || metaKey || repeat || isComposing ? '' : key, timeStamp);
}
