import { Component, computed, inject, Injector, input, runInInjectionContext } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { dayOf, stampOf, type Day } from '../../../../books/core/days.ts';
import { DayInput } from '../../core/look/day-input.ts';
import { Draft } from './draft.ts';
import { changeField, readField, type ValueField } from './named-value.ts';
import type { Value } from './screen.ts';

/** One thing that the organisation chooses. */
@Component({
  selector: 'app-setting-field',
  imports: [DayInput, TranslocoPipe],
  templateUrl: './setting-field.html',
  styleUrl: './setting-field.css',
})
export class SettingFieldComponent {
  readonly field = input.required<ValueField>();
  /** Somebody has tried to save. */
  readonly isChecked = input(false);

  private readonly draft = inject(Draft);
  private readonly injector = inject(Injector);

  protected readonly value = computed(() => readField(this.field(), this.draft.chosen()));
  protected readonly day = computed(() => (this.value() ? dayOf(Number(this.value())) : null));
  protected readonly isLocked = computed(() => this.field().isLocked?.(this.draft.chosen()) ?? false);
  protected readonly problem = computed(() =>
    this.isChecked() ? (this.field().problem?.(this.draft.chosen()) ?? null) : null,
  );
  protected readonly choices = computed(() => {
    const { choices = [] } = this.field();
    return typeof choices === 'function' ? choices(this.draft.chosen()) : choices;
  });

  /** It shows at once, and goes back when the user does not agree to what it means. */
  protected async change(value: Value): Promise<void> {
    const before = this.draft.chosen();
    const now = changeField(this.field(), before, value);
    this.draft.take(now);
    const agrees = runInInjectionContext(this.injector, () => this.field().agree?.(now, before)) ?? true;
    if (agrees !== true && !(await agrees)) this.draft.take(before);
  }

  /** An emptied day takes the last one back. */
  protected changeDay(day: Day | null, input: DayInput): void {
    if (day) void this.change(stampOf(day));
    else input.value.set(this.day());
  }
}
