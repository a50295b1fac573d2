import type { ComponentType } from '@angular/cdk/portal';
import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import type { Dossier, DossierQuestion } from '../../../protocol/books.ts';
import type { Side } from '../../../books/records/record-types.ts';
import { Books } from '../core/books/books.ts';
import { CommonService } from '../core/services/common.ts';
import { RecordDesk } from './services/record-desk.ts';

/** A document in a list, by its key and its party's account. */
export interface SettledDocument {
  key: string;
  number: string;
  party: string;
  partyName: string;
  isReturn?: boolean;
}

/** What is known when a dialog opens, so that nothing changes under the first key that is pressed. */
export interface SettlingQuestion {
  document: SettledDocument;
  first: Dossier;
}

/** What has to be known to settle a document, which may be a return. */
export const aroundDocument = ({ key, party }: SettledDocument): DossierQuestion => ({
  records: [
    ['saleReturn', key],
    ['purchaseReturn', key],
  ],
  party,
  withOpen: true,
});

/** How documents are settled from the lists in which they stand. */
@Injectable({ providedIn: 'root' })
export class Settling {
  private readonly books = inject(Books);
  private readonly common = inject(CommonService);
  private readonly desk = inject(RecordDesk);
  private readonly router = inject(Router);

  /** Whether payments belong to documents at all. */
  isTracked = (): boolean => this.desk.office().linksPayments;

  /** Without that, a payment is the party's alone; the side says who usually pays. */
  async pay(document: SettledDocument, side: Side): Promise<void> {
    if (this.isTracked()) {
      const { PayDocumentDialog } = await import('./pay-document.ts');
      return this.open(PayDocumentDialog, document, '600px');
    }
    await this.router.navigate(['/payments', side, 'add'], { queryParams: { party: document.party } });
  }

  async setOff(document: SettledDocument): Promise<void> {
    const { SetOffDialog } = await import('./set-off-dialog.ts');
    await this.open(SetOffDialog, document, '640px');
  }

  private async open(dialog: ComponentType<unknown>, document: SettledDocument, width: string): Promise<void> {
    const first = await this.books.dossier(aroundDocument(document));
    const question: SettlingQuestion = { document, first };
    await this.common.showDialog(dialog, question, { width, autoFocus: 'app-amount-input input' }).result;
  }
}
