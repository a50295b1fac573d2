import { Component, computed, inject, Injector } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { Account } from '../../../../books/core/accounts.ts';
import { Icon } from '../../core/look/icon.ts';
import { numberText } from '../../../../books/core/money-text.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { purchaseTax, saleTax, taxFormOf } from '../../../../books/core/tax-accounts.ts';
import { editTax } from '../../forms/taxes/edit-tax.ts';
import type { TaxDialogData } from '../../forms/taxes/tax-work.ts';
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
  private readonly dialogs = inject(Dialogs);
  private readonly injector = inject(Injector);

  protected readonly tables = computed(() => {
    const rows = this.steps.taxes().map((tax) => {
      const form = taxFormOf(tax);
      const rates = form.taxRateList.map(({ taxValue }) => `${numberText(taxValue!, this.steps.settings())}%`);
      return { ...form, tax, rates: rates.join(', ') || ' - ' };
    });
    return tables.map((table) => ({ ...table, rows: rows.filter(({ taxType }) => taxType === table.taxType) }));
  });

  protected async addTax(taxType: number): Promise<void> {
    const tax = await this.ask({ formType: 'add-onboarding-tax', taxType });
    if (tax) this.steps.taxes.update((taxes) => [...taxes, tax]);
  }

  protected async editTax(editData: Account): Promise<void> {
    const tax = await this.ask({ formType: 'edit-onboarding-tax', editData });
    if (tax) this.steps.taxes.update((taxes) => taxes.map((other) => (other === editData ? tax : other)));
  }

  protected removeTax(tax: Account): void {
    this.steps.taxes.update((taxes) => taxes.filter((other) => other !== tax));
  }

  /** The dialog knows neither whose books these will be nor how they will write figures. */
  private async ask(data: TaxDialogData): Promise<Account | undefined> {
    const tax = await editTax(this.dialogs, { ...data, taxAccountList: this.steps.taxes() }, this.injector);
    return tax && { ...tax, orgId: this.steps.login.user.orgId };
  }
}
