import { round2 } from '../../core/money/rounding.ts';
import { amounts, lineCost, refusalOf, sumOf, type BillAmounts } from './amounts.ts';
import { lineFields, storedBefore, type DocumentForm, type DocumentLine } from './document-form.ts';
import { storedFields } from './document-fields.ts';
import { documentKind } from './document-kinds.ts';
import { postedBill, taxEntries } from './posted-bill.ts';
import type { Office, Saving } from '../office.ts';
import { payableKinds } from '../money/payable-kinds.ts';
import { postingRecords } from '../money/posting.ts';
import { opposite } from '../record-types.ts';
import { Refused, standOn, type Entry } from '../money/voucher.ts';

const kind = documentKind('expense');

/** Each line stands on its own account with what it costs, taxes on theirs, and whoever is paid on the other side. */
function costEntries(form: DocumentForm, figures: BillAmounts, office: Office): Entry[] {
  const side = opposite(kind.side);
  const onTaxes = taxEntries(side, form, figures);
  const costs = form.lines.map((line) => ({
    account: line.product,
    side,
    amount: lineCost(line, form.taxes, office.settings),
  }));
  // Lines that another program has rounded in its own way keep their totals: the last one takes the difference.
  const rest = round2(figures.total - sumOf([...costs, ...onTaxes], ({ amount }) => amount));
  const last = costs.pop();
  if (last) costs.push({ ...last, amount: round2(last.amount + rest) });
  return [...costs, { account: form.party ?? form.paidFrom, side: kind.side, amount: figures.total }, ...onTaxes];
}

function storedLine(form: DocumentForm, line: DocumentLine, office: Office) {
  const named = { [kind.line.key]: line.key, [kind.parts.product]: line.product };
  const stored = office.row('expense', form.key);
  const known = storedBefore(stored?.expenseChildList, { [kind.line.key]: line.key });
  return {
    ...known,
    ...named,
    [kind.line.document]: form.key,
    amount: line.gross,
    calculatedAmount: line.total,
    appliedTax: lineFields(line, known, office.orgId).appliedTax,
    narration: line.description,
    createDate: form.createDate,
    orgId: office.orgId,
  };
}

/**
 * Everything that saving an expense stores and deletes. With a supplier it is owed like a bill; without one it is paid
 * as soon as it is written down, and its payment bears the same voucher.
 */
export function expenseRecords(form: DocumentForm, office: Office): Saving {
  const figures = amounts({ ...form, isTaxedByLine: true }, office.settings);
  const refusal = refusalOf(form, figures);
  if (refusal) throw new Refused(refusal);
  const party = office.account(form.party);
  const { side, accountType, transactionLinkType: transactionType } = payableKinds.expense;
  const stored = office.row('expense', form.key);
  standOn([{ account: form.party }], office, stored?.ledgerEntity);
  return postingRecords(
    {
      store: kind.store,
      bringsBack: true,
      form: { key: form.key, number: form.number, date: form.createDate, notes: form.notes },
      series: kind.series,
      ledgerType: kind.voucher!.ledgerType,
      voucherPrefix: 'LeaderEntity',
      dates: { day: 'createDate', created: kind.names.created },
      entries: costEntries(form, figures, office),
      fields: ({ uniqueKeyLedger }, open) => ({
        ...storedFields(kind, form),
        uniqueKeyClientEntity: party?.clientEntity?.uniqueKeyClient ?? '',
        uniqueKeyFkLedgerEntity: uniqueKeyLedger,
        amount: figures.total,
        grossAmount: figures.subTotal,
        balance: open,
        paymentType: null,
        expenseChildList: form.lines.map((line) => storedLine(form, line, office)),
        taxList: postedBill(kind, form, figures, uniqueKeyLedger, office, stored).taxList,
      }),
      payment: party
        ? undefined
        : { side, account: form.paidFrom ?? '', amount: figures.total, accountType, transactionType },
      onCredit: party && { kind: 'expense', party, total: figures.total, paying: form },
      withdrawn: party ? [] : form.withdrawn,
    },
    office,
  );
}
