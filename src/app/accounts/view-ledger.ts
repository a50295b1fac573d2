import { Component, inject, input } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { Records } from '../forms/services/records.ts';
import { LedgerPanel } from '../lists/ledger-panel.ts';

/** The ledger of one account, whatever has become of it, to be looked at. */
@Component({
  selector: 'app-view-ledger',
  imports: [LedgerPanel, TranslocoPipe],
  template: `
    @if (records.office().account(accountKey())) {
      <h1 class="unseen">{{ 'LEDGER' | transloco }}</h1>
      <app-ledger isFixed [account]="accountKey()!" />
    } @else {
      <p class="sheet empty">{{ 'ACCOUNT_IS_GONE' | transloco }}</p>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      flex: 1;
      min-height: 0;
      padding-bottom: var(--s5);
    }
    app-ledger {
      flex: 1;
    }
  `,
})
export class ViewLedgerComponent {
  readonly accountKey = input<string>();
  protected readonly records = inject(Records);
}
