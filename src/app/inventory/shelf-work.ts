import { recordLossObj } from '../../../books/core/money/loss-reasons.ts';
import type { CountForm } from '../../../books/records/stock/product-records.ts';
import { quantity } from '../../../books/records/stock/stock.ts';
import type { Typed, TypedColumn, TypedRow } from '../forms/typed-table.ts';

/** A product with what should lie on its shelf. */
export interface ShelfRow extends TypedRow {
  qty: number;
  isRecorded: boolean;
}

/** What people do in front of their shelves: the same table, filled in with something else. */
export interface ShelfWork {
  titleKey: string;
  hintKey: string;
  emptyKey: string;
  saveKey: string;
  doneKey: string;
  /** Says how long an entry holds, where that matters; it may then count for the evening before. */
  holdsKey?: string;
  /** The column that makes an entry of a row. */
  field: 'counted' | 'lost';
  columns: (say: (key: string) => string) => readonly TypedColumn<ShelfRow>[];
  /** Why nothing can be entered for a product, as the key of a text. */
  closedKey?: (qty: number) => string | undefined;
  /** What is wrong with an entry, as the key of a text. */
  problemOf: (row: ShelfRow, typed: Typed) => string | null;
  formOf: (typed: Typed, say: (key: string) => string) => Pick<CountForm, 'qty' | 'comment' | 'lossReason'>;
  /** Where it leads to; without an address the next ones can be entered. */
  next?: string;
}

const amountIn = (typed: Typed, field: string): number | null => (typed[field] as number | null | undefined) ?? null;
const textIn = (typed: Typed, field: string): string => String(typed[field] ?? '').trim();
const comment = { field: 'comment', titleKey: 'NOTE', width: 220, kind: 'text' } as const;

export const stockTake: ShelfWork = {
  titleKey: 'STOCK_TAKE',
  hintKey: 'STOCK_TAKE_HINT',
  emptyKey: 'NO_TRACKED_PRODUCTS',
  saveKey: 'SAVE_COUNTS',
  doneKey: 'COUNTS_SAVED',
  holdsKey: 'COUNT_HOLDS_FOR',
  field: 'counted',
  columns: () => [
    { field: 'there', titleKey: 'SHOULD_BE_THERE', width: 120, kind: 'figure', value: ({ qty }) => qty },
    { field: 'counted', titleKey: 'COUNTED', width: 120, kind: 'amount' },
    {
      field: 'difference',
      titleKey: 'DIFFERENCE',
      width: 110,
      kind: 'figure',
      value: ({ qty }, typed) => {
        const counted = amountIn(typed, 'counted');
        return counted === null ? null : quantity(counted - qty);
      },
    },
    { ...comment, waits: (_, typed) => amountIn(typed, 'counted') === null },
  ],
  problemOf: () => null,
  formOf: (typed) => ({ qty: amountIn(typed, 'counted')!, comment: textIn(typed, 'comment') }),
  next: '/inventory/inventory-status',
};

const isTooMuch = ({ qty }: ShelfRow, typed: Typed): boolean => amountIn(typed, 'lost')! > qty;
const lacksReason = (row: ShelfRow, typed: Typed): boolean =>
  !row.closedKey && !isTooMuch(row, typed) && !textIn(typed, 'reason');

export const stockLoss: ShelfWork = {
  titleKey: 'STOCK_LOSS',
  hintKey: 'STOCK_LOSS_HINT',
  emptyKey: 'NO_TRACKED_PRODUCTS',
  saveKey: 'SAVE_LOSSES',
  doneKey: 'LOSSES_SAVED',
  field: 'lost',
  columns: (say) => [
    { field: 'there', titleKey: 'IN_STOCK', width: 100, kind: 'figure', value: ({ qty }) => qty },
    {
      field: 'lost',
      titleKey: 'LOST',
      width: 100,
      kind: 'amount',
      isWrong: (row, typed) => !lacksReason(row, typed),
    },
    {
      field: 'left',
      titleKey: 'LEFT_OVER',
      width: 100,
      kind: 'figure',
      value: ({ qty }, typed) => (amountIn(typed, 'lost') ? quantity(qty - amountIn(typed, 'lost')!) : null),
    },
    {
      field: 'reason',
      titleKey: 'REASON_FOR_LOSS',
      width: 200,
      kind: 'text',
      waits: (_, typed) => !amountIn(typed, 'lost'),
      isWrong: lacksReason,
      offers: () => recordLossObj().map(({ reasonTitle }) => say(reasonTitle)),
    },
    { ...comment, waits: (_, typed) => !amountIn(typed, 'lost') },
  ],
  closedKey: (qty) => (qty > 0 ? undefined : 'NOTHING_TO_LOSE'),
  problemOf: (row, typed) =>
    isTooMuch(row, typed) ? 'MORE_LOST_THAN_THERE' : lacksReason(row, typed) ? 'LOSS_NEEDS_REASON' : null,
  formOf: (typed, say) => {
    const reason = textIn(typed, 'reason');
    // The usual reasons are stored in one language, so that everybody reads them in his own.
    const usual = recordLossObj().find(({ reasonTitle }) => say(reasonTitle) === reason);
    return { qty: amountIn(typed, 'lost')!, comment: textIn(typed, 'comment'), lossReason: usual?.reason ?? reason };
  },
};
