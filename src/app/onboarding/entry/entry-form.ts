import { booleanAttribute, Component, input, output } from '@angular/core';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import type { Problem } from './entry-field.ts';
import { FormProblem } from './form-problem.ts';

/** A page before sign-in: what it is for, its fields, one button, and below it the other ways, marked `after`. */
@Component({
  selector: 'app-entry-form',
  imports: [FormProblem, LoadingBtn],
  template: `
    <form novalidate (submit)="$event.preventDefault(); send.emit()">
      <header>
        <h1>{{ heading() }}</h1>
        <p class="soft">{{ intro() }}</p>
      </header>
      <ng-content />
      <app-form-problem [problem]="problem()" />
      <button type="submit" class="btn main" [loadingBtn]="busy()">{{ action() }}</button>
    </form>
    <footer><ng-content select="[after]" /></footer>
  `,
  styleUrls: ['./entry-page.css', './entry-form.css'],
  // The room for what may have to be said is there before, so that nothing moves when it is.
  host: { '[style.padding-bottom.px]': 'problem() ? (problem()!.field ? 36 : 0) : 56' },
})
export class EntryForm {
  readonly heading = input.required<string>();
  readonly intro = input('');
  readonly action = input.required<string>();
  readonly busy = input(false, { transform: booleanAttribute });
  readonly problem = input<Problem | null>(null);
  readonly send = output<void>();
}
