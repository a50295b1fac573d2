import { Injectable } from '@angular/core';

/** Whoever leaves a document goes back to the tab of its list on which it was found. */
@Injectable({ providedIn: 'root' })
export class LastTab {
  private readonly tabs = new Map<string, string>();

  keep(list: string, tab: string): void {
    this.tabs.set(list, tab);
  }

  of = (list: string): string => this.tabs.get(list) ?? list;
}
