import { afterNextRender, Component, type ElementRef, input, viewChild } from '@angular/core';
import { Icon } from '../../core/look/icon.ts';

/** A page before sign-in that has nothing more to ask: what was done, and where to go on. */
@Component({
  selector: 'app-entry-done',
  imports: [Icon],
  template: `
    <app-icon name="check_circle" />
    <h1 #title tabindex="-1">{{ heading() }}</h1>
    <p class="soft" role="status">{{ text() }}</p>
    <ng-content />
  `,
  styleUrls: ['./entry-page.css', './entry-done.css'],
})
export class EntryDone {
  readonly heading = input.required<string>();
  readonly text = input.required<string>();
  private readonly title = viewChild.required<ElementRef<HTMLElement>>('title');

  constructor() {
    // The form that brought someone here is gone, and the focus with it: the next key begins at the news.
    afterNextRender(() => this.title().nativeElement.focus());
  }
}
