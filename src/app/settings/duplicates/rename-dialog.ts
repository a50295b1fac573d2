import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { FormDialog } from '../../core/look/form-dialog.ts';
import { Notices } from '../../core/services/notices.ts';
import { Records } from '../../forms/services/records.ts';
import type { NamedKind } from './kinds.ts';
import { Wrong } from '../../core/look/wrong.ts';

export interface RenameDialogData {
  kind: NamedKind;
  row: never;
}

const folded = (name: string) => name.trim().toLowerCase();

/** Gives one of two namesakes a name of its own. */
@Component({
  selector: 'app-rename-accounts',
  imports: [FormDialog, TranslocoPipe, Wrong],
  template: `
    <app-form-dialog
      [heading]="'RENAME' | transloco"
      [saveText]="'SAVE' | transloco"
      [isSaving]="isSaving()"
      [problem]="problem()"
      (save)="submit(field.value)"
    >
      <label class="field">
        <span>{{ 'NAME' | transloco }}</span>
        <input
          #field
          class="input"
          autocomplete="off"
          [wrong]="problem() || null | transloco"
          [value]="name"
          (input)="problem.set('')"
        />
      </label>
    </app-form-dialog>
  `,
})
export class RenameDialog {
  protected readonly dialog = inject(MatDialogRef);
  private readonly data = inject<RenameDialogData>(MAT_DIALOG_DATA);
  private readonly notices = inject(Notices);
  private readonly records = inject(Records);

  protected readonly name = this.data.kind.nameOf(this.data.row);
  protected readonly problem = signal('');
  protected readonly isSaving = signal(false);

  protected async submit(typed: string): Promise<void> {
    const { kind, row } = this.data;
    const name = typed.trim();
    if (name === this.name.trim()) return this.dialog.close();
    const others = kind.rows(this.records.office()).filter((other) => kind.keyOf(other) !== kind.keyOf(row));
    const isTaken = others.some((other) => folded(kind.nameOf(other)) === folded(name));
    this.problem.set(!name ? 'ROW_WITHOUT_NAME' : isTaken ? 'NAME_IS_TAKEN' : '');
    if (this.problem() || this.isSaving()) return;
    this.isSaving.set(true);
    const { kind: saving, form, opened } = kind.renamed(row, name);
    const saved = await this.records.save(saving, form, opened);
    this.isSaving.set(false);
    if (this.notices.outcome(saved, { key: 'SAVED_NAMED', of: { name } })) this.dialog.close();
  }
}
