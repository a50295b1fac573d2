import { CdkConnectedOverlay, CdkOverlayOrigin } from '@angular/cdk/overlay';
import {
  afterNextRender,
  afterRenderEffect,
  booleanAttribute,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  Injector,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { dayNumber, stampOf, today, type Day } from '../../../../books/core/days/days.ts';
import { thisDay } from '../today.ts';
import { DISPLAY_SETTINGS } from '../services/display-settings.ts';
import { UnreadAmounts } from '../services/unread-amounts.ts';
import { Calendar } from './calendar.ts';
import { Icon } from './icon.ts';
import { dayFromText, dayLabel } from '../../../../books/core/days/typed-day.ts';
import { WholeText } from './whole-text.ts';
import { Wrong } from './wrong.ts';

/**
 * A day, typed in any usual way or picked from a calendar (Alt and arrow down). What is no day stays as it was typed and
 * says so, and no form in which it stands is saved.
 */
@Component({
  selector: 'app-day-input',
  imports: [Calendar, CdkConnectedOverlay, CdkOverlayOrigin, Icon, TranslocoPipe, WholeText, Wrong],
  template: `
    <span class="input" cdkOverlayOrigin #box="cdkOverlayOrigin">
      <input
        #field
        wholeText
        autocomplete="off"
        aria-haspopup="dialog"
        [attr.aria-label]="label() || null"
        [wrong]="problem() || invalid() || null | transloco: { example: example() }"
        [placeholder]="placeholder()"
        [disabled]="disabled()"
        [value]="text()"
        (input)="typed.set(field.value); refused.set(null)"
        (keydown.enter)="goOn($event)"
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
    @if (daysAhead(); as count) {
      <span class="ahead">{{ 'IN_DAYS' | transloco: { count } }}</span>
    }
    @if (problem(); as key) {
      <p class="error" role="alert">{{ key | transloco: { example: example() } }}</p>
    }
    <ng-template
      cdkConnectedOverlay
      [cdkConnectedOverlayOffsetY]="4"
      [cdkConnectedOverlayOrigin]="box"
      [cdkConnectedOverlayOpen]="isOpen()"
      (detach)="isOpen() && close()"
      (overlayOutsideClick)="leaveCalendar()"
    >
      <!-- Whoever has pressed waits for it: a busy browser has no idle moment. -->
      @defer (on immediate) {
        <app-calendar
          #calendar
          class="drop"
          role="dialog"
          [attr.aria-label]="'CALENDAR' | transloco"
          [day]="value()"
          [min]="earliest()"
          (picked)="pick($event)"
        />
      }
    </ng-template>
  `,
  styles: `
    :host {
      position: relative;
      display: block;
      min-width: 0;
    }
    /* Beside the name of the field, where nothing moves. */
    .ahead {
      position: absolute;
      right: 0;
      bottom: calc(100% + 4px);
      color: var(--warn);
      font-size: var(--text-s);
      line-height: 16px;
    }
    app-calendar {
      width: 280px;
    }
    .error {
      margin: var(--s1) 0 0;
      font-size: var(--text-s);
    }
  `,
})
export class DayInput {
  /** What counts: the field shows it whenever nobody is typing. */
  readonly value = input<Day | null>(null);
  readonly valueChange = output<Day | null>();
  /** The first day that the calendar offers. */
  readonly earliest = input<Day | null>(null);
  /** Of what has happened: a date alone is the last such day. */
  readonly isPast = input(false, { transform: booleanAttribute });
  /** Of what lies ahead: without its year, the next such day from here on. */
  readonly since = input<Day | null>(null);
  /** Of the end of a period: its beginning. */
  readonly begun = input<Day | null>(null);
  /** Of what is booked: says when that day is still to come, which is mostly a slip. */
  readonly isBooked = input(false, { transform: booleanAttribute });
  /** Why nobody can mean a day here, such as tomorrow for what has happened, as the key of a text. */
  readonly refusal = input<(day: Day) => string | null>(() => null);
  /** There must be a day: an emptied field keeps the one that it had. */
  readonly required = input(false, { transform: booleanAttribute });
  readonly placeholder = input('');
  /** For fields without a visible label, as in tables. */
  readonly label = input('');
  readonly disabled = input(false, { transform: booleanAttribute });
  /** Why what it holds cannot stay, as the key of a text. */
  readonly invalid = input<string | false | null>();
  readonly touch = output<void>();

  private readonly settings = inject(DISPLAY_SETTINGS);
  private readonly language = toSignal(inject(TranslocoService).langChanges$, { requireSync: true });
  private readonly monthFirst = computed(() => this.settings().dateFormat === 1);
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private readonly overlay = viewChild.required(CdkConnectedOverlay);
  private readonly calendar = viewChild('calendar');

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);

  protected readonly isOpen = signal(false);
  protected readonly typed = linkedSignal<Day | null, string | null>({ source: this.value, computation: () => null });
  protected readonly refused = signal<string | null>(null);
  /** Another one may have been refused since it was chosen: the books can begin later. */
  protected readonly problem = computed(() => {
    const day = this.value();
    return this.typed() === null ? day && this.refusal()(day) : this.refused();
  });
  protected readonly text = computed(() => this.typed() ?? this.labelOf(this.value()));
  protected readonly daysAhead = computed(() => {
    const day = this.isBooked() && !this.problem() && this.value();
    return day ? Math.max(0, dayNumber(stampOf(day)) - dayNumber(stampOf(thisDay()))) : 0;
  });
  protected readonly example = computed(() => this.labelOf(today()));

  constructor() {
    const unread = () => this.problem() && this.typed();
    const field = { host: this.host, unread, isTold: true, focus: () => this.focus() };
    inject(DestroyRef).onDestroy(inject(UnreadAmounts).watch(field));
    // The calendar comes after its place was chosen, for something without any size.
    afterRenderEffect(() => void (this.calendar() && this.overlay().overlayRef.updatePosition()));
  }

  focus(): void {
    this.field().nativeElement.focus();
  }

  protected finish(): void {
    const typed = this.typed();
    if (typed === null) return;
    const refusal = this.refusal();
    const [isPast, since, begun] = [this.isPast(), this.since(), this.begun()];
    const where = { isPast, since, begun, fits: (meant: Day) => !refusal(meant) };
    const day = dayFromText(typed, this.monthFirst(), this.language(), where);
    this.refused.set(day === undefined ? 'DAY_NOT_READ' : day && refusal(day));
    if (this.refused()) return;
    if (day || !this.required()) this.valueChange.emit(day!);
    this.typed.set(null);
    // Angular sees nothing to put back where what was typed was never drawn, or is written like the day that counts.
    afterNextRender(() => (this.field().nativeElement.value = this.text()), { injector: this.injector });
  }

  /** Enter leads nowhere from what is no day. */
  protected goOn(event: Event): void {
    this.finish();
    if (!this.problem()) return;
    event.preventDefault();
    event.stopPropagation();
  }

  protected pick(day: Day): void {
    this.typed.set(this.labelOf(day));
    this.finish();
    this.field().nativeElement.dispatchEvent(new Event('change', { bubbles: true }));
    this.close();
  }

  /** It stands elsewhere on the page: who goes on from there has left the field, too. */
  protected leaveCalendar(): void {
    this.isOpen.set(false);
    this.host.dispatchEvent(new FocusEvent('focusout', { relatedTarget: document.activeElement }));
  }

  protected close(): void {
    this.isOpen.set(false);
    this.focus();
  }

  private labelOf = (day: Day | null): string => (day ? dayLabel(day, this.monthFirst(), this.language()) : '');
}
