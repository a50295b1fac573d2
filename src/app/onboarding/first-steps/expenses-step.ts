import { Component, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { FirstSteps } from './first-steps.ts';

/** What money is usually spent on, so that expenses find their account. */
@Component({
  selector: 'app-expenses-step',
  imports: [TranslocoPipe],
  template: `
    <fieldset>
      <legend class="unseen">{{ 'EXPENSES_STEP' | transloco }}</legend>
      @for (expense of steps.expenses(); track expense.key) {
        <label>
          <input type="checkbox" [checked]="expense.isWanted" (change)="toggle(expense.key)" />
          {{ expense.textKey | transloco }}
        </label>
      }
    </fieldset>
  `,
  styleUrl: './steps.css',
  styles: `
    fieldset {
      display: grid;
      grid-template-columns: 1fr 1fr 1fr;
    }
  `,
})
export class ExpensesStep {
  protected readonly steps = inject(FirstSteps);

  protected toggle(key: string): void {
    this.steps.expenses.update((expenses) =>
      expenses.map((expense) => (expense.key === key ? { ...expense, isWanted: !expense.isWanted } : expense)),
    );
  }
}
