import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { generateUUID } from '../../../../../books/core/keys.ts';
import { DialogFrame } from '../../../core/look/dialog-frame.ts';
import { LoadingBtn } from '../../../core/look/loading-btn.ts';
import { changed } from '../../../../../books/records/office.ts';
import type { TermsCondition } from '../../../../../books/records/record-types.ts';
import { Records } from '../../../forms/services/records.ts';

/** Chooses the terms of a document, and keeps the texts to choose from. Default terms stand on every new document. */
@Component({
  selector: 'app-terms-condition',
  imports: [DialogFrame, LoadingBtn, TranslocoPipe],
  template: `
    <form novalidate (submit)="$event.preventDefault(); submit(text, usual)">
      <app-dialog [heading]="'TERM_AND_CONDITION' | transloco">
        @for (group of groups(); track group.titleKey) {
          @if (group.terms.length) {
            <h3>
              {{ group.titleKey | transloco }} <span class="note">{{ group.noteKey | transloco }}</span>
            </h3>
            @for (term of group.terms; track term.uniqueKeyTermsAndCondition) {
              <div class="row">
                <label class="grow row">
                  <input
                    #box
                    type="checkbox"
                    [checked]="chosen().includes(term.termsAndCondition)"
                    (change)="choose(term, box.checked)"
                  />
                  <span class="text">{{ term.termsAndCondition }}</span>
                </label>
                <button type="button" class="btn bare" (click)="store(withDefault(term, !term.defaultTerms))">
                  {{ (term.defaultTerms ? 'REMOVE_FROM_DEFAULT' : 'MAKE_DEFAULT') | transloco }}
                </button>
              </div>
            }
          }
        }
        <label class="field">
          <span>{{ 'NEW_TERMS' | transloco }}</span>
          <textarea #text class="input" rows="2"></textarea>
        </label>
        <div class="row">
          <label class="row grow"> <input #usual type="checkbox" /> {{ 'MAKE_DEFAULT' | transloco }}</label>
          <button type="button" class="btn" [loadingBtn]="isSaving()" (click)="add(text, usual)">
            {{ 'ADD_TERMS' | transloco }}
          </button>
        </div>
        @if (problem(); as key) {
          <p class="error" role="alert">{{ key | transloco }}</p>
        }
        <ng-container foot>
          <button type="button" class="btn" (click)="dialog.close()">{{ 'CLOSE' | transloco }} <kbd>Esc</kbd></button>
          <button type="submit" class="btn main" [loadingBtn]="isSaving()">
            {{ 'DONE' | transloco }} <kbd>Enter</kbd>
          </button>
        </ng-container>
      </app-dialog>
    </form>
  `,
  styles: `
    h3 {
      margin: 0 0 var(--s1);
      font: 600 var(--text) / 20px var(--font);
    }
    .row + h3 {
      margin-top: var(--s3);
    }
    .text {
      padding: 6px 0;
      white-space: pre-line;
    }
    .field {
      margin: var(--s4) 0 var(--s2);
    }
    .error {
      color: var(--bad);
    }
  `,
})
export class TermsConditionPickerComponent {
  protected readonly dialog = inject<MatDialogRef<unknown, readonly string[]>>(MatDialogRef);
  private readonly records = inject(Records);

  protected readonly chosen = signal(inject<{ terms: readonly string[] }>(MAT_DIALOG_DATA).terms);
  protected readonly problem = signal<string | null>(null);
  protected readonly isSaving = signal(false);
  protected readonly groups = computed(() => {
    const terms = this.records.office().rows('termsCondition');
    return [
      { titleKey: 'DEFAULT', noteKey: 'TERM_AND_CONDITION_TXT_ONE', terms: terms.filter((term) => term.defaultTerms) },
      { titleKey: 'GENERAL', noteKey: 'TERM_CONDITION_SUBDETAILS', terms: terms.filter((term) => !term.defaultTerms) },
    ];
  });

  protected withDefault = (term: TermsCondition, defaultTerms: boolean) => changed(term, { defaultTerms });

  protected choose({ termsAndCondition: text }: TermsCondition, isChosen: boolean): void {
    this.chosen.update((chosen) => (isChosen ? [...chosen, text] : chosen.filter((other) => other !== text)));
  }

  /** Whoever writes new terms means them for this document; answers whether they are kept. */
  protected async add(field: HTMLTextAreaElement, usual: HTMLInputElement): Promise<boolean> {
    const termsAndCondition = field.value.trim();
    if (!termsAndCondition) {
      this.problem.set('PLEASE_WRITE_TERMS');
      return false;
    }
    const term = {
      uniqueKeyTermsAndCondition: generateUUID('TermsAndCondition'),
      termsAndCondition,
      defaultTerms: usual.checked,
      serverUpdatedTime: 0,
      deviceCreatedDate: Date.now(),
      createdDate: 0,
      orgId: this.records.office().orgId,
      syncFlag: 1,
    };
    this.isSaving.set(true);
    const isStored = await this.store(term);
    this.isSaving.set(false);
    if (!isStored) return false;
    this.choose(term, true);
    field.value = '';
    usual.checked = false;
    return true;
  }

  protected async store(term: TermsCondition): Promise<boolean> {
    const saved = await this.records.save('made', { termsAndConditionList: [{ ...term }] });
    this.problem.set(saved.status === 200 ? null : 'SOMETHING_WENT_WRONG');
    return saved.status === 200;
  }

  /** Terms that were only written down count, too. */
  protected async submit(text: HTMLTextAreaElement, usual: HTMLInputElement): Promise<void> {
    if (!text.value.trim() || (await this.add(text, usual))) this.dialog.close(this.chosen());
  }
}
