import { ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { Icon } from './icon.ts';

/** The field that searches what stands below it, with each letter. */
@Component({
  selector: 'app-search-field',
  imports: [Icon],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <label class="input">
      <app-icon name="search" />
      <input
        #search
        type="search"
        autocomplete="off"
        spellcheck="false"
        [attr.aria-label]="label()"
        [placeholder]="label()"
        (input)="typed.emit(search.value)"
        (keydown.escape)="search.value && $event.stopPropagation()"
      />
    </label>
  `,
  styles: `
    :host {
      display: block;
    }
    input::-webkit-search-cancel-button {
      display: none;
    }
  `,
})
export class SearchField {
  readonly label = input.required<string>();
  readonly typed = output<string>();
}
