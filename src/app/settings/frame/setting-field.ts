import { afterNextRender, Component, computed, inject, Injector, input, runInInjectionContext } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import type { Chosen } from '../../../../books/core/settings/chosen.ts';
import { dayOf, stampOf, type Day } from '../../../../books/core/days/days.ts';
import { DayInput } from '../../core/look/day-input.ts';
import { Notices } from '../../core/services/notices.ts';
import { paperLanguage } from '../../output/paper-words.ts';
import { Draft } from './draft.ts';
import { changeField, readField, type ValueField } from './named-value.ts';
import type { Agreement, Value } from './screen.ts';
import { Wrong } from '../../core/look/wrong.ts';

/** One thing that the organisation chooses. */
@Component({
  selector: 'app-setting-field',
  imports: [DayInput, TranslocoPipe, Wrong],
  templateUrl: './setting-field.html',
  styleUrl: './setting-field.css',
})
export class SettingFieldComponent {
  readonly field = input.required<ValueField>();
  /** Somebody has tried to save. */
  readonly isChecked = input(false);

  private readonly draft = inject(Draft);
  private readonly injector = inject(Injector);
  private readonly notices = inject(Notices);
  private readonly language = toSignal(inject(TranslocoService).langChanges$, { requireSync: true });

  protected readonly value = computed(() => readField(this.field(), this.draft.chosen()));
  protected readonly ownLabel = computed(() => this.field().ownLabel?.(this.draft.chosen()));
  protected readonly day = computed(() => (this.value() ? dayOf(Number(this.value())) : null));
  protected readonly lock = computed(() => this.field().lockKey?.(this.draft.chosen()) ?? null);
  protected readonly problem = computed(() =>
    this.isChecked() ? (this.field().problem?.(this.draft.chosen()) ?? null) : null,
  );
  protected readonly printedIn = computed(() => (this.field().isPrinted ? paperLanguage(this.language()) : undefined));
  protected readonly choices = computed(() => {
    const { choices = [] } = this.field();
    return typeof choices === 'function' ? choices(this.draft.chosen(), this.language()) : choices;
  });

  /** It shows at once, and goes back when the user does not agree to what it means. */
  protected change(value: Value): void {
    const before = this.draft.chosen();
    const now = changeField(this.field(), before, value, this.draft.stored());
    this.draft.take(now);
    const agreement = runInInjectionContext(this.injector, () => this.field().agree?.(now, before) ?? true);
    if (agreement !== true) this.draft.askFirst(this.settle(agreement, now, before));
  }

  private async settle(agreement: Agreement, now: Chosen, before: Chosen): Promise<boolean> {
    // Where nobody could be asked, nobody has agreed.
    const agreed = await Promise.resolve(agreement).catch((error) => {
      console.error(error);
      this.notices.error('SOMETHING_WENT_WRONG', true);
      return false;
    });
    if (agreed === true) return true;
    // The control goes back only from what it has shown.
    await new Promise<void>((shown) => afterNextRender(() => shown(), { injector: this.injector }));
    this.draft.take(agreed || before, now);
    return !!agreed;
  }

  /** A day that could not be saved is not even taken. */
  protected readonly refusalOf = (day: Day): string | null => {
    const now = changeField(this.field(), this.draft.chosen(), stampOf(day), this.draft.stored());
    return this.field().problem?.(now) ?? null;
  };

  protected changeDay(day: Day | null): void {
    if (day) this.change(stampOf(day));
  }

  protected keepOut(event: InputEvent): void {
    const { letters } = this.field();
    if (letters && event.data && !letters.test(event.data)) event.preventDefault();
  }

  protected tellLock(): void {
    const key = this.lock();
    if (key) this.notices.warn(key, true);
  }
}
