import { Component, computed, inject, input } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { settingOptions } from '../../../../../books/core/settings/setting-options.ts';
import { Notices } from '../../../core/services/notices.ts';
import { Records } from '../../../forms/services/records.ts';
import { SettingService } from '../../../forms/services/setting.ts';
import { type LongFigure, longFigureTexts } from './long-figure.ts';

const mostDecimals = Math.max(...settingOptions('qty-rate'));

/** Says what a figure with too many decimals counts as, and lets figures of its kind have more. */
@Component({
  selector: 'app-long-figure-note',
  imports: [TranslocoPipe],
  host: { class: 'figure-note' },
  template: `
    <p class="note" role="status">{{ 'FIGURE_TOO_LONG' | transloco: texts() }}</p>
    @if (wanted() > settings()[figure().kind]) {
      <button type="button" class="link" (click)="allow()">{{ 'ALLOW_MORE_DECIMALS' | transloco }}</button>
    }
  `,
  styles: `
    :host {
      min-height: 18px;
      margin-top: 4px;
    }
  `,
})
export class LongFigureNote {
  readonly figure = input.required<LongFigure>();
  private readonly records = inject(Records);
  private readonly chosen = inject(SettingService);
  private readonly notices = inject(Notices);

  protected readonly settings = computed(() => this.records.office().settings);
  protected readonly texts = computed(() => longFigureTexts(this.figure(), this.settings()));
  protected readonly wanted = computed(() => {
    const decimals = String(this.figure().entered).split('.')[1]?.length ?? 0;
    return Math.min(decimals, mostDecimals);
  });

  protected async allow(): Promise<void> {
    if (await this.chosen.changeSettings({ [this.figure().kind]: this.wanted() })) return;
    this.notices.error('SOMETHING_WENT_WRONG', true);
  }
}
