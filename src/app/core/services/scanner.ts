import { DestroyRef, inject, Injectable } from '@angular/core';
import { goOn } from '../look/tab-stops.ts';
import { isTypingIn } from '../pressed-keys.ts';
import { isCertain, nothingTyped, pressedWith } from '../scanned-keys.ts';
import { Notices } from './notices.ts';

/** A screen that adds scanned products, whatever has the focus. */
export interface ScannerTarget {
  /** Whether a product has this code. Without one, 2 or 3 quick keys and Enter count as typed by hand. */
  isCode(text: string): boolean;
  scanned(code: string): void;
  /** Called for each key before it is written. May move the focus to the field that the key belongs to. */
  lead?(event: KeyboardEvent): void;
}

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** The field in which a code began, as it was before. */
class FieldBefore {
  private readonly field: Field;
  private readonly origin: HTMLElement;
  private readonly value: string;
  private readonly selection: readonly [number | null, number | null];

  /** `origin` had the focus when the first key was pressed. */
  constructor(field: Field, origin: HTMLElement) {
    this.field = field;
    this.origin = origin;
    this.value = field.value;
    const { selectionStart = null, selectionEnd = null } = field as HTMLInputElement;
    this.selection = [selectionStart, selectionEnd];
  }

  restore(): void {
    const { field, origin, selection, value } = this;
    field.value = value;
    // Lists, and fields such as those for e-mail addresses, have no selection.
    if (selection[0] !== null) (field as HTMLInputElement).setSelectionRange(...selection);
    for (const type of ['input', 'change']) field.dispatchEvent(new Event(type, { bubbles: true }));
    if (document.activeElement === field && origin !== field) origin.focus();
  }
}

/**
 * Recognises the codes of a scanner, which is a very fast keyboard that ends each code with Enter. A code is taken back
 * from the field that has the focus, and given to the current screen. Screens without products leave it in text fields;
 * it never becomes a number there.
 */
@Injectable({ providedIn: 'root' })
export class Scanner {
  private readonly notices = inject(Notices);
  private target: ScannerTarget | null = null;
  private run = nothingTyped;
  private before: FieldBefore | null = null;
  private lastEnter: KeyboardEvent | null = null;

  constructor() {
    window.addEventListener('keydown', (event) => this.press(event), { capture: true });
  }

  /** Gives all codes to `target` for as long as the screen that calls this is shown. */
  use(target: ScannerTarget): void {
    this.target = target;
    inject(DestroyRef).onDestroy(() => {
      if (this.target === target) this.target = null;
    });
  }

  /** Whether this Enter was pressed by the scanner. */
  endsCode = (event: KeyboardEvent): boolean => event === this.lastEnter;

  private press(event: KeyboardEvent): void {
    const origin = document.activeElement;
    // A field for codes keeps them on every screen.
    const target = origin?.matches('[takesCodes]') ? null : this.target;
    const run = pressedWith(this.run, event);
    // Shift belongs to the next key.
    if (run === this.run) return;
    this.run = run;
    const { text, code = '' } = run;
    if (isCertain(code) || (code && target?.isCode(code))) {
      this.lastEnter = event;
      if (!this.take(code, target)) return;
      event.preventDefault();
      return event.stopImmediatePropagation();
    }
    target?.lead?.(event);
    if ([...text].length <= 1) this.before = null;
    const field = document.activeElement;
    // The first keys of a code may not have reached a field.
    if (text && isTypingIn(field) && 'value' in field!) {
      this.before ??= new FieldBefore(field as Field, origin as HTMLElement);
    }
  }

  /** Returns whether the Enter that ends the code has done its work. */
  private take(code: string, target: ScannerTarget | null): boolean {
    const field = document.activeElement as HTMLElement;
    if (!target && field.matches(textField)) {
      // The code stays, and Enter leads on: it must not save a form that is still being filled in. Password managers type
      // as fast, and mean it.
      const leadsOn = !!field.closest('form') && !field.matches('textarea, [role=combobox], [type=password]');
      if (leadsOn) goOn(field, false);
      return leadsOn;
    }
    this.before?.restore();
    if (target) target.scanned(code);
    else this.notices.warn('CODE_NOT_ENTERED', true, { code });
    return true;
  }
}

/** Fields for numbers are known by the keyboard that touch screens show for them. */
const textField =
  'textarea, input:not([inputmode=decimal], [inputmode=numeric], [type=number], [type=checkbox], [type=radio])';
