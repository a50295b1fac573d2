import { ChangeDetectionStrategy, Component, type ElementRef, inject, input, output, viewChild } from '@angular/core';
import { Dialogs } from '../services/dialogs.ts';
import { Icon } from './icon.ts';

/**
 * The field that searches what stands below it, with each letter, also with those that are typed while no field has the
 * focus. What Enter has opened was found: the next word begins anew. The key that leads there may stand inside.
 */
@Component({
  selector: 'app-search-field',
  imports: [Icon],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { '(document:keydown)': 'press($event)' },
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
        [value]="text()"
        (input)="typed.emit(search.value)"
        (keydown.enter)="search.select()"
        (keydown.escape)="search.value && $event.stopPropagation()"
      />
      <ng-content />
    </label>
  `,
  styles: `
    :host {
      display: block;
    }
    /* The cross that empties it, drawn with two lines. */
    input::-webkit-search-cancel-button {
      appearance: none;
      width: 12px;
      height: 12px;
      background:
        linear-gradient(45deg, transparent 46%, var(--ink-faint) 0 54%, transparent 0),
        linear-gradient(-45deg, transparent 46%, var(--ink-faint) 0 54%, transparent 0);
      cursor: pointer;
    }
  `,
})
export class SearchField {
  readonly label = input.required<string>();
  /** What is looked for already. */
  readonly text = input('');
  readonly typed = output<string>();
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('search');
  private readonly dialogs = inject(Dialogs);

  /**
   * Who has just come by a shortcut types on at once: the letter is written where the focus is by then. Beside a form it
   * was meant for one of the form's fields.
   */
  protected press(event: KeyboardEvent): void {
    if (this.dialogs.isTypedNowhere(event) && !document.querySelector('main :is(form, app-typed-page)')) this.focus();
  }

  focus(): void {
    const field = this.field().nativeElement;
    field.focus();
    field.select();
  }

  clear(): void {
    const field = this.field().nativeElement;
    field.value = '';
    field.focus();
    this.typed.emit('');
  }
}
