import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { DialogFrame } from '../core/look/dialog-frame.ts';

/** Answers the new name. */
@Component({
  selector: 'app-edit-device-name',
  imports: [DialogFrame, TranslocoPipe],
  template: `
    <form novalidate (submit)="$event.preventDefault(); submit(name.value)">
      <app-dialog [heading]="'EDIT_DEVICE_NAME' | transloco">
        <label class="field">
          <span>{{ 'DEVICE_NAME' | transloco }}</span>
          <input
            #name
            class="input"
            maxlength="100"
            [value]="before"
            [attr.aria-invalid]="isEmpty()"
            (input)="isEmpty.set(false)"
          />
        </label>
        @if (isEmpty()) {
          <p class="error" role="alert">{{ 'DEVICE_EMPTY_MSG' | transloco }}</p>
        }
        <ng-container foot>
          <button type="button" class="btn" (click)="dialog.close()">{{ 'CANCEL' | transloco }} <kbd>Esc</kbd></button>
          <button type="submit" class="btn main">{{ 'OK' | transloco }} <kbd>Enter</kbd></button>
        </ng-container>
      </app-dialog>
    </form>
  `,
  styles: `
    .error {
      margin-top: var(--s2);
    }
  `,
})
export class EditDeviceNameComponent {
  protected readonly before = inject<string>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, string>>(MatDialogRef);
  protected readonly isEmpty = signal(false);

  protected submit(name: string): void {
    if (name.trim()) this.dialog.close(name);
    else this.isEmpty.set(true);
  }
}
