import type { Row } from '../../protocol/rows.ts';
import { tax } from '../core/accounts/account-types.ts';
import { dayOf, dayOfMoment } from '../core/days/days.ts';
import { round2 } from '../core/money/rounding.ts';
import type { Wording } from '../core/tables/table.ts';
import { ownersOfPayments } from '../records/deletion.ts';
import { advancesByPayment } from '../records/documents/document-payments.ts';
import { namedPayer } from '../records/money/receipts.ts';
import type { Office } from '../records/office.ts';
import type { Receipt } from '../records/record-types.ts';
import type { Source } from '../records/source.ts';
import { voucherOwners } from '../records/money/vouchers.ts';
import { nameOf } from './ledger.ts';
import { contactOf } from './parties.ts';
import type { ListKind, ListRow } from './prepared-list.ts';

const repaidWithInterest = 37;

/** What payments and their receipts show alike. */
interface MoneyRow extends ListRow {
  number: string;
  partyName: string;
  accountName: string;
  amount: number;
  /** How the customer or supplier can be reached. */
  contact: string;
}

export interface PaymentRow extends MoneyRow {
  /** 1 received, 2 paid. */
  side: number;
  /** What of it pays nothing yet. */
  advance: number;
  /** It is part of another record, such as an expense, and goes with it. */
  isPart: boolean;
  /** Where it can be changed, if only as a part. */
  editor: string;
  /** The record that bears its voucher, as ledgers name it. */
  voucher: string;
  hasReceipt: boolean;
  /** A loan came back with its interest: no receipt is written for that. */
  isRepaid: boolean;
}

export interface ReceiptRow extends MoneyRow {
  paymentNumber: string;
  /** Its payment is not there any more: it can only be deleted. */
  isLeftBehind: boolean;
}

/** Of each customer and supplier, as long as the books stay as they are. */
const advancesIn = new WeakMap<Office, Map<string, ReadonlyMap<string, number>>>();

function advancesWith(party: string, office: Office): ReadonlyMap<string, number> {
  const known = advancesIn.get(office) ?? new Map<string, ReadonlyMap<string, number>>();
  advancesIn.set(office, known);
  const advances = known.get(party) ?? advancesByPayment(office.account(party)!, office);
  known.set(party, advances);
  return advances;
}

interface Payer {
  party: string;
  others: readonly string[];
  /** Those of them that it is called by. */
  named: readonly string[];
}

/** Who paid, or was paid. What belongs to nobody is called by the other accounts of its voucher. */
export function payerOf(payment: Row | undefined, office: Office): Payer {
  const party = office.accountOfClient(payment?.['uniqueKeyClient'])?.uniqueKeyOfAccount ?? '';
  if (party) return { party, others: [party], named: [party] };
  const lines: Row[] = payment?.['ledgerEntity']?.ledgerDetailList ?? [];
  const keys = new Set<string>(lines.map((line) => line['uniqueKeyAccount']));
  keys.delete(payment?.['uniqueKeyFKAccount']);
  const others = [...keys];
  // Fuel is paid for, and its tax with it.
  const goods = others.filter((key) => office.account(key)?.accountType !== tax);
  return { party, others, named: goods.length ? goods : others };
}

function otherSide(payment: Row | undefined, { office }: Source, wording: Wording) {
  const money: string = payment?.['uniqueKeyFKAccount'] ?? '';
  const { party, others, named } = payerOf(payment, office);
  return {
    party,
    accounts: [money, ...others],
    partyName: named.map((key) => nameOf(office.account(key), wording)).join(', '),
    accountName: nameOf(office.account(money), wording),
    contact: contactOf(office.account(party)),
  };
}

function placesOf(payment: Row, source: Source): Pick<PaymentRow, 'editor' | 'voucher'> {
  const own: string = payment['uniqueKeyPayment'];
  const voucher = `payment ${own}`;
  if (!payment['transactionType']) return { editor: `/payments/${payment['crDrType']}/edit/${own}`, voucher };
  const key: string = payment['otherUniqueKeyFK'];
  for (const store of ownersOfPayments) {
    const owner = source.record(store, key);
    const editor = owner && voucherOwners[store]?.editor?.(owner, source.office.linksPayments);
    if (owner) return { editor: editor?.replace(':', key) ?? '', voucher: `${store} ${key}` };
  }
  return { editor: '', voucher };
}

export const payments: ListKind<PaymentRow> = {
  stores: ['payment'],
  rowOf: (_, record, source, wording) => {
    const key: string = record['uniqueKeyPayment'];
    const { party, ...other } = otherSide(record, source, wording);
    return {
      ...other,
      key,
      party,
      status: 0,
      marks: [],
      isDeletable: true,
      day: dayOf(record['dateOfPayment']),
      created: record['deviceCreateDate'] ?? 0,
      modifiedOn: dayOfMoment(record['device_modified_on'] ?? 0),
      number: record['paymentNo'] ?? '',
      amount: round2(record['amount']),
      advance:
        party && source.office.linksPayments && source.restOf(key)
          ? (advancesWith(party, source.office).get(key) ?? 0)
          : 0,
      notes: record['note'] ?? '',
      side: record['crDrType'],
      isPart: !!record['transactionType'],
      ...placesOf(record, source),
      hasReceipt: source.isNamed(key, 'receipt'),
      isRepaid: record['transactionType'] >= repaidWithInterest,
    };
  },
  // What was paid ahead is no advance any more once another payment gives it back.
  changedBy: (account, rowOf, { office }) => {
    const isParty = office.linksPayments && office.account(account)?.clientEntity;
    const advances = isParty ? [...advancesWith(account, office)] : [];
    return advances.filter(([key, amount]) => (rowOf(key)?.advance ?? amount) !== amount).map(([key]) => key);
  },
  columns: [
    { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
    { field: 'number', titleKey: 'TRANSACTION_NO', kind: 'text', width: 122, weight: 'strong', isWhole: true },
    { field: 'partyName', titleKey: 'NAME', kind: 'text' },
    { field: 'accountName', titleKey: 'CASH_BANK', kind: 'text', width: 120, weight: 'soft' },
    { field: 'amount', titleKey: 'AMT_LABEL', kind: 'money', width: 116, isSummed: true },
    {
      field: 'advance',
      titleKey: 'ADVANCE',
      kind: 'money',
      width: 116,
      zero: '–',
      isSummed: true,
      needs: 'invoicePaymentTracking',
    },
    { field: 'notes', titleKey: 'NOTE', kind: 'text', isLong: true },
  ],
  alsoSearched: ['contact'],
  parts: { '1': ({ side }) => side === 1, '2': ({ side }) => side === 2 },
};

export const receipts: ListKind<ReceiptRow> = {
  stores: ['receipt'],
  tellsOfNamed: true,
  showsAll: true,
  rowOf: (_, record, source, wording) => {
    const payment = source.record('payment', record['uniqueKeyFKPayment']);
    const other = otherSide(payment, source, wording);
    return {
      ...other,
      key: record['uniqueKeyReceipt'],
      status: 0,
      marks: [],
      isDeletable: true,
      day: dayOf(record['createDate']),
      created: record['deviceCreatedDate'] ?? 0,
      modifiedOn: dayOfMoment(record['device_modified_on'] ?? 0),
      partyName: namedPayer(record as Receipt, other.partyName),
      number: record['receiptNo'] ?? '',
      paymentNumber: payment?.['paymentNo'] ?? '',
      isLeftBehind: !payment,
      amount: round2(record['total']),
      notes: record['description'] ?? '',
    };
  },
  columns: [
    { field: 'day', titleKey: 'DATE', kind: 'day', width: 118, weight: 'soft' },
    { field: 'number', titleKey: 'TRANSACTION_NO', kind: 'text', width: 122, weight: 'strong', isWhole: true },
    { field: 'partyName', titleKey: 'RECEIVED_FROM', kind: 'text' },
    { field: 'paymentNumber', titleKey: 'PAYMENT', kind: 'text', width: 130, weight: 'soft', isWhole: true },
    { field: 'accountName', titleKey: 'CASH_BANK', kind: 'text', width: 150, weight: 'soft' },
    { field: 'amount', titleKey: 'AMT_LABEL', kind: 'money', width: 116, isSummed: true },
    { field: 'notes', titleKey: 'NOTE', kind: 'text', isLong: true },
  ],
  alsoSearched: ['contact'],
};
