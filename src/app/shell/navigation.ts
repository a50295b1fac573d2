import { computed, inject, Injectable } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router } from '@angular/router';
import { filter, map } from 'rxjs';
import { hasScreen, placeAt } from '../core/built-places.ts';
import { isWanted, type Place, places } from '../core/places.ts';
import { EventHub } from '../core/services/events.ts';
import { readDeviceSettings } from '../../../books/core/settings/settings.ts';
import { Books } from '../core/books/books.ts';
import { TillMode } from '../forms/services/till-mode.ts';

/** Which places there are for this organisation, which one the window is at, and the way to the others. */
@Injectable({ providedIn: 'root' })
export class Navigation {
  private readonly router = inject(Router);
  private readonly books = inject(Books);
  private readonly events = inject(EventHub);
  private readonly till = inject(TillMode);

  private readonly address = toSignal(
    this.router.events.pipe(
      filter((event) => event instanceof NavigationEnd),
      map((event) => event.urlAfterRedirects),
    ),
    { initialValue: this.router.url },
  );
  readonly here = computed(() => placeAt(this.address(), places));
  readonly settings = computed(() => readDeviceSettings(this.books.singleton('setting')?.['deviceSettings']));

  has(address: string, opens?: string): boolean {
    return hasScreen(this.router.config, address, opens);
  }

  isOpen(place: Place): boolean {
    return this.has(place.address, place.opens) && isWanted(place, this.settings());
  }

  /** Answers whether one gets there. */
  async go({ address, opens }: Place): Promise<boolean> {
    // Whoever asks for a new form while one is open wants another one.
    const isThere = await this.router.navigateByUrl(this.till.beginningAt(address), { onSameUrlNavigation: 'reload' });
    // The screen that was left may wait for the same, and whoever has stayed there is asked nothing later.
    if (isThere && opens) this.events.emit(opens, true);
    return isThere;
  }
}
