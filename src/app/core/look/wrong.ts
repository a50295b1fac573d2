import { DestroyRef, Directive, inject, input, type OnChanges } from '@angular/core';

let fields = 0;

/** Marks a field as wrong, and says why to whoever cannot see where the message stands. */
@Directive({
  selector: '[wrong]',
  host: { '[attr.aria-invalid]': '!!wrong() || null', '[attr.aria-describedby]': 'wrong() ? place : null' },
})
export class Wrong implements OnChanges {
  readonly wrong = input<string | false | null>();
  protected readonly place = `wrong-${++fields}`;
  private said: HTMLElement | undefined;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.said?.remove());
  }

  ngOnChanges(): void {
    const reason = this.wrong();
    if (!reason) return this.said?.remove();
    // Beside the field it would belong to the label. It is no second text to be found on the page.
    this.said ??= Object.assign(document.createElement('p'), { id: this.place, hidden: true });
    this.said.title = reason;
    document.body.append(this.said);
  }
}
