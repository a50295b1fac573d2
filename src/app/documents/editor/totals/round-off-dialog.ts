import { Component, inject } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { DialogFrame } from '../../../core/look/dialog-frame.ts';
import { CurrencyPipe } from '../../../core/look/pipes.ts';
import { DISPLAY_SETTINGS } from '../../../core/services/display-settings.ts';
import { roundOffSuggestions, type RoundOff } from './round-off.ts';

/** Offers rounder totals; answers the one that was chosen. */
@Component({
  selector: 'app-amount-round-off',
  imports: [CurrencyPipe, DialogFrame, TranslocoPipe],
  template: `
    <app-dialog [heading]="'ROUND_OFF' | transloco">
      <p class="soft">{{ 'ACTUAL_AMOUNT' | transloco }} {{ total | CurrencyPipe: settings() }}</p>
      @for (suggestion of suggestions; track suggestion.change) {
        <button type="button" class="btn offer" (click)="dialog.close(suggestion)">
          <b>{{ suggestion.total | CurrencyPipe: settings() }}</b>
          <span [class]="suggestion.change > 0 ? 'more' : 'less'">
            {{ suggestion.change > 0 ? '(+)' : '(-)' }} {{ suggestion.change | CurrencyPipe: settings() }}
          </span>
        </button>
      } @empty {
        <p>{{ 'NOTHING_TO_ROUND' | transloco }}</p>
      }
      <p class="soft">{{ 'ANOTHER_TOTAL' | transloco }}</p>
      <ng-container foot>
        <button type="button" class="btn" (click)="dialog.close()">{{ 'CLOSE' | transloco }} <kbd>Esc</kbd></button>
      </ng-container>
    </app-dialog>
  `,
  styles: `
    .offer {
      display: flex;
      justify-content: space-between;
      width: 100%;
      margin-top: var(--s2);
    }
    b {
      font-weight: 600;
    }
    p + p,
    .offer + p {
      margin-top: var(--s3);
    }
    .more {
      color: var(--good);
    }
    .less {
      color: var(--bad);
    }
  `,
})
export class AmountRoundOffComponent {
  protected readonly total = inject<{ total: number }>(MAT_DIALOG_DATA).total;
  protected readonly dialog = inject<MatDialogRef<unknown, RoundOff>>(MatDialogRef);
  protected readonly settings = inject(DISPLAY_SETTINGS);
  protected readonly suggestions = roundOffSuggestions(this.total);
}
