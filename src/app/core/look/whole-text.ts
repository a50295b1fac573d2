import { afterNextRender, Directive, ElementRef, inject, Injector } from '@angular/core';

/**
 * Typing replaces what stands in the field, whether one came by key or by mouse. Who wants to change a part of it
 * clicks once more.
 */
@Directive({
  selector: 'input[wholeText]',
  host: {
    '(focus)': 'begin()',
    '(mousedown)': 'press($event)',
    '(input)': 'isTyped = true',
    '(blur)': 'isTyped = isClicked = false',
  },
})
export class WholeText {
  private readonly field = inject<ElementRef<HTMLInputElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  protected isTyped = false;
  protected isClicked = false;

  protected begin(): void {
    this.field.select();
    // What is written into the field together with the focus is replaced, too.
    const select = () => this.isHere() && !this.isTyped && this.field.select();
    afterNextRender(select, { injector: this.injector });
  }

  /** For what is not replaced: typing goes on behind it. */
  goOn(): void {
    this.isTyped = true;
    this.field.setSelectionRange(this.field.value.length, this.field.value.length);
  }

  protected press(event: MouseEvent): void {
    const { selectionStart, selectionEnd, value } = this.field;
    const isWhole = selectionStart === 0 && selectionEnd === value.length;
    const keeps = !this.isClicked && (isWhole || !this.isHere());
    this.isClicked = true;
    if (!keeps || event.button) return;
    // The browser would put the cursor between the characters.
    event.preventDefault();
    this.field.focus();
  }

  private isHere = (): boolean => document.activeElement === this.field;
}
