import { CdkConnectedOverlay, CdkOverlayOrigin } from '@angular/cdk/overlay';
import {
  booleanAttribute,
  Component,
  computed,
  type ElementRef,
  inject,
  input,
  model,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import type { Day } from '../../../../books/core/days.ts';
import { DISPLAY_SETTINGS } from '../services/display-settings.ts';
import { Calendar } from './calendar.ts';
import { Icon } from './icon.ts';
import { dayFromText, dayLabel } from '../../../../books/core/typed-day.ts';
import { WholeText } from './whole-text.ts';

/** A day, typed in any usual way or picked from a calendar (Alt and arrow down). What is no day is not taken. */
@Component({
  selector: 'app-day-input',
  imports: [Calendar, CdkConnectedOverlay, CdkOverlayOrigin, Icon, TranslocoPipe, WholeText],
  template: `
    <span class="input" cdkOverlayOrigin #box="cdkOverlayOrigin">
      <input
        #field
        wholeText
        autocomplete="off"
        aria-haspopup="dialog"
        [attr.aria-label]="label() || null"
        [attr.aria-invalid]="invalid() || null"
        [placeholder]="placeholder()"
        [disabled]="disabled()"
        [value]="text()"
        (input)="typed.set(field.value)"
        (keydown.enter)="finish()"
        (keydown.alt.arrowdown)="isOpen.set(true); $event.preventDefault()"
        (blur)="finish(); touch.emit()"
      />
      <!-- For the mouse; the keyboard opens the calendar from the field. -->
      <button
        type="button"
        tabindex="-1"
        aria-hidden="true"
        [disabled]="disabled()"
        [title]="'CALENDAR' | transloco"
        (click)="isOpen.set(!isOpen())"
      >
        <app-icon name="calendar_today" />
      </button>
    </span>
    <ng-template
      cdkConnectedOverlay
      [cdkConnectedOverlayOffsetY]="4"
      [cdkConnectedOverlayOrigin]="box"
      [cdkConnectedOverlayOpen]="isOpen()"
      (detach)="isOpen() && close()"
      (overlayOutsideClick)="isOpen.set(false)"
    >
      @defer {
        <app-calendar
          class="drop"
          role="dialog"
          [attr.aria-label]="'CALENDAR' | transloco"
          [day]="value()"
          [min]="earliest()"
          (picked)="value.set(fitting()($event)); close()"
        />
      }
    </ng-template>
  `,
  styles: `
    :host {
      display: block;
      min-width: 0;
    }
    app-calendar {
      width: 280px;
    }
  `,
})
export class DayInput {
  readonly value = model<Day | null>(null);
  /** The first day that the calendar offers. */
  readonly earliest = input<Day | null>(null);
  /** What is taken in place of a day that nobody can mean here, such as tomorrow for what has happened. */
  readonly fitting = input<(day: Day) => Day>((day) => day);
  /** There must be a day: an emptied field keeps the one that it had. */
  readonly required = input(false, { transform: booleanAttribute });
  readonly placeholder = input('');
  /** For fields without a visible label, as in tables. */
  readonly label = input('');
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly invalid = input(false, { transform: booleanAttribute });
  readonly touch = output<void>();

  private readonly settings = inject(DISPLAY_SETTINGS);
  private readonly language = toSignal(inject(TranslocoService).langChanges$, { requireSync: true });
  private readonly monthFirst = computed(() => this.settings().dateFormat === 1);
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');

  protected readonly isOpen = signal(false);
  protected readonly typed = signal<string | null>(null);
  protected readonly text = computed(() => {
    const day = this.value();
    return this.typed() ?? (day ? dayLabel(day, this.monthFirst(), this.language()) : '');
  });

  focus(): void {
    this.field().nativeElement.focus();
  }

  protected finish(): void {
    const day = this.typed() === null ? undefined : dayFromText(this.typed()!, this.monthFirst(), this.language());
    if (day) this.value.set(this.fitting()(day));
    else if (day === null && !this.required()) this.value.set(null);
    this.typed.set(null);
  }

  protected close(): void {
    this.isOpen.set(false);
    this.focus();
  }
}
