import { Directive, inject, output } from '@angular/core';
import { Dialogs } from '../core/services/dialogs.ts';

/** Escape leaves the page of a form, as its button does; what is open in front of the page closes first. */
@Directive({ host: { '(document:keydown.escape)': 'press($event)' } })
export class LeavesByEscape {
  readonly leave = output<void>();
  private readonly dialogs = inject(Dialogs);

  protected press({ defaultPrevented }: Event): void {
    if (!defaultPrevented && !this.dialogs.isCovered()) this.leave.emit();
  }
}
