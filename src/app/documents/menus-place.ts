import { inject } from '@angular/core';
import { EventHub } from '../core/services/events.ts';

const narrow = 1400;

/** On small windows a document needs the menu's place, while it is written and when it stands. */
export function takeMenusPlace(): void {
  if (window.innerWidth < narrow) inject(EventHub).emit('hideSidebar', true);
}
