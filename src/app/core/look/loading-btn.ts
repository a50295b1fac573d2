import { booleanAttribute, Component, ElementRef, inject, input } from '@angular/core';

/**
 * A button whose action is under way: it shows that, and pressing it again does nothing. It keeps the focus,
 * which a disabled button would lose, also when there is nothing more to do.
 */
@Component({
  selector: 'button[loadingBtn]',
  host: {
    '[attr.aria-disabled]': 'loadingBtn() || idle() || null',
    '[attr.aria-busy]': 'loadingBtn() || null',
  },
  template: `
    @if (loadingBtn()) {
      <span class="spinner" aria-hidden="true"></span>
    }
    @if (loadingBtn() && loadingText()) {
      {{ loadingText() }}
    } @else {
      <ng-content />
    }
  `,
})
export class LoadingBtn {
  readonly loadingBtn = input(false, { transform: booleanAttribute });
  readonly idle = input(false, { transform: booleanAttribute });
  /** Stands in for the label meanwhile, such as "Saving". */
  readonly loadingText = input('');

  constructor() {
    const ignore = (event: Event) => {
      if (!this.loadingBtn() && !this.idle()) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    };
    // Heard before the button's own listeners, and before the form that Enter would send.
    inject<ElementRef<HTMLElement>>(ElementRef).nativeElement.addEventListener('click', ignore, { capture: true });
  }
}
