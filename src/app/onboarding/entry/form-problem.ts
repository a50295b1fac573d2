import { Component, input } from '@angular/core';
import type { Problem } from './entry-field.ts';

/** What is wrong with a form as a whole; what is about one field stands there. */
@Component({
  selector: 'app-form-problem',
  template: `
    @if (problem() && !problem()!.field) {
      <p role="alert">{{ problem()!.text }}</p>
    }
  `,
  styles: `
    :host {
      display: contents;
    }
    p {
      padding: 10px 12px;
      border-radius: var(--round);
      background: var(--bad-wash);
      color: var(--bad);
    }
  `,
})
export class FormProblem {
  readonly problem = input.required<Problem | null>();
}
