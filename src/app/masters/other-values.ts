import { Component, computed, inject, input, output } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { numberText } from '../../../books/core/money/money-text.ts';
import { DISPLAY_SETTINGS } from '../core/services/display-settings.ts';

type Values = Readonly<Record<string, unknown>>;

/** Where two that become one say different things: what the form does not hold, to be taken instead. */
@Component({
  selector: 'app-other-values',
  imports: [TranslocoPipe],
  template: `
    @if (others().length) {
      <p>{{ 'BOTH_SAY_OTHERWISE' | transloco }}</p>
      <dl>
        @for (other of others(); track other.name) {
          <dt>{{ other.labelKey | transloco }}</dt>
          <dd>
            <button type="button" class="btn" (click)="take.emit(other.values)">{{ other.text }}</button>
          </dd>
        }
      </dl>
    }
  `,
  styles: `
    dl {
      display: grid;
      grid-template-columns: max-content minmax(0, 1fr);
      align-items: center;
      gap: var(--s2) var(--s4);
      margin: var(--s3) 0 var(--s5);
    }
    dd {
      margin: 0;
    }
    .btn {
      max-width: 100%;
      height: auto;
      min-height: var(--control);
      white-space: pre-line;
      text-align: start;
    }
  `,
})
export class OtherValues {
  readonly fields = input.required<readonly { name: string; labelKey: string }[]>();
  readonly kept = input.required<Values>();
  readonly duplicate = input.required<Values>();
  readonly form = input.required<Values>();
  readonly take = output<Values>();

  private readonly settings = inject(DISPLAY_SETTINGS);

  protected readonly others = computed(() =>
    this.fields().flatMap(({ name, labelKey }) => {
      const [form, ...both] = [this.form(), this.kept(), this.duplicate()].map((values) => this.textOf(values[name]));
      if (both.some((text) => !text) || both[0] === both[1]) return [];
      // Whichever was taken, the one that was there before can be taken back.
      const isTaken = form === both[1];
      const value = (isTaken ? this.kept() : this.duplicate())[name];
      return [{ name, labelKey, text: both[isTaken ? 0 : 1], values: { [name]: value } }];
    }),
  );

  private textOf = (value: unknown): string =>
    typeof value === 'number' ? (value ? numberText(value, this.settings(), 2) : '') : String(value ?? '').trim();
}
