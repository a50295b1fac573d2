import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import type { DocumentRow } from '../../../books/lists/invoices.ts';
import { isOpenOrder } from '../../../books/lists/orders.ts';
import { orderStatus } from '../../../books/records/documents/deliveries.ts';
import type { OrderStatusForm } from '../../../books/records/savings.ts';
import { Notices } from '../core/services/notices.ts';
import { Records } from '../forms/services/records.ts';
import type { RowAction } from '../lists/list-screen.ts';
import { placeOf, type DocumentScreen } from './document-screen.ts';

const { pending, partlyDelivered, delivered, completedByHand, cancelled } = orderStatus;

/** What can be said of an order by hand, unless it stands so. */
const decisions = [
  { titleKey: 'MARK_AS_FULFILLED', icon: 'check_circle', to: completedByHand, not: [delivered, completedByHand] },
  { titleKey: 'CANCEL_ORDER', icon: 'close', to: cancelled, not: [delivered, cancelled] },
  { titleKey: 'MARK_AS_PENDING', icon: 'undo', to: pending, not: [pending, partlyDelivered, delivered] },
] as const;

/** What becomes of estimates and orders. */
@Injectable({ providedIn: 'root' })
export class OrderActions {
  private readonly router = inject(Router);
  private readonly notices = inject(Notices);
  private readonly records = inject(Records);

  /** The invoice or the bill that is made from it. */
  next({ becomes }: DocumentScreen): RowAction<DocumentRow>[] {
    if (!becomes) return [];
    const { titleKey, editor, chooser } = becomes;
    const run = ({ key }: DocumentRow) => void this.router.navigateByUrl(placeOf(chooser?.place ?? editor, key));
    return [{ titleKey, icon: 'receipt_long', keys: 'Ctrl+M', fits: isOpenOrder, run }];
  }

  decisions({ name }: DocumentScreen): RowAction<DocumentRow>[] {
    if (name !== 'saleOrder' && name !== 'purchaseOrder') return [];
    return decisions.map(({ titleKey, icon, to, not }) => ({
      titleKey,
      icon,
      fits: ({ status }) => not.every((other) => other !== status),
      run: ({ key }) => void this.decide({ store: name, key, orderStatus: to }),
    }));
  }

  private async decide(form: OrderStatusForm): Promise<void> {
    const { status } = await this.records.save('orderStatus', form);
    if (status === 200) this.notices.success('ORDER_STATUS_CHANGES_SUCCESSFULLY', true);
    else this.notices.error('ORDER_STATUS_HAS_NOT_BEEN_UPDATED', true);
  }
}
