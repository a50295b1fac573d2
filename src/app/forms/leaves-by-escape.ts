import { Directive, inject, output } from '@angular/core';
import { CommonService } from '../core/services/common.ts';

/** Escape leaves the page of a form, as its button does; what is open in front of the page closes first. */
@Directive({ host: { '(document:keydown.escape)': 'press($event)' } })
export class LeavesByEscape {
  readonly leave = output<void>();
  private readonly common = inject(CommonService);

  protected press({ defaultPrevented }: Event): void {
    if (!defaultPrevented && !this.common.isCovered()) this.leave.emit();
  }
}
