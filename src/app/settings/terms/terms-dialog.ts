import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { termsFormOf } from '../../../../books/records/documents/kept-terms.ts';
import type { TermsCondition } from '../../../../books/records/record-types.ts';
import { DialogFrame } from '../../core/look/dialog-frame.ts';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import { Records } from '../../forms/services/records.ts';
import { Wrong } from '../../core/look/wrong.ts';

/** Writes terms, or changes them. Enter begins another line of theirs. */
@Component({
  selector: 'app-terms-dialog',
  imports: [DialogFrame, LoadingBtn, TranslocoPipe, Wrong],
  template: `
    <form novalidate (submit)="$event.preventDefault(); submit(text.value, usual.checked)">
      <app-dialog [heading]="'TERMS_AND_CONDITIONS' | transloco">
        <textarea
          #text
          class="input"
          spellcheck="false"
          [attr.aria-label]="'TERMS_AND_CONDITIONS' | transloco"
          [wrong]="problem() === 'PLEASE_WRITE_TERMS' && (problem() | transloco)"
          [value]="opened?.text ?? ''"
          (focus)="text.select()"
          (input)="problem.set(null)"
        ></textarea>
        <label class="ticked">
          <input #usual type="checkbox" [checked]="opened?.isDefault" />
          <span>
            {{ 'MAKE_DEFAULT' | transloco }}
            <span class="note">{{ 'MAKE_DEFAULT_TXT' | transloco }}</span>
          </span>
        </label>
        @if (problem(); as key) {
          <p class="error" role="alert">{{ key | transloco }}</p>
        }
        <ng-container foot>
          <button type="button" class="btn" (click)="dialog.close()">{{ 'CLOSE' | transloco }} <kbd>Esc</kbd></button>
          <button type="submit" class="btn main" [loadingBtn]="isSaving()" [loadingText]="'SAVING' | transloco">
            {{ 'SAVE' | transloco }}
          </button>
        </ng-container>
      </app-dialog>
    </form>
  `,
  styles: `
    textarea {
      field-sizing: content;
      min-height: 120px;
      max-height: 50vh;
      margin-bottom: var(--s3);
    }
    .error {
      margin-top: var(--s2);
    }
  `,
})
export class TermsDialog {
  protected readonly dialog = inject<MatDialogRef<unknown>>(MatDialogRef);
  private readonly records = inject(Records);
  private readonly terms = inject<{ terms?: TermsCondition }>(MAT_DIALOG_DATA).terms;
  protected readonly opened = this.terms && termsFormOf(this.terms);
  protected readonly problem = signal<string | null>(null);
  protected readonly isSaving = signal(false);

  protected async submit(text: string, isDefault: boolean): Promise<void> {
    if (!text.trim()) return this.problem.set('PLEASE_WRITE_TERMS');
    if (this.isSaving()) return;
    this.isSaving.set(true);
    const saved = await this.records.save('terms', { key: this.opened?.key, text, isDefault }, this.opened);
    this.isSaving.set(false);
    if (saved.status === 200) this.dialog.close();
    else this.problem.set(saved.refusal ?? 'SOMETHING_WENT_WRONG');
  }
}
