import { Directive, ElementRef, inject, output } from '@angular/core';
import { Dialogs } from '../core/services/dialogs.ts';

const steps = ['ArrowDown', 'ArrowUp', 'PageDown', 'PageUp', 'Home', 'End'];

/** A list with something of it beside: whoever comes to the page and steps through rows means those of the list. */
@Directive({ selector: '[pageStep]', host: { '(document:keydown)': 'press($event)' } })
export class PageSteps {
  readonly pageStep = output<void>();
  private readonly dialogs = inject(Dialogs);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected press(event: KeyboardEvent): void {
    const isHere = (event.target as HTMLElement).contains(this.host) && !event.defaultPrevented;
    if (!isHere || !steps.includes(event.key) || this.dialogs.hasDialog()) return;
    event.preventDefault();
    this.pageStep.emit();
  }
}
