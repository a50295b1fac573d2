import { Directive, ElementRef, inject } from '@angular/core';

/**
 * Typing replaces what stands in the field, whether one came by key or by mouse. Who wants to change a part of it
 * clicks once more.
 */
@Directive({
  selector: 'input[wholeText]',
  host: { '(focus)': 'field.select()', '(mousedown)': 'press($event)', '(blur)': 'isClicked = false' },
})
export class WholeText {
  protected readonly field = inject<ElementRef<HTMLInputElement>>(ElementRef).nativeElement;
  protected isClicked = false;

  protected press(event: MouseEvent): void {
    const { selectionStart, selectionEnd, value } = this.field;
    const isWhole = selectionStart === 0 && selectionEnd === value.length;
    const keeps = !this.isClicked && (isWhole || document.activeElement !== this.field);
    this.isClicked = true;
    if (!keeps || event.button) return;
    // The browser would put the cursor between the characters.
    event.preventDefault();
    this.field.focus();
  }
}
