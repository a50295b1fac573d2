import { Component, input } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { AskedSlice } from './asked-slice.ts';

/** Stands where rows will stand: that they take their time, or that they did not come. */
@Component({
  selector: 'app-not-yet',
  imports: [TranslocoPipe],
  template: `
    @if (asked().hasFailed()) {
      <div class="empty">
        <p>{{ 'SOMETHING_WENT_WRONG' | transloco }}</p>
        <button type="button" class="btn" (click)="asked().tryAgain()">{{ 'TRY_AGAIN' | transloco }}</button>
      </div>
    } @else if (asked().isOpen()) {
      <progress class="progress" [attr.aria-label]="'PREPARING_DATA' | transloco"></progress>
    }
  `,
})
export class NotYet {
  readonly asked = input.required<Pick<AskedSlice<never>, 'hasFailed' | 'isOpen' | 'tryAgain'>>();
}
