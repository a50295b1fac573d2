import { isTypingIn } from '../../core/pressed-keys.ts';
import { nothingTyped, typedWith } from './scanned-keys.ts';

/** So long, in milliseconds, what may be a code is kept from its field. */
export const patience = 60;

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** A field as it was before something was typed into it. */
class Before {
  private readonly field: Field;
  private readonly value: string;
  private readonly marked: readonly [number, number] | null;

  constructor(field: Field) {
    this.field = field;
    this.value = field.value;
    // Only where text is typed.
    const { selectionStart: from = null, selectionEnd: to = null } = field as HTMLInputElement;
    this.marked = from === null || to === null ? null : [from, to];
  }

  /** As if nobody had typed there, or only this. */
  write(text = ''): void {
    const { field, marked } = this;
    if (text && !marked) return;
    field.value = this.value;
    if (marked) {
      (field as HTMLInputElement).setSelectionRange(...marked);
      if (text) (field as HTMLInputElement).setRangeText(text, ...marked, 'end');
    }
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
  }
}

/**
 * A scanner is a keyboard that types a code and Enter wherever the focus is, and only its speed tells it from a hand. So
 * its first letter has been written when that is known: it is taken back, and all others never get there.
 */
export class Scanner {
  private readonly begin: (event: KeyboardEvent) => void;
  private readonly scanned: (code: string) => void;
  private run = nothingTyped;
  /** Where the run is typed, if that is a field, and whether it stands there. */
  private place: Before | null = null;
  private isWritten = true;
  private waiting: ReturnType<typeof setTimeout> | undefined;

  /** `begin` may lead a hand's letter to another field before it is written. */
  constructor(begin: (event: KeyboardEvent) => void, scanned: (code: string) => void) {
    this.begin = begin;
    this.scanned = scanned;
    window.addEventListener('keydown', this.press, { capture: true });
    window.addEventListener('pointerdown', this.settle, { capture: true });
  }

  stop(): void {
    clearTimeout(this.waiting);
    window.removeEventListener('keydown', this.press, { capture: true });
    window.removeEventListener('pointerdown', this.settle, { capture: true });
  }

  /** Whoever goes on with the mouse has finished typing. */
  private readonly settle = (): void => {
    if (this.isWritten) return;
    clearTimeout(this.waiting);
    this.write(this.run.text);
  };

  private readonly press = (event: KeyboardEvent): void => {
    // Capitals.
    if (['Shift', 'CapsLock'].includes(event.key)) return;
    const isShortcut = event.ctrlKey || event.altKey || event.metaKey;
    const before = this.run.text;
    this.run = typedWith(this.run, isShortcut || event.repeat ? '' : event.key, event.timeStamp);
    const { text, code } = this.run;
    clearTimeout(this.waiting);
    if (text.length < 2 && code === undefined) {
      if (!this.isWritten) this.write(before);
      this.begin(event);
      this.place = placeOf(document.activeElement);
      return;
    }
    event.preventDefault();
    event.stopImmediatePropagation();
    if (this.isWritten) this.place?.write();
    this.isWritten = code !== undefined;
    if (code === undefined) this.waiting = setTimeout(() => this.write(text), patience);
    else this.scanned(code);
  };

  private write(text: string): void {
    this.place?.write(text);
    this.isWritten = true;
  }
}

const placeOf = (field: Element | null): Before | null =>
  isTypingIn(field) && 'value' in field! ? new Before(field as Field) : null;
