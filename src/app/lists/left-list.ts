import { afterRenderEffect, DestroyRef, inject, Injectable, type WritableSignal } from '@angular/core';
import { NavigationEnd, NavigationStart, Router } from '@angular/router';
import type { TablePlace, TableView } from './table-view.ts';

/** A list on the screen. Beside it may stand another one, of what is chosen in it. */
interface ShownList {
  /** Which one it is. */
  name: () => string;
  /** What is looked for in it, how it is sorted, and all that narrows it. */
  choices: readonly WritableSignal<unknown>[];
  table: () => Pick<TableView<object>, 'place' | 'goBackTo'> | undefined;
}

interface ListPlace {
  choices: readonly unknown[];
  table: TablePlace | undefined;
}

/** "sales" of all screens about invoices. */
const areaOf = (address: string): string => address.split(/[/?]/)[1];

/** Whoever goes from a list to put a record right finds it as it was, also when what was saved is looked at first. */
@Injectable({ providedIn: 'root' })
export class LeftList {
  private readonly shown = new Set<ShownList>();
  private left: { area: string; places: Map<string, ListPlace>; isForCorrection: boolean } | null = null;
  private readonly router = inject(Router);

  constructor() {
    this.router.events.subscribe((event) => {
      if (event instanceof NavigationStart && this.shown.size) this.leave();
      if (!(event instanceof NavigationEnd) || !this.left) return;
      let screen = this.router.routerState.snapshot.root;
      while (screen.firstChild) screen = screen.firstChild;
      const { urlAfterRedirects: address } = event;
      // Forms ask before they are left. What is new may not be among the rows that were searched for; a receipt is in none.
      const isNew = /\badd\b(?!-receipt)/.test(address) && !address.includes('/edit');
      if (screen.routeConfig?.canDeactivate && !isNew) this.left.isForCorrection = true;
      else if (!this.left.isForCorrection || isNew || areaOf(address) !== this.left.area) this.left = null;
    });
  }

  /** For the constructor of a list; what it answers is called when its inputs are there, and before its rows are asked for. */
  keep(list: ShownList): () => void {
    this.shown.add(list);
    inject(DestroyRef).onDestroy(() => this.shown.delete(list));
    /** Where one was before a correction, until the rows are there. */
    let before: TablePlace | undefined;
    afterRenderEffect(() => {
      const table = list.table();
      if (!table || !before) return;
      table.goBackTo(before);
      before = undefined;
    });
    return () => {
      const place = this.left?.isForCorrection && this.left.places.get(list.name());
      if (!place) return;
      this.left!.places.delete(list.name());
      list.choices.forEach((choice, index) => choice.set(place.choices[index]));
      before = place.table;
    };
  }

  private leave(): void {
    const places = [...this.shown].map(({ name, choices, table }): [string, ListPlace] => [
      name(),
      { choices: choices.map((choice) => choice()), table: table()?.place() },
    ]);
    this.left = { area: areaOf(this.router.url), places: new Map(places), isForCorrection: false };
  }
}
