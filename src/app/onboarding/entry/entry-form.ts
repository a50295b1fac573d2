import { booleanAttribute, Component, computed, input, output } from '@angular/core';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import type { Problem } from './entry-field.ts';

/** A page before sign-in: what it is for, its fields, one button, and below it the other ways, marked `after`. */
@Component({
  selector: 'app-entry-form',
  imports: [LoadingBtn],
  template: `
    <form novalidate (submit)="$event.preventDefault(); send.emit()">
      <header>
        <h1>{{ heading() }}</h1>
        <div class="said">
          <p class="soft" [class.gone]="isRefused()">{{ intro() }}</p>
          @if (isRefused()) {
            <p class="refusal" role="alert">{{ problem()!.text }}</p>
          }
        </div>
      </header>
      <ng-content />
      <button type="submit" class="btn main" [loadingBtn]="busy()">{{ action() }}</button>
    </form>
    <footer><ng-content select="[after]" /></footer>
  `,
  styleUrls: ['./entry-page.css', './entry-form.css'],
  styles: `
    /* What is wrong takes the place of what the page is for: nothing moves under the hand that presses the button. */
    .said {
      display: grid;
      min-height: 40px;
    }
    .said > p {
      grid-area: 1 / 1;
    }
    .gone {
      visibility: hidden;
    }
    .refusal {
      color: var(--bad);
    }
  `,
})
export class EntryForm {
  readonly heading = input.required<string>();
  readonly intro = input('');
  readonly action = input.required<string>();
  readonly busy = input(false, { transform: booleanAttribute });
  readonly problem = input<Problem | null>(null);
  readonly send = output<void>();
  /** As a whole; what is about one field stands there. */
  protected readonly isRefused = computed(() => !!this.problem() && !this.problem()!.field);
}
