import { Component, inject, signal } from '@angular/core';
import { MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { DialogFrame } from '../core/look/dialog-frame.ts';

/** What the server is told, whatever the language. */
const reasons = [
  { titleKey: 'NOT_MY_DEVICE', description: 'Not My Device' },
  { titleKey: 'NO_LONGER_USED', description: 'No Longer Used' },
  { titleKey: 'LOST_STOLEN', description: 'Lost Stolen' },
];

/** Answers why a device is given up. */
@Component({
  selector: 'app-remove-device',
  imports: [DialogFrame, TranslocoPipe],
  template: `
    <form novalidate (submit)="$event.preventDefault(); submit()">
      <app-dialog [heading]="'REASON_TO_REMOVE_DEVICE' | transloco">
        <div role="radiogroup" [attr.aria-label]="'REASON_TO_REMOVE_DEVICE' | transloco">
          @for (reason of reasons; track reason.titleKey) {
            <label class="ticked">
              <input type="radio" name="reason" (change)="chosen.set(reason.description); isMissing.set(false)" />
              {{ reason.titleKey | transloco }}
            </label>
          }
        </div>
        @if (isMissing()) {
          <p class="error" role="alert">{{ 'PLEASE_SELECT_REASON' | transloco }}</p>
        }
        <ng-container foot>
          <button type="button" class="btn" (click)="dialog.close()">{{ 'CANCEL' | transloco }} <kbd>Esc</kbd></button>
          <button type="submit" class="btn danger">{{ 'REMOVE' | transloco }}</button>
        </ng-container>
      </app-dialog>
    </form>
  `,
  styles: `
    .ticked + .ticked {
      margin-top: var(--s2);
    }
    .error {
      margin-top: var(--s2);
    }
  `,
})
export class RemoveDeviceComponent {
  protected readonly dialog = inject<MatDialogRef<unknown, string>>(MatDialogRef);
  protected readonly reasons = reasons;
  protected readonly chosen = signal('');
  protected readonly isMissing = signal(false);

  protected submit(): void {
    if (this.chosen()) this.dialog.close(this.chosen());
    else this.isMissing.set(true);
  }
}
