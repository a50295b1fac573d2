import { afterNextRender, Directive, inject, Injector, signal } from '@angular/core';

/** What was tapped must not move away under the finger, in milliseconds. */
const tap = 300;

/**
 * Whoever taps a field gets a keyboard over the lower part of the window, which few systems tell the page. So all that
 * can be typed in moves above it for as long as somebody types.
 */
@Directive({
  host: { '[class.lifted]': 'isLifted()', '(click)': 'begin($event)', '(focusout)': 'end()' },
})
export class AboveKeyboard {
  private readonly injector = inject(Injector);
  protected readonly isLifted = signal(false);
  private ending: ReturnType<typeof setTimeout> | undefined;

  protected begin(event: MouseEvent): void {
    const field = event.target as HTMLElement;
    if ((event as PointerEvent).pointerType !== 'touch' || !field.matches('input')) return;
    clearTimeout(this.ending);
    this.isLifted.set(true);
    afterNextRender(() => field.scrollIntoView({ block: 'center' }), { injector: this.injector });
  }

  protected end(): void {
    clearTimeout(this.ending);
    this.ending = setTimeout(() => this.isLifted.set(false), tap);
  }
}
