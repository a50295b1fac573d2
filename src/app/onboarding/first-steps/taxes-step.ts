import { Component, computed, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { Account } from '../../core/accounts.ts';
import { Icon } from '../../core/look/icon.ts';
import { CommonService } from '../../core/services/common.ts';
import { purchaseTax, saleTax, taxFormOf } from '../../core/tax-accounts.ts';
import { editTax } from '../../records/setting-dialogs/edit-tax.ts';
import { FirstSteps } from './first-steps.ts';

const tables = [
  { taxType: saleTax, titleKey: 'ADD_SALES_TAX', whyKey: 'ADD_SALES_TAX_TXT' },
  { taxType: purchaseTax, titleKey: 'ADD_PURCHASE_TAX', whyKey: 'ADD_PURCHASE_TAX_TXT' },
];

/** The taxes that sales and purchases carry. */
@Component({
  selector: 'app-taxes-step',
  imports: [Icon, TranslocoPipe],
  templateUrl: './taxes-step.html',
  styleUrls: ['./steps.css', './taxes-step.css'],
})
export class TaxesStep {
  protected readonly steps = inject(FirstSteps);
  private readonly common = inject(CommonService);

  protected readonly tables = computed(() => {
    const rows = this.steps.taxes().map((tax) => {
      const form = taxFormOf(tax);
      return { ...form, tax, rates: form.taxRateList.map(({ taxValue }) => `${taxValue}%`).join(', ') || ' - ' };
    });
    return tables.map((table) => ({ ...table, rows: rows.filter(({ taxType }) => taxType === table.taxType) }));
  });

  protected async addTax(taxType: number): Promise<void> {
    const taxAccountList = this.steps.taxes();
    const tax = await editTax(this.common, { formType: 'add-onboarding-tax', taxType, taxAccountList });
    if (tax) this.steps.taxes.update((taxes) => [...taxes, this.own(tax)]);
  }

  protected async editTax(editData: Account): Promise<void> {
    const taxAccountList = this.steps.taxes();
    const tax = await editTax(this.common, { formType: 'edit-onboarding-tax', editData, taxAccountList });
    if (tax) this.steps.taxes.update((taxes) => taxes.map((other) => (other === editData ? this.own(tax) : other)));
  }

  protected removeTax(tax: Account): void {
    this.steps.taxes.update((taxes) => taxes.filter((other) => other !== tax));
  }

  /** The dialog does not know yet whose books these are. */
  private own(tax: Account): Account {
    return { ...tax, orgId: this.steps.login.user.orgId };
  }
}
