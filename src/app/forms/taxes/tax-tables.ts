import { booleanAttribute, Component, computed, input, output } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { Account } from '../../../../books/core/accounts/accounts.ts';
import { percentText } from '../../../../books/core/money/money-text.ts';
import type { DeviceSettings } from '../../../../books/core/settings/settings.ts';
import { purchaseTax, saleTax, taxFormOf } from '../../../../books/core/accounts/tax-accounts.ts';
import { Icon } from '../../core/look/icon.ts';
import { IconButton } from '../../core/look/icon-button.ts';

const tables = [
  { taxType: saleTax, titleKey: 'ADD_SALES_TAX', whyKey: 'ADD_SALES_TAX_TXT' },
  { taxType: purchaseTax, titleKey: 'ADD_PURCHASE_TAX', whyKey: 'ADD_PURCHASE_TAX_TXT' },
];

/** The taxes that sales and purchases carry, with all that was chosen about each. */
@Component({
  selector: 'app-tax-tables',
  imports: [Icon, IconButton, TranslocoPipe],
  templateUrl: './tax-tables.html',
  styleUrl: './tax-tables.css',
})
export class TaxTables {
  readonly taxes = input.required<readonly Account[]>();
  readonly settings = input.required<DeviceSettings>();
  readonly mayRemove = input(false, { transform: booleanAttribute });
  readonly add = output<number>();
  readonly edit = output<Account>();
  readonly remove = output<Account>();

  protected readonly tables = computed(() => {
    const rows = this.taxes().map((tax) => {
      const form = taxFormOf(tax);
      const rates = form.taxRateList.map(({ taxValue }) => percentText(taxValue!, this.settings(), 2));
      return { ...form, tax, rates: rates.join(', ') || ' - ' };
    });
    return tables.map((table) => ({ ...table, rows: rows.filter(({ taxType }) => taxType === table.taxType) }));
  });
}
