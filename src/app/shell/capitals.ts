import { Injectable } from '@angular/core';
import { isLetter, isTypingIn, searchForLetters } from '../core/pressed-keys.ts';

/** Whoever writes a word presses its second letter sooner than this, in milliseconds, also without practice. */
const soon = 250;

/** What writes on in a word, or behind one that is a single letter. An accent waits for its letter. */
const writesOn = (event: KeyboardEvent): boolean => isLetter(event) || [' ', 'Dead'].includes(event.key);

/**
 * Where letters go to a search, a capital is a shortcut or begins a name that is looked for. Only the hand tells which: in
 * a word the next letter follows soon.
 */
@Injectable({ providedIn: 'root' })
export class Capitals {
  private last: { event: KeyboardEvent; open: () => void; alone: ReturnType<typeof setTimeout> } | null = null;

  constructor() {
    // Where a click leads comes after that.
    window.addEventListener('pointerdown', () => this.settle(), { capture: true });
  }

  wait(event: KeyboardEvent, open: () => void): void {
    this.last = { event, open, alone: setTimeout(() => this.settle(), soon) };
  }

  /** Before the next key, if there is one, does anything. Answers whether the capital was a shortcut. */
  settle(next?: KeyboardEvent): boolean {
    const { last } = this;
    if (!last || next?.repeat) return false;
    this.last = null;
    clearTimeout(last.alone);
    const search = searchForLetters();
    const isWord = search && next && writesOn(next) && next.timeStamp - last.event.timeStamp < soon;
    if (!isWord) {
      last.open();
      return true;
    }
    // A dialog that was on its way has taken the focus.
    if (!isTypingIn(document.activeElement)) {
      search.focus();
      search.select();
    }
    document.execCommand('insertText', false, last.event.key);
    return false;
  }
}
