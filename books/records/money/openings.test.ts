import { expect, test } from 'vitest';
import type { Row } from '../../../protocol/rows.ts';
import { newAccount, newOpeningBalance, type Account } from '../../core/accounts/accounts.ts';
import { stampOf } from '../../core/days/days.ts';
import { openingRecords, ownersOpening } from './opening-records.ts';
import { credit, debit, type Side } from '../record-types.ts';
import { listsOf, officeWith } from '../testing.ts';

const anna = newAccount({
  accountType: 12,
  nameOfAccount: 'Anna',
  orgId: 1,
  uniqueKeyOfAccount: 'anna',
  narration: 'a friend',
  clientEntity: { uniqueKeyClient: 'client', openingBalanceAmount: 500 } as Account['clientEntity'],
  accountOpeningBalance: newOpeningBalance({
    uniqueKeyAccountEntity: 'anna',
    createDate: 7,
    openingBalance: 500,
    crDrType: debit,
  }),
});
/** Of it 300 were paid, and then 100 given up. */
const paymentLink = [300, 100].map((amount, deviceCreateDate) => ({
  uniqueKeyLink: `${amount}`,
  amount,
  deviceCreateDate,
  linkType: 2,
  uniqueKeyFKPaymentEntity: ['payment', 'loss'][deviceCreateDate],
  uniqueKeyClientAccountEntity: 'anna',
}));
const ledgerDetailList = [{ amount: 100 }, { amount: 100 }];
const writeOff = { uniqueKeyWriteOff: 'loss', amount: 100, ledgerEntity: { ledgerDetailList } };
const till = newAccount({ accountType: 11, nameOfAccount: 'Till', orgId: 1, uniqueKeyOfAccount: 'till' });
const bookKeepingStartDate = stampOf('2026-01-01');
const office = officeWith(
  { account: [anna, till], paymentLink, writeOff: [writeOff] } as unknown as Record<string, Row[]>,
  {
    bookKeepingStartDate,
  },
);

test.each<[string, number, Side, cut: number[], dropped: string[]]>([
  ['raised', 700, debit, [], []],
  ['lowered to what has been used', 400, debit, [], []],
  ['lowered below that', 350, debit, [50], []],
  ['lowered to what was paid', 300, debit, [], ['100']],
  ['turned round', 500, credit, [], ['300', '100']],
  ['taken away', 0, debit, [], ['300', '100']],
])('an opening balance that is %s keeps what it still covers, and no more is lost', (_, amount, side, cut, dropped) => {
  const saving = openingRecords({ accounts: [{ key: 'anna', amount, side }], products: [] }, office);
  const { accountList, paymentLinkList, writeOffList } = listsOf(saving);
  expect(accountList).toMatchObject([
    {
      narration: 'a friend',
      clientEntity: { openingBalanceAmount: amount },
      accountOpeningBalance: amount ? { openingBalance: amount, crDrType: side, createDate: 7 } : null,
    },
  ]);
  expect(paymentLinkList.map((link) => link['amount'])).toEqual(cut);
  expect(saving.remove['paymentLinkIdList']).toEqual(dropped);
  const lowered = cut.map((rest) => ({ amount: rest, ledgerEntity: { ledgerDetailList: [{ amount: rest }, { amount: rest }] } })); // prettier-ignore
  expect(writeOffList).toMatchObject(lowered);
  expect(saving.remove['writeOffIdList']).toEqual(dropped.length ? ['loss'] : []);
});

test('a new opening balance is that of the day on which the books began; who is gone gets none', () => {
  const accounts = ['till', 'gone'].map((key) => ({ key, amount: 10, side: debit }));
  expect(listsOf(openingRecords({ accounts, products: [] }, office))['accountList']).toMatchObject([
    { uniqueKeyOfAccount: 'till', accountOpeningBalance: { openingBalance: 10, createDate: bookKeepingStartDate } },
  ]);
});

test.each<[string, entered: number, difference: number, owners: number | null]>([
  ['nobody has said where it came from', 0, 6665, 6665],
  ['more was owed than anybody had thought of', 6665, -200, 6465],
  ['all of it was owed', 200, -200, 0],
  ['more was owed than there was', 100, -200, null],
  ['both sides agree', 6665, 0, null],
])('what the owner had put in, when %s', (_, entered, difference, owners) => {
  expect(ownersOpening(entered, difference)).toBe(owners);
});
