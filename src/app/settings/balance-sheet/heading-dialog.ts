import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { sameName } from '../../../../books/records/people/names.ts';
import { FormDialog } from '../../core/look/form-dialog.ts';
import { Wrong } from '../../core/look/wrong.ts';

export interface HeadingQuestion {
  /** Empty for a new one. */
  name: string;
  others: readonly string[];
}

/** Names a heading of the balance sheet. */
@Component({
  selector: 'app-heading-dialog',
  imports: [FormDialog, TranslocoPipe, Wrong],
  template: `
    <app-form-dialog
      [heading]="(question.name ? 'EDIT_HEADING' : 'ADD_NEW_HEADING') | transloco"
      [saveText]="'DONE' | transloco"
      (save)="submit(name.value.trim())"
    >
      <label class="field">
        <span>{{ 'NAME' | transloco }}</span>
        <input
          #name
          class="input"
          maxlength="100"
          autocomplete="off"
          [wrong]="problem() | transloco"
          [value]="question.name"
          (input)="problem.set(null)"
        />
        @if (problem(); as key) {
          <p class="error" role="alert">{{ key | transloco }}</p>
        }
      </label>
    </app-form-dialog>
  `,
})
export class HeadingDialog {
  protected readonly question = inject<HeadingQuestion>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, string>>(MatDialogRef);
  protected readonly problem = signal<string | null>(null);

  protected submit(name: string): void {
    const isTaken = this.question.others.some((other) => sameName(other, name));
    if (name && !isTaken) this.dialog.close(name);
    else this.problem.set(name ? 'CATEGORY_NAME_ALREADY_EXIST' : 'CATEGORY_NAME_IS_REQUIRED');
  }
}
