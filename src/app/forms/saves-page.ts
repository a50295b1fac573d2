import { Directive, ElementRef, inject } from '@angular/core';
import { pressedKeys } from '../core/pressed-keys.ts';
import { Dialogs } from '../core/services/dialogs.ts';

/** The button that saves a page: Ctrl+S presses it, wherever on the page one is. */
@Directive({ selector: 'button[savesPage]', host: { '(document:keydown)': 'press($event)' } })
export class SavesPage {
  private readonly button: HTMLButtonElement = inject(ElementRef).nativeElement;
  private readonly dialogs = inject(Dialogs);

  protected press(event: KeyboardEvent): void {
    if (event.defaultPrevented || pressedKeys(event) !== 'Ctrl+S') return;
    // The browser must never save the page.
    event.preventDefault();
    if (this.dialogs.isCovered() || this.button.ariaDisabled) return;
    // The field that is being typed in takes what it holds.
    this.button.focus();
    this.button.click();
  }
}
