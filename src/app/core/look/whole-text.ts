import { afterEveryRender, type AfterRenderRef, Directive, ElementRef, inject, Injector } from '@angular/core';

/**
 * Typing replaces what stands in the field, whether one came by key or by mouse. Who wants to change a part of it
 * clicks once more.
 */
@Directive({
  selector: '[wholeText]',
  host: {
    '(focus)': 'begin()',
    '(mousedown)': 'press($event)',
    '(input)': 'isTyped = true',
    '(blur)': 'end()',
  },
})
export class WholeText {
  private readonly field = inject<ElementRef<HTMLInputElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  protected isTyped = false;
  private isClicked = false;
  private watching: AfterRenderRef | undefined;

  protected begin(): void {
    this.field.select();
    // What the program writes there is replaced, too: together with the focus, or after a question that was answered.
    let shown: string | null = null;
    const select = () => {
      if (this.isTyped || !this.isHere() || this.field.value === shown) return;
      shown = this.field.value;
      this.field.select();
    };
    this.watching?.destroy();
    this.watching = afterEveryRender(select, { injector: this.injector });
  }

  protected end(): void {
    this.watching?.destroy();
    this.isTyped = this.isClicked = false;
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
