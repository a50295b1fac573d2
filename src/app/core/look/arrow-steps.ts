import { Directive, ElementRef, inject } from '@angular/core';

/**
 * Up and down through a list of links or buttons, from its search field and back to it. For Tab the list is one place,
 * however long it is: where one is in it.
 */
@Directive({ selector: '[arrowSteps]', host: { '(keydown)': 'press($event)', '(focusin)': 'enter($event)' } })
export class ArrowSteps {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;

  protected press(event: KeyboardEvent): void {
    if (event.key === 'Tab') return this.leave(event);
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    const places = [...this.host.querySelectorAll<HTMLElement>('input, button, a')];
    places[places.indexOf(document.activeElement as HTMLElement) + step]?.focus();
  }

  /** The browser goes on from the end of the list. */
  private leave({ shiftKey, target }: KeyboardEvent): void {
    if ((target as Element).matches('input')) return;
    const entries = this.host.querySelectorAll<HTMLElement>('button, a');
    entries[shiftKey ? 0 : entries.length - 1].focus({ preventScroll: true });
  }

  protected enter({ relatedTarget, target }: FocusEvent): void {
    const isByKey = relatedTarget && (target as Element).matches(':is(button, a):focus-visible');
    if (!isByKey || this.host.contains(relatedTarget as Node)) return;
    this.host.querySelector<HTMLElement>('[aria-current]')?.focus();
  }
}
