import { moneyText } from '../money/money-text.ts';
import type { DeviceSettings } from '../settings/settings.ts';

interface AccountEntry {
  nameOfAccount: string;
  ledgerAmount: number;
}

/** Sales of assets, and a loan's interest paid with its principal: here it matters how much went where. */
const kindsWithAmounts = [15, 18, 28];

/** The accounts of a capital transaction in one line: "Cash(1,500.00), Gain on sale(200.00)". */
export const fromToAccountNames = (
  accounts: readonly AccountEntry[] | null | undefined,
  settings: DeviceSettings,
  transactionKind: number,
): string =>
  (accounts ?? [])
    .map(({ nameOfAccount, ledgerAmount }) =>
      kindsWithAmounts.includes(transactionKind)
        ? `${nameOfAccount}(${moneyText(ledgerAmount, settings, false, 2, false)})`
        : nameOfAccount,
    )
    .join(', ');
