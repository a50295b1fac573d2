import { Component, input } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';

/** A page without anything to save: what is done on it is done at once. What it is mostly for stands beside its title. */
@Component({
  selector: 'app-plain-page',
  imports: [TranslocoPipe],
  template: `
    <div class="page-head">
      <h1>{{ titleKey() | transloco }}</h1>
      <ng-content select="[head]" />
    </div>
    @if (noteKey(); as key) {
      <p class="soft">{{ key | transloco }}</p>
    }
    <ng-content />
  `,
  styles: `
    :host {
      display: block;
      width: 100%;
      max-width: 720px;
      margin-bottom: var(--s5);
    }
    .page-head {
      margin-bottom: var(--s4);
    }
    p {
      margin: calc(-1 * var(--s3)) 0 var(--s4);
    }
  `,
})
export class PlainPage {
  readonly titleKey = input.required<string>();
  readonly noteKey = input('');
}
