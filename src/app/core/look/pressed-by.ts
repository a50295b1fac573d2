import { DestroyRef, Directive, ElementRef, inject, input } from '@angular/core';
import { pressedKeys } from '../pressed-keys.ts';

/**
 * The keys that press a button while nothing on its page or in its dialog has the focus, as after a click beside a field.
 * What has it takes its keys itself.
 */
@Directive({ selector: 'button[pressedBy]' })
export class PressedBy {
  readonly pressedBy = input.required<readonly string[]>();
  private readonly button: HTMLButtonElement = inject(ElementRef).nativeElement;

  constructor() {
    const press = (event: KeyboardEvent) => this.press(event);
    // Ahead of the page behind a dialog, which keeps Ctrl+S from the browser.
    document.addEventListener('keydown', press, { capture: true });
    inject(DestroyRef).onDestroy(() => document.removeEventListener('keydown', press, { capture: true }));
  }

  private press(event: KeyboardEvent): void {
    if (event.defaultPrevented || !this.pressedBy().includes(pressedKeys(event))) return;
    // A dialog, or a calendar that was clicked beside its days.
    const front = [...document.querySelectorAll('.cdk-overlay-pane')].at(-1) ?? document.body;
    const isNowhere = event.target !== this.button && (event.target as Element).contains(this.button);
    if (!isNowhere || !front.contains(this.button)) return;
    event.preventDefault();
    // From there it is led to what is wrong.
    this.button.focus();
    this.button.click();
  }
}
