import { Directive, ElementRef, inject } from '@angular/core';

/** Where something is entered, and the button behind it. */
const stops = ':is(input:not([type=checkbox], [type=radio], [readonly]), select):not(:disabled), [type=submit]';
/** Fields that are filled in by themselves are gone through by who is in one of them. */
const following = '[data-follows]';

/**
 * For every form that books something: Enter leads to the next field, and from the last one to the button. Nothing is
 * posted that was not looked at.
 */
@Directive({ selector: '[leadsOn]', host: { '(keydown.enter)': 'press($event)' } })
export class LeadsOn {
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;

  protected press(event: Event): void {
    const field = event.target as HTMLElement;
    // In an open list it chooses.
    if (event.defaultPrevented || !field.matches('input, select:not(:open)')) return;
    // From the last one of a part the key does what it does in the whole form.
    if (!this.nextTo(field)) return;
    event.preventDefault();
    this.from(field);
  }

  /** Unless somebody has led on from there already. */
  from(field: HTMLElement): void {
    if (document.activeElement === field) this.nextTo(field)?.focus();
  }

  private nextTo(field: HTMLElement): HTMLElement | undefined {
    const isNext = (stop: HTMLElement) =>
      field.compareDocumentPosition(stop) & Node.DOCUMENT_POSITION_FOLLOWING &&
      (!stop.closest(following) || !!field.closest(following));
    return [...this.host.querySelectorAll<HTMLElement>(stops)].find(isNext);
  }
}
