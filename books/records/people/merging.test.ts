/*
 * Checks that merging two entries of one customer fills the gaps of the one that stays and
 * overwrites nothing it already has. The form is filled from both accounts first, then saved as a
 * merge.
 */
import { expect, test } from 'vitest';
import { newAccount, type Account } from '../../core/accounts/accounts.ts';
import { accountFormOf } from '../opened-forms.ts';
import { savings } from '../savings.ts';
import { listsOf, officeWith } from '../testing.ts';

const customer = (uniqueKeyOfAccount: string, contact: object, narration = '') =>
  newAccount({
    accountType: 12,
    nameOfAccount: 'Lindqvist',
    orgId: 1,
    uniqueKeyOfAccount,
    narration,
    clientEntity: { uniqueKeyClient: `client of ${uniqueKeyOfAccount}`, ...contact } as Account['clientEntity'],
  });

test('of two entries of one customer the one that stays has what was only written for the other', () => {
  // An address of blanks counts as empty and gives way to the other's; the number is written, so
  // it stays although the other differs.
  const kept = customer('typed', { address: ' ', number: '555 0100', email: '' });
  const duplicate = customer('uploaded', { address: '1 Quay Street', number: '555 0199', businessId: 'SE55' }, 'Ring');
  const office = officeWith({ account: [kept, duplicate] as never });
  const merge = { kept: accountFormOf(kept, duplicate), duplicate: 'uploaded' };
  expect(listsOf(savings.mergedAccounts(merge, office))['accountList']).toMatchObject([
    { narration: 'Ring', clientEntity: { address: '1 Quay Street', number: '555 0100', businessId: 'SE55' } },
  ]);
});
