import { moneyKinds, type MoneyKind, type MoneyKindName } from '../../core/money/money-kinds.ts';
import { credit, debit, type Side } from '../record-types.ts';

export interface PayableKind {
  /** The party's side in the voucher, which is also the direction of the money: debit receives. */
  side: Side;
  accountType: number;
  transactionLinkType: number;
  voucherPrefix: string;
  /** Of what comes back: the documents that it can pay for, and how such links are marked. */
  setsOff?: { against: 'sale' | 'purchase'; linkType: number };
}

const payable = (side: Side, accountType: number, transactionLinkType: number, voucherPrefix = 'LeaderEntity') => ({
  side,
  accountType,
  transactionLinkType,
  voucherPrefix,
});

type OnCredit = {
  [Name in MoneyKindName]: (typeof moneyKinds)[Name] extends { onCredit: true } ? Name : never;
}[MoneyKindName];

const onCredit = Object.fromEntries(
  Object.entries<MoneyKind>(moneyKinds)
    .filter(([, kind]) => kind.onCredit)
    .map(([name, { money, account, type }]) => [name, payable(money!, account!, type)]),
) as Record<OnCredit, PayableKind>;

/** Records that a customer or supplier pays, or that are refunded. */
export const payableKinds = {
  ...onCredit,
  sale: payable(debit, 1, 1, 'PaymentLeaderEntity'),
  saleReturn: { ...payable(credit, 1, 2, 'PaymentLeaderEntity'), setsOff: { against: 'sale', linkType: 5 } },
  purchase: payable(credit, 3, 3),
  purchaseReturn: { ...payable(debit, 3, 4), setsOff: { against: 'purchase', linkType: 6 } },
  expense: payable(credit, 5, 7),
} satisfies Record<string, PayableKind>;
export type PayableKindName = keyof typeof payableKinds;
