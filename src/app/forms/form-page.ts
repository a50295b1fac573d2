import { afterNextRender, booleanAttribute, Component, ElementRef, inject, input, output } from '@angular/core';
import { LeadsOn } from '../core/look/leads-on.ts';
import { PageFoot } from './page-foot.ts';

/**
 * A page with one form: what it is about (and beside that, marked `head`, where else it leads), the fields, what is
 * shown `beside` them, and the buttons always in reach. Ctrl+S saves, and so does Enter, which leads on where something
 * is booked.
 */
@Component({
  selector: 'app-form-page',
  host: { 'data-form': '' },
  imports: [PageFoot],
  template: `
    <form novalidate (submit)="$event.preventDefault(); save.emit()">
      <div class="columns">
        <div class="entries">
          <div class="page-head">
            <h1>{{ heading() }}</h1>
            <ng-content select="[head]" />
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
      <app-page-foot [byEnter]="!leadsOn" [saveText]="saveText()" [isSaving]="isSaving()" (leave)="leave.emit()" />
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
  readonly leave = output<void>();
  protected readonly leadsOn = inject(LeadsOn, { optional: true });

  constructor() {
    const page: HTMLElement = inject(ElementRef).nativeElement;
    afterNextRender(() => {
      // A page may know better where to begin, and shows its top in any case.
      if (page.contains(document.activeElement)) return;
      page.querySelector<HTMLElement>('input:not([type])')?.focus({ preventScroll: true });
    });
  }
}
