import { booleanAttribute, Component, ElementRef, inject, input, output, viewChild } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { SaveKeys } from '../core/look/save-keys.ts';
import { LeavesByEscape } from './leaves-by-escape.ts';
import { SavesPage } from './saves-page.ts';

/** Below a page that is saved as a whole: the way out, what there is to say about saving, and the button, also Ctrl+S. */
@Component({
  selector: 'app-page-foot',
  hostDirectives: [{ directive: LeavesByEscape, outputs: ['leave'] }],
  host: { class: 'page-foot' },
  imports: [LoadingBtn, SaveKeys, SavesPage, TranslocoPipe],
  template: `
    <!-- Whoever gives up does not want the field taken that is being typed in. -->
    <button type="button" class="btn bare" (mousedown)="$event.preventDefault()" (click)="escape.leave.emit()">
      {{ leaveText() || ('CANCEL' | transloco) }} <kbd>Esc</kbd>
    </button>
    <span class="grow"></span>
    <ng-content />
    <button
      #button
      savesPage
      type="submit"
      class="btn main"
      [idle]="!isReady()"
      [loadingBtn]="isSaving()"
      [loadingText]="('SAVING' | transloco) + share()"
      (click)="save.emit()"
    >
      {{ saveText() }} <kbd saveKeys [byEnter]="byEnter()"></kbd>
    </button>
  `,
})
export class PageFoot {
  readonly saveText = input.required<string>();
  readonly leaveText = input('');
  /** Whether there is anything to save. */
  readonly isReady = input(true);
  readonly isSaving = input(false, { transform: booleanAttribute });
  /** How far the saving is. */
  readonly share = input('');
  /** Whether Enter saves in each field, as Ctrl+S does everywhere. */
  readonly byEnter = input(false, { transform: booleanAttribute });
  /** For pages that are no form, which hears of it by itself. */
  readonly save = output<void>();
  protected readonly escape = inject(LeavesByEscape);
  private readonly button = viewChild.required<string, ElementRef<HTMLButtonElement>>('button', { read: ElementRef });

  focus(): void {
    this.button().nativeElement.focus();
  }
}
