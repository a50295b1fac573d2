import { computed, effect, inject, Injectable, signal } from '@angular/core';
import { Notices, type Toast } from '../services/notices.ts';
import { UnreadAmounts } from '../services/unread-amounts.ts';

interface Told {
  list: HTMLElement;
  toast: Toast;
  /** Nothing has to be looked at any more before a save. */
  letSave: () => void;
}

/**
 * Says that what was typed in a list names none of its choices. The list is marked for as long as that is to be read, and
 * whoever saves without having chosen there again, perhaps without having looked, is led there once.
 */
@Injectable({ providedIn: 'root' })
export class UnfoundChoice {
  private readonly notices = inject(Notices);
  private readonly unread = inject(UnreadAmounts);
  private readonly told = signal<Told | null>(null);
  private readonly marked = computed(() => {
    const told = this.told();
    return told && this.notices.toasts().includes(told.toast) ? told.list : null;
  });

  constructor() {
    // The browser's own lists are marked from here, others do so themselves.
    effect((whenOver) => {
      const list = this.marked();
      if (!(list instanceof HTMLSelectElement)) return;
      list.ariaInvalid = 'true';
      list.ariaDescription = this.toldIn(list);
      whenOver(() => (list.ariaInvalid = list.ariaDescription = null));
    });
    document.addEventListener('change', ({ target }) => this.end(target));
  }

  toldIn = (list: HTMLElement): string | null => (this.marked() === list ? this.told()!.toast.message : null);

  tell(list: HTMLElement, text: string): void {
    // With each letter there is more of it.
    this.end(list);
    this.told()?.letSave();
    this.notices.remark('NOT_IN_THIS_LIST', { text }, 'error');
    const focus = () => {
      list.focus();
      // The message may be over by now.
      this.tell(list, text);
      this.told()!.letSave();
    };
    const letSave = this.unread.watch({ host: list, unread: () => text, isTold: true, focus });
    this.told.set({ list, toast: this.notices.toasts().at(-1)!, letSave });
  }

  /** Something else was chosen there, or found. */
  end(list: EventTarget | null): void {
    const told = this.told();
    if (!told || told.list !== list) return;
    told.letSave();
    this.notices.close(told.toast);
    this.told.set(null);
  }
}
