import { afterNextRender, Component, ElementRef, inject, input } from '@angular/core';
import { Icon } from '../../core/look/icon.ts';

/** A page before sign-in that has nothing more to ask: what was done, and where to go on. */
@Component({
  selector: 'app-entry-done',
  imports: [Icon],
  host: { role: 'group', 'aria-labelledby': 'done', 'aria-describedby': 'done-text' },
  template: `
    <app-icon name="check_circle" />
    <h1 id="done" tabindex="-1">{{ heading() }}</h1>
    <p id="done-text" class="soft" role="status">{{ text() }}</p>
    <ng-content />
  `,
  styleUrls: ['./entry-page.css', './entry-done.css'],
})
export class EntryDone {
  readonly heading = input.required<string>();
  readonly text = input.required<string>();

  constructor() {
    const page: HTMLElement = inject(ElementRef).nativeElement;
    // The form that brought someone here is gone, and the focus with it: Enter leads on, if anything does.
    afterNextRender(() => (page.querySelector<HTMLElement>('.main') ?? page.querySelector('h1'))!.focus());
  }
}
