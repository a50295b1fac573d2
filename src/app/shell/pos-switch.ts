import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { getDefaultAccounts } from '../../../books/core/accounts/default-accounts.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { tillAddress, TillMode } from '../forms/services/till-mode.ts';
import { Books } from '../core/books/books.ts';

const whatItMeans = [
  'PRODUCTS_CATEGORISED',
  'PRINT_DIRECTLY_THROUGH_THERMAL_PRINTER',
  'SUCCESSIVE_ENTRIES',
  'INVOICES_ONLY_BE_EDITED_IN_POS_MODE',
];
const walkInCustomer = 'AccountsEntity_AC_WLK_CST_walk_in_customer_12';

/** Turns this device into a till and back. */
@Component({
  selector: 'app-pos-switch',
  imports: [TranslocoPipe],
  template: `
    <label>
      <input #box type="checkbox" role="switch" [checked]="dashboard.isPosModeEnabled()" (change)="enablePos(box)" />
      {{ 'SWITCH_TO_POS_MODE' | transloco }}
    </label>
  `,
  styles: `
    label {
      display: flex;
      align-items: center;
      gap: 10px;
      padding: var(--s2) 10px;
      color: var(--ink-soft);
      cursor: pointer;
    }
  `,
})
export class PosSwitch {
  protected readonly dashboard = inject(TillMode);
  private readonly books = inject(Books);
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);

  protected async enablePos(box: HTMLInputElement): Promise<void> {
    const isOn = box.checked;
    // It stands where the device is, and moves with it.
    box.checked = !isOn;
    if (isOn && !((await this.agrees()) && (await this.hasWalkInCustomer()))) return;
    // Whoever goes on with a sale has not left the till.
    if (!isOn && this.router.url.startsWith(tillAddress)) {
      const isLeft = await this.router.navigateByUrl('/sales');
      if (!isLeft && !this.router.currentNavigation()) return;
    }
    this.dashboard.setPosSetting(isOn);
    if (isOn) this.tellPlace();
  }

  /** The same page stays, and no entry of the menu has this name. */
  private tellPlace(): void {
    const entry = this.texts.translate<string>('CREATE_NEW_SALE');
    this.notices.info('TILL_IS_ON', true, { entry }, [{ address: tillAddress, titleKey: 'OPEN_THE_TILL' }]);
  }

  private async agrees(): Promise<boolean> {
    const say = (key: string) => this.texts.translate<string>(key);
    const title = say('SWITCH_TO_POS_MODE');
    const body = [{ list: whatItMeans.map(say) }];
    return (await this.dialogs.ask({ title, body, buttons: [{ text: say('OK'), result: true, main: true }] })) ?? false;
  }

  /** Whoever buys at the till without a name is this customer. */
  private async hasWalkInCustomer(): Promise<boolean> {
    if (this.books.row('account', walkInCustomer)) return true;
    const accounts = getDefaultAccounts(this.books.orgId!);
    const customer = accounts.find(({ uniqueKeyOfAccount }) => uniqueKeyOfAccount === walkInCustomer)!;
    const { status } = await this.books.save('made', { accountList: [{ ...customer, syncFlag: 1 }] });
    if (status !== 200) this.notices.error('SOMETHING_WENT_WRONG', true);
    return status === 200;
  }
}
