import { expect, test } from 'vitest';
import { newAccount, newOpeningBalance } from '../../core/accounts/accounts.ts';
import { getDefaultAccounts } from '../../core/accounts/default-accounts.ts';
import type { Row } from '../../../protocol/rows.ts';
import { lineAmounts, type Tax } from './amounts.ts';
import { emptyDocument, openDocument, type DocumentForm } from './document-form.ts';
import { expenseRecords } from './expense-records.ts';
import type { HeldRows } from '../held-books.ts';
import { debit, type Voucher } from '../record-types.ts';
import { listsOf, officeWith } from '../testing.ts';

const cash = getDefaultAccounts(1).find(({ accountType }) => accountType === 11)!.uniqueKeyOfAccount;
const supplier = {
  ...newAccount({ accountType: 13, nameOfAccount: 'Fuel Co', orgId: 1, uniqueKeyOfAccount: 'Fuel Co' }),
  uniqueKeyFKOtherTable: 'client',
  clientEntity: { uniqueKeyClient: 'client' },
  accountOpeningBalance: newOpeningBalance({
    uniqueKeyAccountEntity: 'Fuel Co',
    openingBalance: 30,
    crDrType: debit,
    createDate: 0,
  }),
};
const officeAt = (more: HeldRows = {}) => officeWith({ account: [supplier] as unknown as Row[], ...more });

const added = (account: string, rate: number): Tax => ({ account, rate, inclusive: false });
const inside = (account: string, rate: number): Tax => ({ account, rate, inclusive: true });

const texts = { productCode: '', description: '', unit: '', discount: null, listItemCustomField: '' };
function line(account: string, amount: number, ...taxes: Tax[]): DocumentForm['lines'][0] {
  const figures = lineAmounts({ qty: 1, rate: amount, taxes }, officeAt().settings);
  return { ...texts, key: `line of ${account}`, product: account, productName: account, ...figures };
}
const expense = (more: Partial<DocumentForm>, ...lines: DocumentForm['lines']): DocumentForm => ({
  ...emptyDocument('expense'),
  key: 'expense',
  paidFrom: cash,
  lines,
  ...more,
});

const posted = ({ ledgerDetailList }: Voucher) =>
  Object.fromEntries(
    ledgerDetailList.map(({ uniqueKeyAccount, drCrType, amount }) => [
      uniqueKeyAccount === cash ? 'Cash' : uniqueKeyAccount,
      drCrType === debit ? amount : -amount,
    ]),
  );

test.each<[string, DocumentForm, Record<string, number>]>([
  ['forty cents for parking', expense({}, line('Parking', 0.4)), { Parking: 0.4, Cash: -0.4 }],
  [
    'a tax inside the price is no part of the cost',
    expense({ taxes: [inside('VAT', 18)] }, line('Rent', 118)),
    { Rent: 100, VAT: 18, Cash: -118 },
  ],
  [
    'two taxes inside the bill share what is inside',
    expense({ taxes: [inside('VAT', 5), inside('Levy', 12)] }, line('Rent', 117)),
    { Rent: 100, VAT: 5, Levy: 12, Cash: -117 },
  ],
  [
    'a tax on a line, and one inside all of them',
    expense({ taxes: [inside('VAT', 5)] }, line('Fuel', 100, added('Levy', 10)), line('Oil', 50)),
    { Fuel: 95.24, Oil: 47.62, VAT: 7.14, Levy: 10, Cash: -160 },
  ],
  [
    'one on top of all of them counts those of the lines',
    expense({ taxes: [added('VAT', 5)] }, line('Fuel', 100, added('Levy', 10)), line('Oil', 50)),
    { Fuel: 100, Oil: 50, VAT: 8, Levy: 10, Cash: -168 },
  ],
  [
    'a supplier is owed what nobody has paid',
    expense({ party: 'Fuel Co', paidFrom: null }, line('Fuel', 80)),
    { Fuel: 80, 'Fuel Co': -80 },
  ],
])('%s', (_, form, expected) => {
  const [record] = listsOf(expenseRecords(form, officeAt())).expenseList;
  expect(posted(record.ledgerEntity)).toEqual(expected);
});

function saved(form: DocumentForm, more?: HeldRows) {
  const saving = expenseRecords(form, officeAt(more));
  const { expenseList: expense, paymentList: payment, paymentLinkList: paymentLink } = listsOf(saving);
  return { remove: saving.remove, rows: { expense, payment, paymentLink } };
}

test('what is paid at once is its own payment, through every change', () => {
  const first = saved(expense({ notes: 'Van' }, line('Fuel', 80))).rows;
  const [record] = first.expense;
  expect(first.payment).toMatchObject([{ paymentNo: 'EXPN-1', amount: 80, transactionType: 7, crDrType: 2 }]);
  expect(first.payment[0].ledgerEntity).toEqual(record.ledgerEntity);

  const opened = openDocument('expense', record, officeAt(first));
  expect(opened).toMatchObject({ party: null, paidFrom: cash, notes: 'Van', number: 'EXPN-1' });
  const changed = saved({ ...opened, lines: [line('Fuel', 90)] }, first).rows;
  expect(changed.payment).toMatchObject([{ uniqueKeyPayment: first.payment[0].uniqueKeyPayment, amount: 90 }]);
  expect(changed.paymentLink).toMatchObject([{ uniqueKeyLink: first.paymentLink[0].uniqueKeyLink, amount: 90 }]);
});

test('when a supplier is to be paid after all, the cash comes back, and the other way round', () => {
  // Other programs leave the party of such a link empty in their own way.
  const { rows } = saved(expense({}, line('Fuel', 80)));
  const paymentLink = rows.paymentLink.map((link): Row => ({ ...link, uniqueKeyClientAccountEntity: null }));
  const owed = expense({ party: 'Fuel Co', paidFrom: null, useAdvances: true }, line('Fuel', 80));
  const { remove, rows: later } = saved(owed, { ...rows, paymentLink });
  expect(remove).toEqual({
    paymentIdList: [rows.payment[0].uniqueKeyPayment],
    paymentLinkIdList: [paymentLink[0].uniqueKeyLink],
    writeOffIdList: [],
  });
  expect([later.expense[0].balance, later.payment]).toEqual([50, []]);
  expect(later.paymentLink).toMatchObject([{ amount: 30, linkType: 2, transactionLinkType: 7 }]);

  const again = saved(expense({}, line('Fuel', 80)), later);
  expect(again.remove['paymentLinkIdList'], 'The advance is free again').toEqual([later.paymentLink[0].uniqueKeyLink]);
  expect(again.rows.payment).toMatchObject([{ amount: 80, uniqueKeyClient: '' }]);
});
