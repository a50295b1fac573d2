import { Injectable } from '@angular/core';
import type { PreloadingStrategy, Route } from '@angular/router';
import { catchError, EMPTY, type Observable, switchMap, timer } from 'rxjs';

/** From the start of the window until its first screen has its figures, in milliseconds. */
const firstScreen = 1000;

/** The screens lie on this computer: fetched ahead, they open at once. But not while the first one is still being made. */
@Injectable({ providedIn: 'root' })
export class FetchAhead implements PreloadingStrategy {
  preload(_: Route, fetch: () => Observable<unknown>): Observable<unknown> {
    return timer(Math.max(0, firstScreen - performance.now())).pipe(
      switchMap(fetch),
      catchError(() => EMPTY), // Asked for again when somebody goes there.
    );
  }
}
