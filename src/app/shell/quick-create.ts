import { inject, Injectable, Injector } from '@angular/core';
import { QuickCreate } from '../lists/quick-create.ts';

/** Brings the dialogs when the first one is asked for. */
@Injectable()
export class LazyQuickCreate implements QuickCreate {
  private readonly injector = inject(Injector);

  party: QuickCreate['party'] = async (wanted) => (await this.dialogs()).party(wanted);
  account: QuickCreate['account'] = async (wanted) => (await this.dialogs()).account(wanted);
  product: QuickCreate['product'] = async (wanted) => (await this.dialogs()).product(wanted);
  tax: QuickCreate['tax'] = async (wanted) => (await this.dialogs()).tax(wanted);

  private async dialogs(): Promise<QuickCreate> {
    const { MasterDialogs } = await import('../masters/quick-create.ts');
    return this.injector.get(MasterDialogs);
  }
}

export const provideQuickCreate = () => ({ provide: QuickCreate, useClass: LazyQuickCreate });
