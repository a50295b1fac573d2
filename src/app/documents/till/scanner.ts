import { takesCodes } from '../../core/look/takes-codes.ts';
import { isTypingIn } from '../../core/pressed-keys.ts';
import { isCertain, nothingTyped, pressedWith } from '../../core/scanned-keys.ts';

/** So long, in milliseconds, what may be a code is kept from its field. */
const patience = 60;

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** A field as it was before something was typed into it. */
class Before {
  private readonly field: Field;
  private readonly origin: HTMLElement;
  private readonly value: string;
  private readonly marked: readonly [number, number] | null;

  /** The first letter may have led there from elsewhere. */
  constructor(field: Field, origin: HTMLElement) {
    this.field = field;
    this.origin = origin;
    this.value = field.value;
    // Only where text is typed.
    const { selectionStart: from = null, selectionEnd: to = null } = field as HTMLInputElement;
    this.marked = from === null || to === null ? null : [from, to];
  }

  /** Where nobody can tell at which place something is typed, as in an e-mail address, it cannot be written later. */
  get canWait(): boolean {
    return !!this.marked;
  }

  /** As if nobody had typed there, or only this. */
  write(text = ''): void {
    const { field, marked } = this;
    field.value = this.value;
    if (marked) {
      (field as HTMLInputElement).setSelectionRange(...marked);
      if (text) (field as HTMLInputElement).setRangeText(text, ...marked, 'end');
    }
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
  }

  /** What is about to be written stands behind the rest: the browser has noted the cursor before that was there. */
  goOnBehind(text: string): void {
    const field = this.field as HTMLInputElement;
    const end = field.selectionEnd! + text.length;
    field.addEventListener('input', () => field.setSelectionRange(end, end), { capture: true, once: true });
  }

  leave(): void {
    if (document.activeElement === this.field) this.origin.focus();
  }
}

/**
 * A scanner is a keyboard that types a code and Enter wherever the focus is, and only its speed tells it from a hand. So
 * its first letter has been written when that is known: it is taken back, and all others never get there.
 */
export class Scanner {
  private readonly begin: (event: KeyboardEvent) => void;
  private readonly isCode: (text: string) => boolean;
  private readonly scanned: (code: string) => void;
  private run = nothingTyped;
  /** Where the run is typed, if that is a field, and whether it stands there. */
  private place: Before | null = null;
  private isWritten = true;
  /** What the browser is about to write for the last key. */
  private coming = '';
  private waiting: ReturnType<typeof setTimeout> | undefined;

  /** `begin` may lead a hand's letter to another field before it is written. */
  constructor(
    begin: (event: KeyboardEvent) => void,
    isCode: (text: string) => boolean,
    scanned: (code: string) => void,
  ) {
    this.begin = begin;
    this.isCode = isCode;
    this.scanned = scanned;
    window.addEventListener('keydown', this.press, { capture: true });
    window.addEventListener('beforeinput', this.letIn, { capture: true });
    window.addEventListener('pointerdown', this.settle, { capture: true });
  }

  stop(): void {
    clearTimeout(this.waiting);
    window.removeEventListener('keydown', this.press, { capture: true });
    window.removeEventListener('beforeinput', this.letIn, { capture: true });
    window.removeEventListener('pointerdown', this.settle, { capture: true });
  }

  /** Whoever goes on with the mouse has finished typing, but a scanner may still be at it: only a field is typed in anew. */
  private readonly settle = ({ target }: Event): void => {
    this.writeNow();
    if (isTypingIn(target)) this.run = nothingTyped;
  };

  /**
   * An accent, an input method or a paste writes without a key of its own. No scanner does that: what comes next is a
   * hand's, and what waits comes first.
   */
  private readonly letIn = (event: InputEvent): void => {
    const isOfKey = !!event.data && event.data === this.coming;
    this.coming = '';
    if (isOfKey) return;
    const isLate = !this.isWritten;
    this.writeNow();
    this.run = nothingTyped;
    if (isLate && event.data && !event.isComposing) this.place?.goOnBehind(event.data);
  };

  private writeNow(): void {
    clearTimeout(this.waiting);
    if (!this.isWritten) this.write(this.run.text);
  }

  private readonly press = (event: KeyboardEvent): void => {
    // Capitals.
    if (['Shift', 'CapsLock'].includes(event.key)) return;
    const before = this.run.text;
    this.run = document.activeElement?.matches(takesCodes) ? nothingTyped : pressedWith(this.run, event);
    const { text, code } = this.run;
    this.coming = event.key;
    clearTimeout(this.waiting);
    const isHand = code === undefined ? text.length < 2 : !isCertain(code) && !this.isCode(code);
    if (isHand) {
      if (!this.isWritten) this.write(before);
      const origin = document.activeElement;
      this.begin(event);
      this.place = placeOf(document.activeElement, origin);
      return;
    }
    if (code === undefined && this.place && !this.place.canWait) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    this.coming = '';
    if (this.isWritten) this.place?.write();
    this.isWritten = code !== undefined;
    if (code === undefined) {
      this.waiting = setTimeout(() => this.write(text), patience);
    } else {
      this.place?.leave();
      this.scanned(code);
    }
  };

  private write(text: string): void {
    this.place?.write(text);
    this.isWritten = true;
  }
}

const placeOf = (field: Element | null, origin: Element | null): Before | null =>
  isTypingIn(field) && 'value' in field! ? new Before(field as Field, origin as HTMLElement) : null;
