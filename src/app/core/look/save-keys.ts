import { booleanAttribute, Component, input } from '@angular/core';

/** On the button that saves: Enter where that saves, too; from where it does something else, Ctrl+S. */
@Component({
  selector: 'kbd[saveKeys]',
  template: `@if (byEnter()) {
      <span class="enter">Enter</span>
    }
    <span>Ctrl S</span>`,
  styles: `
    :host {
      display: inline-grid;
      justify-items: center;
    }
    span {
      grid-area: 1 / 1;
    }
  `,
})
export class SaveKeys {
  readonly byEnter = input(false, { transform: booleanAttribute });
}
