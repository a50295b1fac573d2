import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import type { DocumentRow } from '../../../books/lists/invoices.ts';
import { editorOf } from '../../../books/records/documents/document-editors.ts';
import { documentKind, returnsOf, storesOf } from '../../../books/records/documents/document-kinds.ts';
import { debit } from '../../../books/records/record-types.ts';
import type { Way } from '../core/look/more-menu.ts';
import { Notices } from '../core/services/notices.ts';
import { Records } from '../forms/services/records.ts';
import { Settling } from '../forms/payments/settling.ts';
import type { RowAction } from '../lists/list-screen.ts';
import { Vouchers } from '../lists/vouchers.ts';
import { PaperService } from '../output/paper-service.ts';
import { paperOf } from '../output/paper-kinds.ts';
import type { PaperAction } from '../output/preview.ts';
import { placeOf, type DocumentScreen } from './document-screen.ts';
import { OrderActions } from './order-actions.ts';
import { Returns } from './returns.ts';

/** What every list of documents can do with its rows. */
@Injectable({ providedIn: 'root' })
export class DocumentActions {
  private readonly router = inject(Router);
  private readonly notices = inject(Notices);
  private readonly orders = inject(OrderActions);
  private readonly paper = inject(PaperService);
  private readonly records = inject(Records);
  private readonly returns = inject(Returns);
  private readonly settling = inject(Settling);
  private readonly vouchers = inject(Vouchers);

  of<Row extends DocumentRow>(
    screen: DocumentScreen,
  ): {
    open: (row: Row) => void;
    actions: RowAction<Row>[];
    /** What can be done with the document that is open, beside changing, printing and deleting it. */
    waysWith: (row: Row) => Way[];
  } {
    const { name, places, isUnique, texts } = screen;
    const fits = (row: Row) => row.isEditable;
    const { store, voucher } = documentKind(name);
    const returns = returnsOf(name);
    const editorAt = ({ key, isReturn, isFromPOSMode }: Row) =>
      isReturn ? editorOf(returns!, key) : isFromPOSMode ? editorOf(name, key, true) : placeOf(places.edit, key);
    const again = (row: Row) =>
      row.isFromPOSMode ? editorAt(row).replace(/edit$/, 'add') : places.new.replace(/add$/, `${row.key}/add`);
    const stored = ({ key, isReturn }: Row) => ({ exportType: paperOf(isReturn ? returns! : name), key });
    const show = (row: Row, action: 'PREVIEW' | PaperAction, ways?: readonly Way[]) =>
      void this.paper.preview(stored(row), action, ways);
    const go = (address: string) => void this.router.navigateByUrl(address);
    const next: RowAction<Row>[] = [
      ...this.orders.next(screen),
      {
        titleKey: 'ENTER_PAYMENT',
        icon: 'payments',
        keys: 'Ctrl+M',
        fits: ({ balance, isReturn }) => balance > 0 && !isReturn,
        run: (row) => void this.settling.pay(row, documentKind(name).side),
      },
      {
        titleKey: 'ENTER_REFUND',
        icon: 'payments',
        keys: 'Ctrl+M',
        fits: ({ balance, isReturn }) => balance > 0 && !!isReturn,
        run: (row) => void this.settling.pay(row, documentKind(returnsOf(name)!).side),
      },
    ];
    const setOff: RowAction<Row> = {
      titleKey: documentKind(name).side === debit ? 'SET_OFF_RETURN' : 'SET_OFF_PURCHASE_RETURN',
      icon: 'link',
      fits: ({ isReturn }) => !!isReturn && this.settling.isTracked(),
      run: (row) => void this.settling.setOff(row),
    };
    const others: RowAction<Row>[] = [
      {
        titleKey: 'RETURN_SOMETHING',
        icon: 'undo',
        fits: ({ isReturnable }) => !!isReturnable,
        run: ({ key, party }) => this.returns.begin(returns!, party, key),
      },
      {
        ...this.vouchers.showing((row: Row) => ({
          key: `${row.isReturn ? returns : store} ${row.key}`,
          editor: row.isEditable ? editorAt(row) : undefined,
        })),
        fits: () => !!voucher,
      },
      ...this.orders.decisions(screen),
      {
        titleKey: 'CREATE_DUPLICATE',
        icon: 'content_copy',
        keys: 'Ctrl+Shift+D',
        fits: (row) => !isUnique && !row.isReturn && fits(row),
        run: (row) => go(again(row)),
      },
    ];
    const waysWith = (row: Row): Way[] =>
      [...next, setOff, ...others]
        .filter((action) => action.fits!(row))
        .map((action) => ({
          titleKey: action.titleKey,
          icon: action.icon,
          keys: action.keys,
          isNext: next.includes(action),
          run: () => action.run(row),
        }));
    const remove = ({ key, isDeletable }: Row) =>
      isDeletable ? void this.records.deleteOnDemand(storesOf(name), [key]) : this.notices.error(texts.stays!, true);
    return {
      open: (row) =>
        show(row, 'PREVIEW', [
          ...waysWith(row),
          { titleKey: 'DELETE', icon: 'delete', keys: 'Delete', run: () => remove(row) },
        ]),
      waysWith,
      actions: [
        { titleKey: 'EDIT', icon: 'edit', keys: 'Ctrl+E', fits, run: (row) => go(editorAt(row)) },
        ...next,
        setOff,
        { titleKey: 'PREVIEW_PDF', icon: 'picture_as_pdf', keys: 'Ctrl+V', run: (row) => show(row, 'PREVIEW_PDF') },
        { titleKey: 'PRINT', icon: 'print', keys: 'Ctrl+P', run: (row) => void this.paper.print(stored(row)) },
        { titleKey: 'DOWNLOAD', icon: 'download', keys: 'Ctrl+D', run: (row) => show(row, 'DOWNLOAD') },
        ...others,
      ],
    };
  }
}
