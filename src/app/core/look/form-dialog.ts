import { booleanAttribute, Component, effect, inject, input, output } from '@angular/core';
import { MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { pressedKeys } from '../pressed-keys.ts';
import { Dialogs } from '../services/dialogs.ts';
import { Notices } from '../services/notices.ts';
import { DialogFrame } from './dialog-frame.ts';
import { LeadsOn } from './leads-on.ts';
import { LoadingBtn } from './loading-btn.ts';
import { PressedBy } from './pressed-by.ts';
import { SaveKeys } from './save-keys.ts';
import { leadToProblem } from './lead-to-problem.ts';

/**
 * A dialog with one form: Enter saves, or leads on where something is booked, Ctrl+S saves, and Escape leaves. What else
 * stands beside its buttons is marked `foot`.
 */
@Component({
  selector: 'app-form-dialog',
  imports: [DialogFrame, LoadingBtn, PressedBy, SaveKeys, TranslocoPipe],
  template: `
    <form novalidate (submit)="$event.preventDefault(); submit($event.target)" (keydown)="press($event)">
      <app-dialog [heading]="heading()">
        <ng-content />
        @if (problem(); as key) {
          <p class="error" role="alert">{{ key | transloco: problemOf() }}</p>
        }
        <ng-container foot>
          <ng-content select="[foot]" />
          <button type="button" class="btn" (click)="dialog.close()">
            {{ leaveText() || ('CANCEL' | transloco) }} <kbd>Esc</kbd>
          </button>
          <button
            type="submit"
            class="btn main"
            [disabled]="!isReady()"
            [loadingBtn]="isSaving()"
            [loadingText]="'SAVING' | transloco"
            [pressedBy]="leadsOn ? ['Ctrl+S'] : ['Ctrl+S', 'Enter']"
          >
            {{ saveText() }} <kbd saveKeys [byEnter]="!leadsOn"></kbd>
          </button>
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
export class FormDialog {
  readonly heading = input.required<string>();
  readonly saveText = input.required<string>();
  /** Where what was done in the dialog stays, leaving it is no cancelling. */
  readonly leaveText = input('');
  /** Whether there is anything to save. */
  readonly isReady = input(true);
  readonly isSaving = input(false, { transform: booleanAttribute });
  /** Why it cannot be saved, as the key of a text, and what the text names. */
  readonly problem = input<string | null>(null);
  readonly problemOf = input<object>();
  readonly save = output<void>();
  protected readonly dialog = inject(MatDialogRef);
  protected readonly leadsOn = inject(LeadsOn, { optional: true });
  private readonly beginTry = inject(Notices).triesFromNow();

  constructor() {
    const dialogs = inject(Dialogs);
    effect((whenOver) => this.isSaving() && whenOver(dialogs.beginSaving(this.dialog)));
  }

  protected press(event: KeyboardEvent): void {
    if (event.defaultPrevented || pressedKeys(event) !== 'Ctrl+S') return;
    event.preventDefault();
    const form = event.currentTarget as HTMLElement;
    const button = form.querySelector<HTMLElement>('[type=submit]')!;
    // The field that is being typed in takes what it holds.
    button.focus();
    button.click();
  }

  protected submit(form: EventTarget | null): void {
    this.beginTry();
    this.save.emit();
    leadToProblem(form as Element);
  }
}
