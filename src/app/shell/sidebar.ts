import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { ArrowSteps } from '../core/look/arrow-steps.ts';
import { Icon } from '../core/look/icon.ts';
import type { IconName } from '../core/look/icons.ts';
import { InSight } from '../core/look/in-sight.ts';
import { type PlaceGroup, placesOf } from '../core/places.ts';
import { Installation } from '../core/services/installation.ts';
import { Help } from './help.ts';
import { Navigation } from './navigation.ts';
import { PosSwitch } from './pos-switch.ts';

interface Group {
  name: PlaceGroup;
  titleKey: string;
  icon: IconName;
}

const sections: readonly (readonly Group[])[] = [
  [
    { name: 'dashboard', titleKey: 'DASHBOARD', icon: 'dashboard' },
    { name: 'sales', titleKey: 'SALES', icon: 'receipt_long' },
    { name: 'purchases', titleKey: 'PURCHASES', icon: 'shopping_cart' },
    { name: 'expenses', titleKey: 'EXPENSES', icon: 'payments' },
    { name: 'payments', titleKey: 'PAYMENTS', icon: 'account_balance_wallet' },
    { name: 'receipts', titleKey: 'RECEIPTS', icon: 'receipt' },
  ],
  [
    { name: 'accounts', titleKey: 'ACCOUNTS', icon: 'account_balance' },
    { name: 'journal', titleKey: 'JOURNAL', icon: 'menu_book' },
    { name: 'capital', titleKey: 'CAPITAL', icon: 'trending_up' },
  ],
  [
    { name: 'inventory', titleKey: 'INVENTORY', icon: 'inventory_2' },
    { name: 'products', titleKey: 'PRODUCTS', icon: 'category' },
    { name: 'customers', titleKey: 'CUSTOMERS', icon: 'group' },
    { name: 'suppliers', titleKey: 'SUPPLIERS', icon: 'local_shipping' },
    { name: 'store', titleKey: 'ONLINE_STORE', icon: 'storefront' },
  ],
  [
    { name: 'reports', titleKey: 'REPORTS', icon: 'bar_chart' },
    { name: 'settings', titleKey: 'SETTINGS', icon: 'settings' },
  ],
];

/** The menu of everything that this organisation can open. */
@Component({
  selector: 'app-sidebar',
  imports: [ArrowSteps, Icon, InSight, PosSwitch, RouterLink, TranslocoPipe],
  templateUrl: './sidebar.html',
  styleUrl: './sidebar.css',
})
export class SidebarComponent {
  protected readonly version = inject(Installation).settings.version;
  protected readonly help = inject(Help);
  protected readonly navigation = inject(Navigation);
  /** Groups that the user opened or closed; the others are open while the window is in them. */
  private readonly folds = signal<Partial<Record<PlaceGroup, boolean>>>({});

  protected readonly sections = computed(() =>
    sections.map((groups) => groups.map((group) => this.fill(group)).filter(({ entries }) => entries.length)),
  );

  protected fold(name: PlaceGroup, open: boolean): void {
    this.folds.update((folds) => ({ ...folds, [name]: open }));
  }

  private fill(group: Group) {
    const here = this.navigation.here();
    const places = placesOf(group.name);
    const entries = places.filter((place) => !place.onlyKeys && this.navigation.isOpen(place));
    const isHere = here !== undefined && places.includes(here);
    const isOpen = entries.length > 1 && (this.folds()[group.name] ?? isHere);
    return { ...group, entries, isOpen, isHere: isHere && !isOpen };
  }
}
