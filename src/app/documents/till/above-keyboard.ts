import { afterNextRender, DestroyRef, Directive, inject, Injector, signal } from '@angular/core';

/** Moves the screen above an on-screen keyboard, if the system reports one, and keeps the focused field in view. */
@Directive({ host: { '[class.lifted]': 'covered() > 0', '[style.padding-bottom.px]': 'covered()' } })
export class AboveKeyboard {
  /** The height of the keyboard in pixels. */
  protected readonly covered = signal(0);

  constructor() {
    const injector = inject(Injector);
    const viewport = window.visualViewport;
    const measure = () => {
      // Zooming makes the viewport smaller, too, but covers nothing.
      const visible = viewport!.height * viewport!.scale;
      this.covered.set(Math.max(0, Math.round(document.documentElement.clientHeight - visible)));
      const show = () => document.activeElement?.scrollIntoView({ block: 'center' });
      if (this.covered()) afterNextRender(show, { injector });
    };
    viewport?.addEventListener('resize', measure);
    inject(DestroyRef).onDestroy(() => viewport?.removeEventListener('resize', measure));
  }
}
