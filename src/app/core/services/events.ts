import { Injectable } from '@angular/core';
import { EventChannels } from '../event-channels.ts';

/**
 * What screens that do not know each other tell one another. A room that has news of its own adds it here by
 * `declare module '../core/services/events.ts' { interface AppEvents { ... } }`.
 */
export interface AppEvents {
  hideSidebar: boolean;
  userAuthenticationInProcess: boolean;

  /** Screens that open with their form for a new record, and the kind of a new account. */
  add_sale_return_client: true;
  add_purchase_return_client: true;
  accountType: number;
}

@Injectable({ providedIn: 'root' })
export class EventHub extends EventChannels<AppEvents> {}
