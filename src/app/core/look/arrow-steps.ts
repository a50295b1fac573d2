import { Directive, ElementRef, inject } from '@angular/core';
import { farFrom } from './far-steps.ts';

/**
 * Up and down through a list of links or buttons, from its search field and back to it. For Tab the list is one place,
 * however long it is: where one is in it. There one is from the beginning, until something is looked for.
 */
@Directive({ selector: '[arrowSteps]', host: { '(keydown)': 'press($event)', '(focusin)': 'enter($event)' } })
export class ArrowSteps {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;

  protected press(event: KeyboardEvent): void {
    if (event.key === 'Tab') return this.leave(event);
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const entry = event.target as HTMLElement;
    // In the search they lead through what is written.
    const far = entry.matches('input') ? undefined : farFrom(entry, this.entries(), event.key);
    if (!step && !far) return;
    event.preventDefault();
    if (step) this.go(step);
    else far!.focus();
  }

  private entries = () => [...this.host.querySelectorAll<HTMLElement>('button, a')];

  private go(step: number, options?: FocusOptions): void {
    const places = [...this.host.querySelectorAll<HTMLElement>('input, button, a')];
    const focused = document.activeElement as HTMLElement;
    const isEmpty = focused.matches('input:placeholder-shown');
    const place = (isEmpty && this.host.querySelector<HTMLElement>('[aria-current]')) || focused;
    (places[places.indexOf(place) + step] ?? place).focus(options);
  }

  /** The browser goes on from the end of the list, and from an empty search to where one is. */
  private leave({ shiftKey, target }: KeyboardEvent): void {
    if ((target as Element).matches('input')) return shiftKey ? undefined : this.go(-1, { preventScroll: true });
    this.entries()
      .at(shiftKey ? 0 : -1)!
      .focus({ preventScroll: true });
  }

  protected enter({ relatedTarget, target }: FocusEvent): void {
    const isByKey = relatedTarget && (target as Element).matches(':is(button, a):focus-visible');
    if (!isByKey || this.host.contains(relatedTarget as Node)) return;
    this.host.querySelector<HTMLElement>('[aria-current]')?.focus();
  }
}
