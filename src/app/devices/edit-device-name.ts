import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { FormDialog } from '../core/look/form-dialog.ts';
import { Wrong } from '../core/look/wrong.ts';

/** Answers the new name. */
@Component({
  selector: 'app-edit-device-name',
  imports: [FormDialog, TranslocoPipe, Wrong],
  template: `
    <app-form-dialog
      [heading]="'EDIT_DEVICE_NAME' | transloco"
      [saveText]="'OK' | transloco"
      [problem]="isEmpty() ? 'DEVICE_EMPTY_MSG' : null"
      (save)="submit(name.value)"
    >
      <label class="field">
        <span>{{ 'DEVICE_NAME' | transloco }}</span>
        <input
          #name
          class="input"
          maxlength="100"
          [value]="before"
          [wrong]="isEmpty() ? ('DEVICE_EMPTY_MSG' | transloco) : null"
          (input)="isEmpty.set(false)"
        />
      </label>
    </app-form-dialog>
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
