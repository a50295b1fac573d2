import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import type { StoreFormField } from '../../../../books/core/settings/online-store.ts';
import { sameName } from '../../../../books/records/people/names.ts';
import { FormDialog } from '../../core/look/form-dialog.ts';
import { Wrong } from '../../core/look/wrong.ts';

export interface FormFieldQuestion {
  /** Without one a new field is made. */
  field?: StoreFormField;
  /** The labels of all others. */
  others: readonly string[];
}

/** Ten letters and digits, under which answers to the field are kept. */
const newName = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(10)), (byte) => (byte % 32).toString(32)).join('');

/** Words a question of one's own to visitors of the online store. */
@Component({
  selector: 'app-form-field-dialog',
  imports: [FormDialog, TranslocoPipe, Wrong],
  template: `
    <app-form-dialog
      [heading]="'CUSTOM_FORM_TITLE' | transloco"
      [saveText]="'DONE' | transloco"
      [leaveText]="'CLOSE' | transloco"
      (save)="submit()"
    >
      <label class="field">
        <span>{{ 'LABEL' | transloco }}</span>
        <input
          #label
          class="input"
          maxlength="100"
          autocomplete="off"
          [wrong]="problem() | transloco"
          [value]="field().label"
          (input)="change({ label: label.value })"
        />
        @if (problem(); as key) {
          <p class="error" role="alert">{{ key | transloco }}</p>
        }
      </label>
      <label class="field">
        <span>{{ 'PLACEHOLDER' | transloco }}</span>
        <input
          #placeholder
          class="input"
          maxlength="200"
          autocomplete="off"
          [placeholder]="'OPTIONAL' | transloco"
          [value]="field().placeholder"
          (input)="change({ placeholder: placeholder.value })"
        />
      </label>
      <fieldset>
        <legend>{{ 'INPUT_TYPE' | transloco }}</legend>
        @for (kind of kinds; track kind.type) {
          <label class="ticked">
            <input
              type="radio"
              name="type"
              [checked]="field().type === kind.type"
              (change)="change({ type: kind.type })"
            />
            {{ kind.labelKey | transloco }}
          </label>
        }
      </fieldset>
      <label class="ticked">
        <input
          #required
          type="checkbox"
          [checked]="field().required"
          (change)="change({ required: required.checked ? 1 : 0 })"
        />
        {{ 'REQUIRED' | transloco }}
      </label>
    </app-form-dialog>
  `,
  styles: `
    .field,
    fieldset {
      margin-bottom: var(--s4);
    }
    fieldset {
      margin-inline: 0;
      padding: 0;
      border: 0;
    }
    legend {
      margin-bottom: var(--s1);
      padding: 0;
      color: var(--ink-soft);
      font-size: var(--text-s);
    }
    fieldset > .ticked {
      padding: 4px 0;
    }
  `,
})
export class FormFieldDialog {
  private readonly question = inject<FormFieldQuestion>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, StoreFormField>>(MatDialogRef);

  protected readonly kinds = [
    { type: 0, labelKey: 'TEXT' },
    { type: 1, labelKey: 'TEXTAREA' },
  ] as const;
  protected readonly field = signal<StoreFormField>(
    this.question.field ?? { type: 0, name: newName(), label: '', placeholder: '', required: 0 },
  );
  protected readonly problem = signal<string | null>(null);

  protected change(changes: Partial<StoreFormField>): void {
    this.field.update((field) => ({ ...field, ...changes }));
    this.problem.set(null);
  }

  protected submit(): void {
    const { label } = this.field();
    const isTaken = this.question.others.some((other) => sameName(other, label));
    if (label.trim() && !isTaken) return this.dialog.close(this.field());
    const takenKey = this.question.field ? 'FIELD_NAME_ALREADY_EXIST' : 'FIELD_ALREADY_EXISTS';
    this.problem.set(isTaken ? takenKey : 'LABLE_CANNOT_BE_BLANK');
  }
}
