import { Component, computed, inject, input } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import { moneyText } from '../../../books/core/money/money-text.ts';
import type { AdvancesRow } from '../../../books/lists/advances.ts';
import { Office } from '../../../books/records/office.ts';
import { credit, debit } from '../../../books/records/record-types.ts';
import { Books } from '../core/books/books.ts';
import { placeNamed } from '../core/places.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { ListFrame } from '../lists/list-frame.ts';
import type { ListScreen } from '../lists/list-screen.ts';

/** Customers or suppliers with money paid ahead and documents open: both are brought together, for many at once. */
@Component({
  selector: 'app-payment-mapping',
  imports: [ListFrame],
  template: '<app-list [screen]="screen()" />',
  styles: ':host { display: contents }',
})
export class PaymentMapping {
  /** 1 customers, 2 suppliers. */
  readonly side = input('1');
  private readonly books = inject(Books);
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly texts = inject(TranslocoService);

  protected readonly screen = computed<ListScreen<'advances'>>(() => ({
    list: 'advances',
    part: this.side(),
    tabs: [
      { titleKey: 'CUSTOMERS', address: '/payments/1/payment-mapping/1' },
      { titleKey: 'SUPPLIERS', address: '/payments/1/payment-mapping/2' },
    ],
    titleKey: 'FIX_PAYMENT_MAPPING_ISSUES',
    searchKey: 'SEARCH_PARTIES',
    firstSort: { field: 'name', ascending: true },
    emptyTitleKey: this.side() === '2' ? 'NO_SUPPLIER_TO_MATCH' : 'NO_CUSTOMER_TO_MATCH',
    emptyTextKey: 'NOTHING_TO_MATCH_TEXT',
    emptyIcon: 'check_circle',
    source:
      this.side() === '2' ? { address: '/payments/2/add', titleKey: 'NEW_PAYMENT_MADE' } : placeNamed('NEW_PAYMENT'),
    handles: { titleKey: 'MATCH_NOW', icon: 'link', run: (keys) => this.match(keys) },
    actions: [{ titleKey: 'MATCH_NOW', icon: 'link', run: ({ key }) => void this.match([key]) }],
    open: (row) => void this.ask(row),
    report: { titleKey: 'FIX_PAYMENT_MAPPING_ISSUES', name: 'Unmatched Payments Report' },
  }));

  /** Whoever opens a row has not said yet that anything is to be done. */
  private async ask({ key, name, matched }: AdvancesRow): Promise<void> {
    const amount = moneyText(matched, new Office(this.books).settings);
    const isMeant = await this.dialogs.confirm({
      title: name,
      text: this.texts.translate<string>('MATCHES_THE_OLDEST', { amount }),
      confirmButtonText: this.texts.translate<string>('MATCH_NOW'),
    });
    if (isMeant) await this.match([key]);
  }

  private async match(parties: readonly string[]): Promise<void> {
    const saved = await this.books.save('mapping', { side: this.side() === '2' ? credit : debit, parties });
    if (saved.status === 200) {
      this.notices.success('MATCHED', true, { count: saved.data['paymentLinkList']?.length ?? 0 });
    } else this.notices.error(saved.refusal ?? 'SOMETHING_WENT_WRONG', true);
  }
}
