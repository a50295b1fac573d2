import { expect, test } from 'vitest';
import { emptyTaxForm, isCostlyTax, sortDefaultTaxes, taxAccount, taxFormOf, taxOfName } from './tax-accounts.ts';

const place = { orgId: 7, openedOn: Date.UTC(2026, 3, 1), syncFlag: 1 };
const rate = (taxValue: number | null, isDefault = false) => ({ taxValue, isDefault });

test.each([
  ['empty rows go and the first rate becomes the default', [rate(0, true), rate(5), rate(12), rate(null)], [5]],
  ['the chosen default stays', [rate(5), rate(12, true)], [12]],
  ['a tax may offer no rate', [], []],
])('%s', (_, rates, defaults) => {
  const stored: { taxValue: number; isDefault: boolean }[] = JSON.parse(sortDefaultTaxes(rates));
  expect(stored.filter(({ isDefault }) => isDefault).map(({ taxValue }) => taxValue)).toEqual(defaults);
  expect(stored.every(({ taxValue }) => taxValue > 0)).toBe(true);
});

test('an edited tax keeps its keys, and its opening balance the one it had', () => {
  const form = { ...emptyTaxForm(2), taxName: ' VAT ', openingBalance: 249.999, openingBalanceType: 2 };
  const tax = taxAccount(form, place);
  expect(tax).toMatchObject({ nameOfAccount: 'VAT', accountOpeningBalance: { openingBalance: 250, crDrType: 2 } });

  const edited = taxAccount({ ...taxFormOf(tax), initiallyChecked: true }, { ...place, syncFlag: 2 }, tax);
  expect(edited).toMatchObject({
    uniqueKeyOfAccount: tax.uniqueKeyOfAccount,
    syncFlag: 2,
    taxDetailEntity: { ...tax.taxDetailEntity, initiallyChecked: true },
    accountOpeningBalance: tax.accountOpeningBalance,
  });
  expect(taxAccount({ ...form, openingBalance: 0 }, place, tax).accountOpeningBalance).toBeNull();
});

test('two taxes do not share a name', () => {
  const tax = taxAccount({ ...emptyTaxForm(1), taxName: 'City Tax' }, place);
  expect(taxOfName([tax], 'citytax')).toBe(tax);
  expect(taxOfName([tax], 'City Tax', tax.uniqueKeyOfAccount)).toBeUndefined();
});

test.each([
  ['on sales', 1, false, false, false],
  ['that is claimed back', 2, true, false, false],
  ['that is still to be claimed', 2, false, true, false],
  ['that nobody gives back', 2, false, false, true],
])('a tax %s: whether it is part of what things cost', (_, taxType, taxCredit, unclaimedTax, isCost) => {
  const { taxDetailEntity, ...tax } = taxAccount({ ...emptyTaxForm(taxType), taxCredit }, place);
  expect(isCostlyTax({ ...tax, taxDetailEntity: { ...taxDetailEntity, unclaimedTax } })).toBe(isCost);
});
