import { signal } from '@angular/core';
import { today, type Day } from '../../../books/core/days/days.ts';

const noticed = signal(today());

/** What day it is. Whatever is worked out with it follows the calendar: a window is open for weeks. */
export function thisDay(): Day {
  noticed();
  return today();
}

/**
 * From now on a new day is noticed: within a minute, and before anything is typed or pressed in it. So is another time
 * zone, after a flight.
 */
export function followCalendar(onNewDay: () => void, onZone: (zone: string) => void): void {
  let [zone, offset] = ['', NaN];
  const look = () => {
    offset = new Date().getTimezoneOffset();
    const { timeZone } = new Intl.DateTimeFormat().resolvedOptions();
    if (timeZone !== zone) onZone((zone = timeZone));
    if (noticed() === today()) return;
    noticed.set(today());
    onNewDay();
  };
  // The name of a zone takes long to find out: no key waits for it as long as the clock shows the same hour.
  const glance = () => (noticed() !== today() || new Date().getTimezoneOffset() !== offset) && look();
  look();
  setInterval(look, 60_000);
  for (const event of ['focus', 'visibilitychange']) addEventListener(event, look);
  for (const event of ['keydown', 'pointerdown']) addEventListener(event, glance, { capture: true });
}
