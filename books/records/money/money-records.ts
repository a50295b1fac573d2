import { currentAsset, fixedAsset, moneyTypes } from '../../core/accounts/account-types.ts';
import { moneyKinds, type MoneyKind } from '../../core/money/money-kinds.ts';
import { round2 } from '../../core/money/rounding.ts';
import type { Office, Saving } from '../office.ts';
import { moneyEntries, moneyProblem, movedBy, type MoneyForm } from './money-form.ts';
import type { PayableKindName } from './payable-kinds.ts';
import { postingRecords } from './posting.ts';
import { Refused, standOn, type Entry } from './voucher.ts';

/** How a customer or supplier settles what was not paid at once. */
function creditOf({ kind, counterpart, ...form }: MoneyForm, total: number, office: Office) {
  const party = office.account(counterpart);
  if (!party || !('onCredit' in moneyKinds[kind])) throw new Refused('INVALID_LEDGER');
  const { paidNow = [], useAdvances = false, unlinked = [], withoutWriteOffs = false } = form;
  return { kind: kind as PayableKindName, party, total, paying: { paidNow, useAdvances, unlinked, withoutWriteOffs } };
}

/** How records of assets say that an account takes no part; the others say it with an empty text. */
const nobody = ({ account }: MoneyKind) => (account === fixedAsset || account === currentAsset ? null : '');

function capitalFields(form: MoneyForm, entries: readonly Entry[]): object {
  const kind: MoneyKind = moneyKinds[form.kind];
  const { account, counterpart } = form;
  const [amount, extra] = [round2(form.amount ?? 0), round2(form.extra ?? 0)];
  const third = entries.find((entry) => entry.account !== account && entry.account !== counterpart);
  return {
    capitalTransactionType: kind.type,
    uniqueKeyAccountOne: kind.account ? account : counterpart,
    uniqueKeyAccountTwo: kind.account && kind.money ? counterpart : nobody(kind),
    defaultCreatedAccountUniqueKey: third?.account ?? nobody(kind),
    transactionAmount: kind.extra === 'price' ? extra : Math.abs(amount),
    otherAmount: kind.extra === 'price' ? amount : Math.abs(extra),
    otherDetails: '',
    ...(kind.system === 'AC_OTHER_INC' && { isGain: amount >= 0 && extra >= 0, isChecked: !!extra }),
  };
}

const incomeFields = (form: MoneyForm, inCash: boolean) => ({
  uniqueKey: form.key,
  otherIncomeTransactionType: moneyKinds['other-income'].type,
  uniqueKeyIncomeAccount: form.account,
  uniqueKeyAccountTwo: form.counterpart,
  inCash,
  transactionAmount: movedBy(form),
  createTime: 0,
  serverUpdateTime: 0,
});

/** The records of every kind: what happened, its voucher, and the payment or what is owed for it. */
export function moneyRecords(form: MoneyForm, office: Office): Saving {
  const kind: MoneyKind = moneyKinds[form.kind];
  const isIncome = form.kind === 'other-income';
  const stored = office.row(isIncome ? 'otherIncome' : 'capitalTransaction', form.key);
  standOn([{ account: form.account }, { account: form.counterpart }], office, stored?.ledgerEntity);
  const problem = moneyProblem(form, office);
  if (problem) throw new Refused(problem.textKey);
  const entries = moneyEntries(form, office);
  const amount = movedBy(form);
  const atOnce = !!kind.money && moneyTypes.includes(office.account(form.counterpart)?.accountType ?? 0);
  const accountType = (kind.account && office.account(form.account)?.accountType) || 0;
  return postingRecords(
    {
      store: isIncome ? 'otherIncome' : 'capitalTransaction',
      form,
      series: kind.series,
      ledgerType: kind.ledgerType,
      entries,
      fields: (ledgerEntity) => ({
        uniqueKeyLedgerEntry: ledgerEntity.uniqueKeyLedger,
        discountEntity: null,
        ...(isIncome ? incomeFields(form, atOnce) : capitalFields(form, entries)),
      }),
      payment: atOnce
        ? {
            side: kind.money!,
            account: form.counterpart!,
            amount,
            accountType,
            transactionType: kind.type,
            ...(isIncome && { transactionLinkType: 6 }),
          }
        : undefined,
      onCredit: kind.money && !atOnce ? creditOf(form, amount, office) : undefined,
      withdrawn: atOnce ? form.withdrawn : [],
    },
    office,
  );
}
