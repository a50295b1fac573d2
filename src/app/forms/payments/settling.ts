import type { ComponentType } from '@angular/cdk/portal';
import { inject, Injectable, type Signal } from '@angular/core';
import { Router } from '@angular/router';
import type { Settled } from '../../../../books/records/money/open-items.ts';
import type { Side } from '../../../../books/records/record-types.ts';
import { Books } from '../../core/books/books.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Records } from '../services/records.ts';
import type { SetOffChoice } from './set-off-dialog.ts';
import { aroundDocument, type SettledDocument, type SettlingQuestion } from './settled-document.ts';

/** How documents are settled from the lists in which they stand. */
@Injectable({ providedIn: 'root' })
export class Settling {
  private readonly books = inject(Books);
  private readonly dialogs = inject(Dialogs);
  private readonly records = inject(Records);
  private readonly router = inject(Router);

  /** Whether payments belong to documents at all. */
  isTracked = (): boolean => this.records.office().linksPayments;

  /** Without that, a payment is the party's alone; the side says who usually pays. */
  async pay(document: SettledDocument, side: Side): Promise<void> {
    if (this.isTracked()) {
      const { PayDocumentDialog } = await import('./pay-document.ts');
      return void (await this.open(PayDocumentDialog, document, '600px'));
    }
    await this.router.navigate(['/payments', side, 'add'], { queryParams: { party: document.party } });
  }

  async setOff(document: SettledDocument): Promise<void> {
    const { SetOffDialog } = await import('./set-off-dialog.ts');
    await this.open(SetOffDialog, document, '640px');
  }

  /** What a return that is not stored yet is to be set against; nothing when the user left it as it was. */
  async chooseSetOffs(
    document: SettledDocument,
    unsaved: Signal<SetOffChoice>,
  ): Promise<readonly Settled[] | undefined> {
    const { SetOffDialog } = await import('./set-off-dialog.ts');
    return this.open<readonly Settled[]>(SetOffDialog, document, '640px', { unsaved });
  }

  private async open<Answer>(
    dialog: ComponentType<unknown>,
    document: SettledDocument,
    width: string,
    more?: object,
  ): Promise<Answer | undefined> {
    const first = await this.books.dossier(aroundDocument(document));
    const question: SettlingQuestion = { document, first, ...more };
    return this.dialogs.open<Answer>(dialog, question, { width, autoFocus: 'app-amount-input input' }).result;
  }
}
