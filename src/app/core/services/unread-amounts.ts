import { effect, inject, Injectable, Injector } from '@angular/core';
import { Notices } from './notices.ts';

interface AmountField {
  host: HTMLElement;
  /** What was typed there and is no number; nothing when all is well. */
  unread: () => string | null;
  /** Why it does not count, where that is not that it is no number. */
  refusalKey?: () => string;
  /** Of a field that says itself what is wrong. */
  isTold?: boolean;
  /** It is a new name, which is made into something when it is asked about. */
  isName?: boolean;
  /** Where the user is only asked something, whether nothing is in the way any more. */
  focus: () => void | Promise<boolean>;
}

/** What was typed for an amount and is none, such as "12abc", stays where it is, and nothing is saved until it is mended. */
@Injectable({ providedIn: 'root' })
export class UnreadAmounts {
  private readonly notices = inject(Notices);
  private readonly injector = inject(Injector);
  private readonly fields = new Set<AmountField>();
  /** How to take back what was said of a field. */
  private readonly told = new WeakMap<AmountField, () => void>();

  constructor() {
    // Dialogs and pages with one form end here; what is typed in rows asks for itself.
    const hold = async (event: Event) => {
      const form = event.target as HTMLFormElement;
      // About new names on a page its save asks, once nothing else is missing.
      if (!form.closest('mat-dialog-container') && this.firstIn(form)?.isName) return;
      const mending = this.hold(form);
      if (!mending) return;
      event.preventDefault();
      event.stopPropagation();
      if (await mending) form.requestSubmit();
    };
    document.addEventListener('submit', (event) => void hold(event), { capture: true });
  }

  /** Answers how to forget it. */
  watch(field: AmountField): () => void {
    this.fields.add(field);
    return () => {
      this.fields.delete(field);
      this.told.get(field)?.();
    };
  }

  isAny = (place: Element): boolean => !!this.firstIn(place);

  /** Whether leaving the screen would lose an amount. A name that was only looked for is no loss. */
  isAnyAmount = (): boolean =>
    [...this.fields].some(({ host, isName, unread }) => !isName && host.isConnected && unread() !== null);

  /** New names come last: nothing is made for what is then refused. */
  private firstIn(place: Element): AmountField | undefined {
    const unread = [...this.fields].filter(({ host, unread }) => unread() !== null && place.contains(host));
    return unread.find(({ isName }) => !isName) ?? unread[0];
  }

  /**
   * Null when there is none in this part of the window. Else the user is led to it; answers whether that was enough. New
   * names are only asked about when `isComplete` says that they alone are missing.
   */
  hold(
    place: Element = [...document.querySelectorAll('mat-dialog-container')].at(-1) ?? document.body,
    isComplete = () => true,
  ): Promise<boolean> | null {
    const field = this.firstIn(place);
    if (!field) return null;
    this.notices.endNews();
    if (field.isName && !isComplete()) return Promise.resolve(false);
    this.tell(field);
    return Promise.resolve(field.focus()).then(Boolean);
  }

  /** Says what is wrong, until it is mended, or gone with its form. */
  tell(field: AmountField): void {
    const text = field.unread();
    if (text === null || field.isTold) return;
    this.told.get(field)?.();
    // Whoever types on without looking is still told, and of what stands there by now.
    const of = {
      get text() {
        return field.unread() ?? text;
      },
    };
    const toast = this.notices.problem(field.refusalKey?.() ?? 'NOT_AN_AMOUNT', of);
    const watching = effect(() => void (field.unread() ?? this.told.get(field)?.()), {
      injector: this.injector,
    });
    this.told.set(field, () => {
      watching.destroy();
      this.notices.close(toast);
    });
  }
}
