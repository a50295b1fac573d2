import { afterRenderEffect, Injectable, signal, type Signal } from '@angular/core';

/** How long what was found stays marked, in milliseconds. */
const marked = 3000;

/** What somebody has chosen in the search; its page shows where that stands, also when it has yet to open. */
@Injectable({ providedIn: 'root' })
export class FoundSetting {
  private readonly name = signal<string | null>(null);
  private timer = 0;

  show(name: string | null): void {
    clearTimeout(this.timer);
    this.name.set(name);
    this.timer = window.setTimeout(() => this.name.set(null), marked);
  }

  /** For a page whose entries bear their names as ids. */
  shownIn(page: HTMLElement): Signal<string | null> {
    afterRenderEffect(() => {
      const entry = this.name() && page.querySelector<HTMLElement>(`[id="${this.name()}"]`);
      if (!entry) return;
      entry.scrollIntoView({ block: 'center', behavior: 'smooth' });
      entry.querySelector<HTMLElement>('input, select, textarea, button')?.focus({ preventScroll: true });
    });
    return this.name;
  }
}
