import { currentAsset, fixedAsset, moneyTypes, tax } from '../../core/account-types.ts';
import { dayOf, stampOf } from '../../core/days.ts';
import { round2 } from '../../core/rounding.ts';
import { moneyKinds, type MoneyKind, type MoneyKindName } from '../../core/money-kinds.ts';
import type { PayableKindName, Paying } from '../documents/document-payments.ts';
import type { Office, Saving } from '../office.ts';
import { postingRecords, type TransactionForm } from './posting.ts';
import { credit, debit, opposite, type Side, type TaxTransaction, type Voucher } from '../record-types.ts';
import { Refused, type Entry } from './voucher.ts';

export type PostedCapitalKind = Exclude<MoneyKindName, 'other-income' | 'gain-loss-investment' | 'redeem-investment'>;

/** Money of the owner, loans and their interest, deposits, assets and investments. */
export interface CapitalForm extends TransactionForm {
  kind: PostedCapitalKind;
  /** The capital, loan, deposit or asset account; for interest alone, the interest account. */
  account: string;
  /** The cash or bank account; for an asset on credit, the customer or supplier. */
  counterpart: string | null;
  /** The account of interest, revenue, write-off or depreciation. */
  otherAccount: string | null;
  /** The principal, or an asset's cost or book value. */
  amount: number;
  /** The interest, or what an asset brought above its book value: negative when it brought less. */
  extra: number;
  paying?: Paying;
}

/** Whether the money went through cash or bank; if not, a customer or supplier owes it or is owed. */
const settledAtOnce = (key: string | null, office: Office) =>
  moneyTypes.includes(office.account(key)?.accountType ?? 0);

/** How a customer or supplier settles what was not paid at once; only some kinds can stand on credit. */
function creditOf(
  name: MoneyKindName,
  partyKey: string | null,
  total: number,
  paying: Paying | undefined,
  office: Office,
) {
  const party = office.account(partyKey);
  if (!party || !('onCredit' in moneyKinds[name])) throw new Refused('INVALID_LEDGER');
  const nothing: Paying = { paidNow: [], useAdvances: false, unlinked: [], withoutWriteOffs: false };
  return { kind: name as PayableKindName, party, total, paying: paying ?? nothing };
}

export function capitalRecords(form: CapitalForm, office: Office): Saving {
  const kind: MoneyKind = moneyKinds[form.kind];
  const { money } = kind;
  const amount = round2(form.amount);
  const extra = kind.extra ? round2(form.extra) : 0;
  const total = round2(amount + extra);
  const isSale = kind.extra === 'revenue';

  const main: Entry = { account: form.account, side: money ? opposite(money) : kind.withoutMoney!, amount };
  const third: Entry = { account: form.otherAccount, side: money ? main.side : opposite(main.side), amount };
  const entries: Entry[] = money ? [main, { account: form.counterpart, side: money, amount: total }] : [main, third];
  if (kind.extra) entries.push({ ...third, amount: extra });

  const atOnce = money && settledAtOnce(form.counterpart, office);
  /** How the record says that an account takes no part. */
  const none = kind.account === fixedAsset || kind.account === currentAsset ? null : '';
  const interestOnly = !kind.account;
  const accountType = interestOnly ? 0 : (office.account(form.account)?.accountType ?? 0);
  return postingRecords(
    {
      store: 'capitalTransaction',
      form,
      series: kind.series,
      ledgerType: kind.ledgerType,
      entries,
      fields: (ledgerEntity) => ({
        uniqueKeyLedgerEntry: ledgerEntity.uniqueKeyLedger,
        capitalTransactionType: kind.type,
        uniqueKeyAccountOne: interestOnly ? form.counterpart : form.account,
        uniqueKeyAccountTwo: interestOnly || !money ? none : form.counterpart,
        defaultCreatedAccountUniqueKey: interestOnly ? form.account : (form.otherAccount ?? none),
        transactionAmount: isSale ? total : amount,
        otherAmount: isSale ? amount : extra,
        otherDetails: '',
        discountEntity: null,
      }),
      payment: atOnce
        ? { side: money, account: form.counterpart!, amount: total, accountType, transactionType: kind.type }
        : undefined,
      onCredit: money && !atOnce ? creditOf(form.kind, form.counterpart, total, form.paying, office) : undefined,
    },
    office,
  );
}

export interface IncomeForm extends TransactionForm {
  /** The income account. */
  account: string;
  /** The cash or bank account, or the customer who owes it. */
  counterpart: string;
  amount: number;
  paying?: Paying;
}

export function incomeRecords(form: IncomeForm, office: Office): Saving {
  const { type, ledgerType, series } = moneyKinds['other-income'];
  const amount = round2(form.amount);
  const inCash = settledAtOnce(form.counterpart, office);
  const accountType = office.account(form.account)?.accountType ?? 0;
  return postingRecords(
    {
      store: 'otherIncome',
      form,
      series,
      ledgerType,
      entries: [
        { account: form.counterpart, side: debit, amount },
        { account: form.account, side: credit, amount },
      ],
      fields: (ledgerEntity) => ({
        uniqueKey: form.key,
        uniqueKeyLedgerEntry: ledgerEntity.uniqueKeyLedger,
        otherIncomeTransactionType: type,
        uniqueKeyIncomeAccount: form.account,
        uniqueKeyAccountTwo: form.counterpart,
        inCash,
        transactionAmount: amount,
        discountEntity: null,
        createTime: 0,
        serverUpdateTime: 0,
      }),
      payment: inCash
        ? { side: debit, account: form.counterpart, amount, accountType, transactionType: type, transactionLinkType: 6 }
        : undefined,
      onCredit: inCash ? undefined : creditOf('other-income', form.counterpart, amount, form.paying, office),
    },
    office,
  );
}

export interface TransferForm extends TransactionForm {
  from: string;
  to: string;
  amount: number;
}

/** Money moved between two cash or bank accounts. */
export const transferRecords = (form: TransferForm, office: Office): Saving =>
  postingRecords(
    {
      store: 'fundTransfer',
      form,
      series: 'transfer',
      ledgerType: 4,
      voucherPrefix: 'LeaderEntity',
      entries: [
        { account: form.to, side: debit, amount: form.amount },
        { account: form.from, side: credit, amount: form.amount },
      ],
      fields: (ledgerEntity) => ({
        uniqueKeyLedgerEntity: ledgerEntity.uniqueKeyLedger,
        uniqueKeyFKAccountKeyDR: form.to,
        uniqueKeyFKAccountKeyCR: form.from,
        accountTypeDR: office.account(form.to)?.accountType,
        accountTypeCR: office.account(form.from)?.accountType,
        amount: round2(form.amount),
        bankCashTransferEntityId: 0,
      }),
    },
    office,
  );

export interface JournalForm extends TransactionForm {
  selectedAccounts: readonly { uniqueKeyOfAccount: string; amount: number; crDrType: Side }[];
}

export const journalRecords = (form: JournalForm, office: Office): Saving =>
  postingRecords(
    {
      store: 'journal',
      form,
      series: 'journal',
      ledgerType: 10,
      voucherPrefix: 'LeaderEntity',
      entries: form.selectedAccounts.map((row) => ({
        account: row.uniqueKeyOfAccount,
        side: row.crDrType,
        amount: row.amount,
      })),
      fields: (ledgerEntity) => ({
        uniqueKey: form.key,
        uniqueKeyLedgerEntity: ledgerEntity.uniqueKeyLedger,
        journalRefNo: null,
        ledgerlist: null,
        createTime: 0,
      }),
    },
    office,
  );

/** What stands on one side of a voucher, as it is entered. */
export const enteredOn = (side: Side, { ledgerDetailList }: Voucher): { account: string; amount: number }[] =>
  ledgerDetailList
    .filter(({ drCrType }) => drCrType === side)
    .map(({ uniqueKeyAccount: account, amount }) => ({ account, amount }));

const enteredIn = (stored: TaxTransaction): TransactionForm => ({
  key: stored.uniqueKeyTaxTransaction,
  number: stored.formatNo,
  date: stampOf(dayOf(stored.createdDate)),
  notes: stored.narration ?? '',
});

export interface InputCreditForm extends TransactionForm {
  /** Tax on sales that is owed, and tax on purchases that is set against it. */
  payableAccountList: readonly { account: string; amount: number }[];
  receiveAccountList: readonly { account: string; amount: number }[];
}

export const inputCreditFormOf = (stored: TaxTransaction): InputCreditForm => ({
  ...enteredIn(stored),
  payableAccountList: enteredOn(debit, stored.ledgerEntity),
  receiveAccountList: enteredOn(credit, stored.ledgerEntity),
});

const taxFields = (taxTransactionType: number) => (ledgerEntity: { uniqueKeyLedger: string }) => ({
  uniqueKeyLedgerEntry: ledgerEntity.uniqueKeyLedger,
  taxTransactionType,
  createTime: 0,
});

export const inputCreditRecords = (form: InputCreditForm, office: Office): Saving =>
  postingRecords(
    {
      store: 'taxTransaction',
      form,
      series: 'inputCreditPurchase',
      ledgerType: 11,
      entries: [
        ...form.payableAccountList.map((row) => ({ ...row, side: debit })),
        ...form.receiveAccountList.map((row) => ({ ...row, side: credit })),
      ],
      fields: taxFields(10),
    },
    office,
  );

const taxPayments = {
  'payment-sale-tax': { type: 9, ledgerType: 12, side: credit, series: 'paymentGiven' },
  'refund-credit-tax-on-purchase': { type: 8, ledgerType: 14, side: debit, series: 'paymentReceive' },
} as const;

/** Tax paid to the authority, or received back from it. */
export interface TaxPaymentForm extends TransactionForm {
  formType: keyof typeof taxPayments;
  taxAccount: string;
  /** The cash or bank account. */
  account: string;
  amount: number;
}

export function taxPaymentFormOf(stored: TaxTransaction): TaxPaymentForm {
  const formType = stored.taxTransactionType === 9 ? 'payment-sale-tax' : 'refund-credit-tax-on-purchase';
  const { side } = taxPayments[formType];
  const [{ account, amount }] = enteredOn(side, stored.ledgerEntity);
  const [{ account: taxAccount }] = enteredOn(opposite(side), stored.ledgerEntity);
  return { ...enteredIn(stored), formType, taxAccount, account, amount };
}

export function taxPaymentRecords(form: TaxPaymentForm, office: Office): Saving {
  const { type, ledgerType, side, series } = taxPayments[form.formType];
  const { account, amount } = form;
  return postingRecords(
    {
      store: 'taxTransaction',
      form,
      series,
      ledgerType,
      entries: [
        { account: form.taxAccount, side: opposite(side), amount },
        { account, side, amount },
      ],
      fields: taxFields(type),
      payment: { side, account, amount, accountType: tax, transactionType: type },
    },
    office,
  );
}
