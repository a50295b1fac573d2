import { Directive, ElementRef, inject } from '@angular/core';
import { LeadsOn } from './leads-on.ts';

/** Enter opens a list, and sends the form once something was chosen there; where something is booked it leads on. */
@Directive({
  selector: 'form[sentByChoice]',
  host: { '(change)': 'chosen = $event.target', '(keydown.enter)': 'press($event)' },
})
export class SentByChoice {
  private readonly form: HTMLFormElement = inject(ElementRef).nativeElement;
  private readonly leadsOn = inject(LeadsOn, { optional: true });
  /** What was changed last. */
  protected chosen: EventTarget | null = null;

  protected press(event: Event): void {
    const isChosen = event.target === this.chosen && (event.target as Element).matches('select:not(:open)');
    if (!isChosen || this.leadsOn) return;
    event.preventDefault();
    this.form.querySelector<HTMLElement>('[type=submit]')!.click();
  }
}
