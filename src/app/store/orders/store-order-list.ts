import { Component, inject } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import { ecommOrderStatus, type StoreOrder } from '../../../../books/core/settings/online-store.ts';
import type { StoreOrderRow } from '../../../../books/lists/store-orders.ts';
import { placeNamed } from '../../core/places.ts';
import { Dialogs, firstNames } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { Records } from '../../forms/services/records.ts';
import { ListFrame } from '../../lists/list-frame.ts';
import type { ListScreen, RowAction } from '../../lists/list-screen.ts';
import { PaperService } from '../../output/paper-service.ts';
import type { PaperAction } from '../../output/preview.ts';

const answers = [
  { titleKey: 'APPROVE', icon: 'check_circle', to: ecommOrderStatus.approved },
  { titleKey: 'REJECT', icon: 'close', to: ecommOrderStatus.rejected },
  { titleKey: 'MARK_AS_PENDING', icon: 'undo', to: ecommOrderStatus.pending },
] as const;

/** What visitors have ordered in the online store, and what the business answers. */
@Component({
  selector: 'app-store-order-list',
  imports: [ListFrame],
  template: '<app-list [screen]="screen" />',
  styles: ':host { display: contents }',
})
export class StoreOrderList {
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly paper = inject(PaperService);
  private readonly records = inject(Records);
  private readonly texts = inject(TranslocoService);

  private readonly answers = answers.map(({ titleKey, icon, to }): RowAction<StoreOrderRow> => ({
    titleKey,
    icon,
    fits: ({ status }) => status !== to,
    run: ({ key }) => void this.answer(key, to),
  }));

  protected readonly screen: ListScreen<'storeOrders'> = {
    list: 'storeOrders',
    titleKey: 'STORE_ORDERS',
    searchKey: 'SEARCH_DOCUMENTS',
    controls: { showDurationList: true },
    emptyTitleKey: 'NO_STORE_ORDERS_YET',
    emptyTextKey: 'STORE_ORDERS_COME_BY_THEMSELVES',
    source: placeNamed('STORE_SETTINGS'),
    open: (row) => this.show(row),
    actions: [
      ...this.answers,
      { titleKey: 'PREVIEW', icon: 'visibility', keys: 'Ctrl+P', run: (row) => this.show(row) },
      { titleKey: 'PREVIEW_PDF', icon: 'picture_as_pdf', keys: 'Ctrl+V', run: (row) => this.show(row, 'PREVIEW_PDF') },
      { titleKey: 'PRINT', icon: 'print', run: (row) => void this.paper.print(stored(row)) },
      { titleKey: 'DOWNLOAD', icon: 'download', keys: 'Ctrl+D', run: (row) => this.show(row, 'DOWNLOAD') },
    ],
    remove: (rows) => this.remove(rows),
    report: {
      titleKey: 'STORE_ORDERS',
      name: 'Sale Order Report',
      file: 'Online Store Sale Order Report',
      fields: ['day', 'number', 'partyName', 'grandTotal', 'tag'],
    },
  };

  private show(row: StoreOrderRow, action: 'PREVIEW' | PaperAction = 'PREVIEW'): void {
    const ways = this.answers
      .filter(({ fits }) => fits!(row))
      .map(({ run, ...way }) => ({ ...way, isNext: row.tag === 'PENDING', run: () => run(row) }));
    const deletion = { titleKey: 'DELETE', icon: 'delete', run: () => void this.remove([row]) } as const;
    void this.paper.preview(stored(row), action, [...ways, deletion]);
  }

  /** The row shows that it was done. */
  private async answer(key: string, orderStatus: StoreOrder['orderStatus']): Promise<void> {
    const { status } = await this.records.save('orderStatus', { store: 'ecommSaleOrder', key, orderStatus });
    if (status !== 200) this.notices.error('ORDER_STATUS_HAS_NOT_BEEN_UPDATED', true);
  }

  private async remove(rows: readonly StoreOrderRow[]): Promise<boolean> {
    const say = (key: string, of?: object) => this.texts.translate<string>(key, of);
    const numbers = rows.map(({ number }) => number);
    const isOne = rows.length === 1;
    const isMeant = await this.dialogs.confirm({
      title: isOne ? say('DELETE_ONE', { name: numbers[0] }) : say('DELETE_MANY', { count: rows.length }),
      text: [...(isOne ? [] : [{ list: firstNames(numbers) }]), say('DO_YOU_WANT_TO_DELETE_TXT')],
      confirmButtonText: say('YES_DELETE_IT'),
      danger: true,
    });
    if (!isMeant) return false;
    const saved = await this.records.save('noStoreOrder', { keys: rows.map(({ key }) => key) });
    return this.notices.outcome(saved, { key: 'DELETED_NAMED', of: { names: firstNames(numbers, 3).join(', ') } });
  }
}

const stored = ({ key }: StoreOrderRow) => ({ exportType: 'ONLINE_STORE', key }) as const;
