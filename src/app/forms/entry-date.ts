import { Component, computed, inject, model, viewChild } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { dayOf, stampOf, type Day } from '../../../books/core/days/days.ts';
import { DayInput } from '../core/look/day-input.ts';
import { earliestDay } from './services/first-date.ts';
import { Records } from './services/records.ts';

/** When something has happened, which the books may be too young for. */
@Component({
  selector: 'app-entry-date',
  imports: [DayInput, TranslocoPipe],
  template: `
    <label class="field">
      <span>{{ 'DATE' | transloco }}</span>
      <app-day-input
        required
        isPast
        isBooked
        [earliest]="earliest()"
        [value]="dayOf(date())"
        [refusal]="notEarlier"
        (valueChange)="date.set(stampOf($event!))"
      />
    </label>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class EntryDate {
  readonly date = model.required<number>();

  private readonly office = inject(Records).office;
  private readonly field = viewChild.required(DayInput);
  protected readonly earliest = computed(() => earliestDay(this.office()));
  protected readonly notEarlier = (day: Day) => (day < this.earliest() ? 'DATE_BEFORE_BOOKS' : null);
  protected readonly dayOf = dayOf;
  protected readonly stampOf = stampOf;

  focus(): void {
    this.field().focus();
  }
}
