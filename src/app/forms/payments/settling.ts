import type { ComponentType } from '@angular/cdk/portal';
import { inject, Injectable, type Signal } from '@angular/core';
import { Router } from '@angular/router';
import type { Row } from '../../../../protocol/rows.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import { moneyText } from '../../../../books/core/money/money-text.ts';
import { sumOf } from '../../../../books/records/documents/amounts.ts';
import type { ReturnKindName } from '../../../../books/records/documents/document-kinds.ts';
import type { Settled } from '../../../../books/records/money/open-items.ts';
import type { Office } from '../../../../books/records/office.ts';
import type { Side } from '../../../../books/records/record-types.ts';
import { Books } from '../../core/books/books.ts';
import { sameScreen } from '../../core/same-screen.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { Records } from '../services/records.ts';
import type { SetOffChoice } from './set-off-dialog.ts';
import { aroundDocument, type SettledDocument, type SettlingQuestion } from './settled-document.ts';

const setOffDialog = () => import('./set-off-dialog.ts').then(({ SetOffDialog }) => SetOffDialog);

/** How documents are settled from the lists in which they stand. */
@Injectable({ providedIn: 'root' })
export class Settling {
  private readonly books = inject(Books);
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly records = inject(Records);
  private readonly router = inject(Router);

  /** Whether payments belong to documents at all. */
  isTracked = (): boolean => this.records.office().linksPayments;

  /** Without that, a payment is the party's alone; the side says who usually pays. */
  async pay(document: SettledDocument, side: Side): Promise<void> {
    if (this.isTracked()) {
      const dialog = import('./pay-document.ts').then(({ PayDocumentDialog }) => PayDocumentDialog);
      return void (await this.open(dialog, document, '600px'));
    }
    await this.router.navigate(['/payments', side, 'add'], { queryParams: { party: document.party } });
  }

  async setOff(document: SettledDocument): Promise<void> {
    await this.open(setOffDialog(), document, '640px');
  }

  /** What its party has returned pays for a stored document, as far as it reaches; `office` knows what paid it before. */
  async payWithReturns(
    name: ReturnKindName,
    { key: record, number, party }: Pick<SettledDocument, 'key' | 'number' | 'party'>,
    office: Office,
  ): Promise<void> {
    const saved = await this.records.save('allSetOffs', { party, name, record });
    if (saved.status !== 200) return this.notices.error('RETURNS_NOT_SET_OFF', true, { number });
    const before = (link: Row) => office.row('paymentLink', link['uniqueKeyLink'])?.amount ?? 0;
    const paid = round2(sumOf(saved.data['paymentLinkList'], (link) => link['amount'] - before(link)));
    this.notices.success('RETURNS_PAY_NAMED', true, { number, amount: moneyText(paid, office.settings) });
  }

  /** What a return that is not stored yet is to be set against; nothing when the user left it as it was. */
  async chooseSetOffs(
    document: SettledDocument,
    unsaved: Signal<SetOffChoice>,
  ): Promise<readonly Settled[] | undefined> {
    return this.open<readonly Settled[]>(setOffDialog(), document, '640px', { unsaved });
  }

  private async open<Answer>(
    dialog: Promise<ComponentType<unknown>>,
    document: SettledDocument,
    width: string,
    more?: object,
  ): Promise<Answer | undefined> {
    const isStillHere = sameScreen(this.router);
    const [component, first] = await Promise.all([dialog, this.books.dossier(aroundDocument(document))]);
    if (!isStillHere()) return undefined;
    const question: SettlingQuestion = { document, first, ...more };
    return this.dialogs.open<Answer>(component, question, { width, autoFocus: 'app-amount-input input' }).result;
  }
}
