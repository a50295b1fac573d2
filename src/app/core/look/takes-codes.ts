import { Directive } from '@angular/core';
import { isCertain, nothingTyped, pressedWith } from '../scanned-keys.ts';
import { goOn } from './tab-stops.ts';

/** Such a field: what is scanned there is meant for it, also where scanners do something else. */
export const takesCodes = '[takesCodes]';

/** Scanners end a code with Enter. That leads on, and saves nothing of which the rest is still to be filled in. */
@Directive({ selector: 'input[takesCodes]', host: { '(keydown)': 'press($event)' } })
export class TakesCodes {
  private run = nothingTyped;

  protected press(event: KeyboardEvent): void {
    this.run = pressedWith(this.run, event);
    if (!isCertain(this.run.code ?? '')) return;
    event.preventDefault();
    goOn(event.target as HTMLElement, false);
  }
}
