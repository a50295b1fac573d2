import { inject, Injectable } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import type { Query } from '../../../books/lists/prepared-list.ts';
import type { TablePlace, View } from './table-view.ts';

/** What a list showed, and where in it one was. */
interface ListPlace {
  term: string;
  sort: Query['sort'];
  view: View;
  table?: TablePlace;
}

/** "sales" of all screens about invoices. */
const areaOf = (address: string): string => address.split(/[/?]/)[1];

/** Whoever goes from a list to put a record right finds it as it was, also when what was saved is looked at first. */
@Injectable({ providedIn: 'root' })
export class LeftList {
  private left: { list: string; area: string; place: ListPlace; isForCorrection: boolean } | null = null;
  private readonly router = inject(Router);

  constructor() {
    this.router.events.subscribe((event) => {
      if (!(event instanceof NavigationEnd) || !this.left) return;
      let screen = this.router.routerState.snapshot.root;
      while (screen.firstChild) screen = screen.firstChild;
      const { urlAfterRedirects: address } = event;
      // Forms ask before they are left. What is new may not be among the rows that were searched for; a receipt is in none.
      const isNew = /\badd\b(?!-receipt)/.test(address);
      if (screen.routeConfig?.canDeactivate && !isNew) this.left.isForCorrection = true;
      else if (!this.left.isForCorrection || isNew || areaOf(address) !== this.left.area) this.left = null;
    });
  }

  leave(list: string, place: ListPlace): void {
    this.left = { list, area: areaOf(this.router.url), place, isForCorrection: false };
  }

  comeBack(list: string): ListPlace | null {
    const { left } = this;
    this.left = null;
    return left?.isForCorrection && left.list === list ? left.place : null;
  }
}
