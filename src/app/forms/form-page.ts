import { afterNextRender, booleanAttribute, Component, ElementRef, inject, input, output } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { LeavesByEscape } from './leaves-by-escape.ts';
import { SavesPage } from './saves-page.ts';

/** A page with one form: what it is about, the fields, what is shown `beside` them, and the buttons always in reach. Enter saves, and Ctrl+S. */
@Component({
  selector: 'app-form-page',
  hostDirectives: [{ directive: LeavesByEscape, outputs: ['leave'] }],
  imports: [LoadingBtn, SavesPage, TranslocoPipe],
  template: `
    <form novalidate (submit)="$event.preventDefault(); save.emit()">
      <div class="columns">
        <div class="entries">
          <div class="page-head">
            <h1>{{ heading() }}</h1>
          </div>
          <div class="sheet">
            @if (hint()) {
              <p class="hint">{{ hint() }}</p>
            }
            <ng-content />
          </div>
        </div>
        <ng-content select="[beside]" />
      </div>
      <footer class="page-foot">
        <button type="button" class="btn bare" (click)="escape.leave.emit()">
          {{ 'CANCEL' | transloco }} <kbd>Esc</kbd>
        </button>
        <span class="grow"></span>
        <button savesPage type="submit" class="btn main" [loadingBtn]="isSaving()" [loadingText]="'SAVING' | transloco">
          {{ saveText() }} <kbd>Ctrl S</kbd>
        </button>
      </footer>
    </form>
  `,
  styleUrl: './form-page.css',
})
export class FormPage {
  readonly heading = input.required<string>();
  readonly saveText = input.required<string>();
  /** What saving does beside the usual. */
  readonly hint = input('');
  readonly isSaving = input(false, { transform: booleanAttribute });
  readonly save = output<void>();
  protected readonly escape = inject(LeavesByEscape);

  constructor() {
    const page: HTMLElement = inject(ElementRef).nativeElement;
    afterNextRender(() => {
      // A page may know better where to begin.
      if (!page.contains(document.activeElement)) page.querySelector<HTMLElement>('input:not([type])')?.focus();
    });
  }
}
