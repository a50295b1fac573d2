import { Directive, ElementRef, inject, input } from '@angular/core';
import { pressedKeys } from '../pressed-keys.ts';

/**
 * The keys that press a button while nothing on its page or in its dialog has the focus, as after a click beside a field.
 * What has it takes its keys itself.
 */
@Directive({ selector: 'button[pressedBy]', host: { '(document:keydown)': 'press($event)' } })
export class PressedBy {
  readonly pressedBy = input.required<readonly string[]>();
  private readonly button: HTMLButtonElement = inject(ElementRef).nativeElement;

  protected press(event: KeyboardEvent): void {
    const front = [...document.querySelectorAll('mat-dialog-container')].at(-1) ?? document.body;
    const isNowhere = (event.target as Element).contains(this.button) && front.contains(this.button);
    if (event.defaultPrevented || !isNowhere || !this.pressedBy().includes(pressedKeys(event))) return;
    event.preventDefault();
    this.button.click();
  }
}
