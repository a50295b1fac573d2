import { entityOfStore, type EntityStore } from '../../../protocol/entities.ts';
import type { Account } from '../../core/accounts/accounts.ts';
import { dayOf, stampOf } from '../../core/days/days.ts';
import type { Series } from '../../core/settings/numbering.ts';
import type { KeyLists, Row } from '../../../protocol/rows.ts';
import { withdrawal } from '../deletion.ts';
import {
  obsoleteWriteOffs,
  settlementOf,
  settlementRecords,
  type DocumentSettlement,
  type Paying,
} from '../documents/document-payments.ts';
import { envelope, joinedLists, type Office, type Saving } from '../office.ts';
import type { PayableKindName } from './payable-kinds.ts';
import { linkTo, paymentLink, paymentRecord } from './payment-records.ts';
import { receiptsOf } from './receipts.ts';
import type { Side, Voucher } from '../record-types.ts';
import { Refused, standOn, voucher, type Entry } from './voucher.ts';

/** What the user enters for every transaction. */
export interface TransactionForm {
  key: string;
  /** Without a number of its own it takes the next of its series. */
  number: string | null;
  date: number;
  notes: string;
}

/** The same of a stored record. */
export const enteredIn = (
  stored: { createdDate: number; narration: string | null },
  key: string,
  number: string,
): TransactionForm => ({ key, number, date: stampOf(dayOf(stored.createdDate)), notes: stored.narration ?? '' });

/** A transaction that is its voucher, and the money that moves with it. */
export interface Posting {
  store: EntityStore;
  form: TransactionForm;
  series: Series;
  ledgerType: number;
  voucherPrefix?: string;
  /** How its records name its day and the moment when it was entered. */
  dates?: { day: string; created: string };
  entries: readonly Entry[];
  /** An account may be a slip that another window has taken back: it is there again when it is booked on. */
  bringsBack?: true;
  /** `open` is what the customer or supplier has not settled. */
  fields: (ledgerEntity: Voucher, open: number) => object;
  /** The payment that it makes by itself; it bears the same voucher and goes with it. */
  payment?: {
    side: Side;
    account: string;
    amount: number;
    accountType: number;
    transactionType: number;
    transactionLinkType?: number;
  };
  /** The customer or supplier who settles it like an invoice. */
  onCredit?: { kind: PayableKindName; party: Account; total: number; paying: Paying };
  /** Keys of payments that were made for it and are the same money as what is paid at once now. */
  withdrawn?: readonly string[];
}

const usualDates = { day: 'createdDate', created: 'deviceCreatedDate' };

/** Everything that saving the transaction stores and deletes, whichever way it was paid before. */
export function postingRecords(posting: Posting, office: Office): Saving {
  const { form, payment, onCredit, dates = usualDates } = posting;
  const entity = entityOfStore(posting.store)!;
  const stored = office.row(posting.store as 'journal', form.key);
  if (!posting.bringsBack) standOn(posting.entries, office, stored?.ledgerEntity);
  const links = office.linksOf([form.key]).of(form.key);
  const ownPayment = office.naming('payment', form.key).find((row) => !row.uniqueKeyClient);
  const ownLink = links.find((link) => ownPayment && link.uniqueKeyFKPaymentEntity === ownPayment.uniqueKeyPayment);
  const settlement: DocumentSettlement | null = onCredit
    ? settlementOf(onCredit.kind, { ...onCredit.paying, ...onCredit, key: form.key }, office)
    : null;

  const paymentsOf = (ledgerEntity: Voucher) => {
    if (!payment) return { paymentList: [], paymentLinkList: [] };
    const belongs = { ...payment, voucher: ledgerEntity, owner: form.key };
    const paid = { account: payment.account, amount: payment.amount, date: form.date, note: form.notes };
    const record = paymentRecord(office, payment.side, ledgerEntity.transactionNo, paid, belongs, ownPayment);
    const ends = linkTo(form.key, payment.transactionLinkType ?? payment.transactionType, record);
    const paymentLinkList = office.linksPayments || ownLink ? [paymentLink(office, ends, ownLink)] : [];
    return { paymentList: [record], paymentLinkList, receiptList: receiptsOf(record, office) };
  };

  if (settlement && settlement.writtenOff > onCredit!.total) throw new Refused('WRITTEN_OFF_MORE');

  const lasting = payment && ownLink;
  const obsolete = settlement?.dropped ?? links.filter((link) => link !== lasting);
  const party = onCredit?.party.uniqueKeyOfAccount;
  const { writeOffList, writeOffIdList } = obsoleteWriteOffs({ ...onCredit?.paying, key: form.key, party }, office);

  return {
    lists: (numbers) => {
      const ledgerEntity = voucher(
        {
          ledgerType: posting.ledgerType,
          transactionNo: numbers.take(posting.series, form.number),
          createDate: form.date,
          narration: form.notes,
          orgId: office.orgId,
        },
        posting.entries,
        stored?.ledgerEntity,
        posting.voucherPrefix,
      );
      const record: Row = {
        [dates.created]: Date.now(),
        imageAttachments: null,
        ...stored,
        ...envelope(office, stored),
        processed_flag: 0,
        recordVersion: 0,
        [entity.key]: form.key,
        [entity.number ?? 'formatNo']: ledgerEntity.transactionNo,
        [dates.day]: form.date,
        narration: form.notes,
        ...posting.fields(ledgerEntity, settlement?.balance ?? 0),
        ledgerEntity,
      };
      const payments = onCredit
        ? settlementRecords(
            onCredit.kind,
            { key: form.key, party: onCredit.party, paidNow: onCredit.paying.paidNow },
            settlement!,
            office,
            numbers,
          )
        : paymentsOf(ledgerEntity);
      return { [entity.entityName]: [record], ...payments, writeOffList };
    },
    remove: joinedLists<KeyLists>([
      withdrawal(form.key, posting.withdrawn, office),
      {
        paymentIdList: ownPayment && !payment ? [ownPayment.uniqueKeyPayment] : [],
        paymentLinkIdList: obsolete.map((link) => link.uniqueKeyLink),
        writeOffIdList,
      },
    ]),
  };
}
