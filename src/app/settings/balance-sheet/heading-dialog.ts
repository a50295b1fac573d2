import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { sameName } from '../../../../books/records/people/names.ts';
import { DialogFrame } from '../../core/look/dialog-frame.ts';

export interface HeadingQuestion {
  /** Empty for a new one. */
  name: string;
  others: readonly string[];
}

/** Names a heading of the balance sheet. */
@Component({
  selector: 'app-heading-dialog',
  imports: [DialogFrame, TranslocoPipe],
  template: `
    <form novalidate (submit)="$event.preventDefault(); submit(name.value.trim())">
      <app-dialog [heading]="(question.name ? 'EDIT_HEADING' : 'ADD_NEW_HEADING') | transloco">
        <label class="field">
          <span>{{ 'NAME' | transloco }}</span>
          <input
            #name
            class="input"
            maxlength="100"
            autocomplete="off"
            [attr.aria-invalid]="!!problem() || null"
            [value]="question.name"
            (input)="problem.set(null)"
          />
          @if (problem(); as key) {
            <p class="error" role="alert">{{ key | transloco }}</p>
          }
        </label>
        <ng-container foot>
          <button type="button" class="btn" (click)="dialog.close()">{{ 'CANCEL' | transloco }} <kbd>Esc</kbd></button>
          <button type="submit" class="btn main">{{ 'DONE' | transloco }} <kbd>Enter</kbd></button>
        </ng-container>
      </app-dialog>
    </form>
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
