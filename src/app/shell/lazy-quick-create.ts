import { inject, Injectable, Injector } from '@angular/core';
import { QuickCreate } from '../forms/quick-create.ts';

/** Fetches the dialogs for the first screen that may ask for one: who types on must find them there. */
@Injectable()
export class LazyQuickCreate implements QuickCreate {
  private readonly injector = inject(Injector);
  private readonly dialogs: Promise<QuickCreate> = import('../masters/master-dialogs.ts').then((file) =>
    this.injector.get(file.MasterDialogs),
  );

  party: QuickCreate['party'] = async (wanted) => (await this.dialogs).party(wanted);
  account: QuickCreate['account'] = async (wanted) => (await this.dialogs).account(wanted);
  product: QuickCreate['product'] = async (wanted) => (await this.dialogs).product(wanted);
  productCategory: QuickCreate['productCategory'] = async (wanted) => (await this.dialogs).productCategory(wanted);
  tax: QuickCreate['tax'] = async (wanted) => (await this.dialogs).tax(wanted);
}

export const provideQuickCreate = () => ({ provide: QuickCreate, useClass: LazyQuickCreate });
