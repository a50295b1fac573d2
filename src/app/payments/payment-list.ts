import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import type { PaymentRow } from '../../../books/lists/payments.ts';
import { hasScreen } from '../core/built-places.ts';
import { Records } from '../forms/services/records.ts';
import { ListFrame } from '../lists/list-frame.ts';
import type { ListScreen } from '../lists/list-screen.ts';
import { Vouchers } from '../lists/vouchers.ts';

const sides = {
  1: {
    titleKey: 'PAYMENTS_RECEIVED',
    createKey: 'NEW_PAYMENT',
    emptyTitleKey: 'NOTHING_RECEIVED_YET',
    name: 'Payment Received',
  },
  2: {
    titleKey: 'PAYMENTS_MADE',
    createKey: 'NEW_PAYMENT_MADE',
    emptyTitleKey: 'NOTHING_PAID_YET',
    name: 'Payment Paid',
  },
} as const;

/** Money that came in, or went out. */
@Component({
  selector: 'app-payment-list',
  imports: [ListFrame],
  template: '<app-list [screen]="screen()" />',
  styles: ':host { display: contents }',
})
export class PaymentList {
  /** 1 received, 2 paid. */
  readonly paymentTypeCrDr = input('1');
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  private readonly vouchers = inject(Vouchers);

  protected readonly screen = computed<ListScreen<'payments'>>(() => {
    const side = this.paymentTypeCrDr() === '2' ? 2 : 1;
    const { titleKey, createKey, emptyTitleKey, name } = sides[side];
    const go = (...steps: string[]) => void this.router.navigate(['/payments', side, ...steps]);
    /** The editor of a record that the payment belongs to leads back here. */
    const editorOf = ({ editor, isPart }: PaymentRow) =>
      isPart ? `${editor}?redirectType=payment&paymentType=${side}` : editor;
    const edit = (row: PaymentRow) => void this.router.navigateByUrl(editorOf(row));
    const isEditable = ({ editor }: PaymentRow) => hasScreen(this.router.config, editor);
    return {
      list: 'payments',
      part: String(side),
      tabs: [
        { titleKey: 'RECEIVED', address: '/payments/1' },
        { titleKey: 'PAID_LABEL', address: '/payments/2' },
      ],
      titleKey,
      searchKey: 'SEARCH_PAYMENTS',
      controls: { showDurationList: true, showClientList: true },
      create: { address: `/payments/${side}/add`, titleKey: createKey },
      emptyTitleKey,
      emptyTextKey: 'PAYMENTS_FIND_THEIR_DOCUMENTS',
      emptyIcon: 'account_balance_wallet',
      open: (row) => isEditable(row) && edit(row),
      actions: [
        { titleKey: 'EDIT', icon: 'edit', keys: 'Ctrl+E', fits: isEditable, run: edit },
        this.vouchers.showing((row) => ({ key: row.voucher, editor: editorOf(row) })),
        {
          titleKey: 'USE_THE_ADVANCE',
          icon: 'link',
          fits: ({ isPart, advance }) => !isPart && advance > 0,
          run: ({ key }) => go('advance-payment', key),
        },
        {
          titleKey: 'WRITE_A_RECEIPT',
          icon: 'receipt',
          fits: ({ hasReceipt, isRepaid }) => side === 1 && !hasReceipt && !isRepaid,
          run: ({ key }) => go(key, 'add-receipt'),
        },
        {
          titleKey: 'SHOW_THE_RECEIPT',
          icon: 'receipt',
          fits: ({ hasReceipt, isRepaid }) => side === 1 && hasReceipt && !isRepaid,
          run: ({ key }) => go(key, 'add-receipt'),
        },
      ],
      remove: (rows) =>
        this.records.deleteOnDemand(
          ['payment'],
          rows.map(({ key }) => key),
          rows.some(({ isPart }) => isPart) ? 'PAYMENTS_TAKE_THEIR_RECORDS' : undefined,
        ),
      report: {
        titleKey,
        name,
        file: `${name} Report`,
        fields: ['day', 'number', 'partyName', 'accountName', 'amount', 'notes'],
      },
      notesKey: 'payments',
    };
  });
}
