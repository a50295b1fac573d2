import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import type { Side } from '../../../books/records/record-types.ts';
import { CommonService } from '../core/services/common.ts';
import { RecordDesk } from './services/record-desk.ts';

/** A document in a list, by its key and its party's account. */
export interface SettledDocument {
  key: string;
  number: string;
  party: string;
  partyName: string;
}

/** How documents are settled from the lists in which they stand. */
@Injectable({ providedIn: 'root' })
export class Settling {
  private readonly common = inject(CommonService);
  private readonly desk = inject(RecordDesk);
  private readonly router = inject(Router);

  /** Whether payments belong to documents at all. */
  isTracked = (): boolean => this.desk.office().linksPayments;

  /** Without that, a payment is the party's alone; the side says who usually pays. */
  async pay({ key, number, party, partyName }: SettledDocument, side: Side): Promise<void> {
    if (!this.isTracked()) {
      return void (await this.router.navigate(['/payments', side, 'add'], { queryParams: { party } }));
    }
    const { PayDocumentDialog } = await import('./pay-document.ts');
    const options = { width: '480px', autoFocus: 'app-amount-input input' };
    await this.common.showDialog(PayDocumentDialog, { key, number, party, partyName }, options).result;
  }

  async setOff({ key, number, party, partyName }: SettledDocument): Promise<void> {
    const { SetOffDialog } = await import('./set-off-dialog.ts');
    await this.common.showDialog(SetOffDialog, { key, number, party, partyName }, { width: '640px' }).result;
  }
}
