import { Directive, ElementRef, inject } from '@angular/core';

/** Up and down through a list of links or buttons, from its search field and back to it. */
@Directive({ selector: '[arrowSteps]', host: { '(keydown)': 'press($event)' } })
export class ArrowSteps {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;

  protected press(event: KeyboardEvent): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step) return;
    event.preventDefault();
    const places = [...this.host.querySelectorAll<HTMLElement>('input, button, a')];
    places[places.indexOf(document.activeElement as HTMLElement) + step]?.focus();
  }
}
