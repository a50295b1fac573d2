import { newOpeningBalance } from '../../core/accounts/accounts.ts';
import { round2 } from '../../core/money/rounding.ts';
import { settledByOpening } from '../people/accounts.ts';
import { changed, type Office, type Saving } from '../office.ts';
import type { Side } from '../record-types.ts';

/** What the business began with, of the accounts and products that are to change. */
export interface OpeningsForm {
  accounts: readonly { key: string; amount: number; side: Side }[];
  products: readonly { key: string; qty: number; rate: number }[];
}

/**
 * What the owner had put in by the time the books began, once that makes up for what the business had (or, below 0, owed)
 * beyond what is entered. Null where it cannot: more was owed than the owner's money covers, and something else is missing.
 */
export function ownersOpening(entered: number, difference: number): number | null {
  const owners = round2(entered + difference);
  return difference > 0 || (difference < 0 && owners >= 0) ? owners : null;
}

/** Everything else about the records stays as it is by now. What was settled with a balance keeps what still covers it. */
export function openingRecords({ accounts, products }: OpeningsForm, office: Office): Saving {
  const changes = accounts.flatMap(({ key, amount, side }) => {
    const stored = office.account(key);
    if (!stored) return [];
    const { accountOpeningBalance: before, clientEntity } = stored;
    const opening = {
      createDate: office.settings.bookKeepingStartDate,
      ...before,
      uniqueKeyAccountEntity: key,
      openingBalance: amount,
      crDrType: side,
    };
    const account = changed(stored, {
      accountOpeningBalance: amount > 0 ? newOpeningBalance(opening) : null,
      clientEntity: clientEntity && { ...clientEntity, openingBalanceAmount: amount },
    });
    const links = office.linksOf([key]).of(key);
    return { account, ...settledByOpening(links, before?.crDrType === side ? amount : 0, office) };
  });
  const productList = products.flatMap(({ key, qty, rate }) => {
    const stored = office.row('product', key);
    return stored ? changed(stored, { openingStockQty: qty, openingStockRate: rate }) : [];
  });
  return {
    lists: () => ({
      accountList: changes.map(({ account }) => account),
      productList,
      paymentLinkList: changes.flatMap(({ paymentLinkList }) => paymentLinkList),
      writeOffList: changes.flatMap(({ writeOffList }) => writeOffList),
    }),
    remove: {
      paymentLinkIdList: changes.flatMap(({ paymentLinkIdList }) => paymentLinkIdList),
      writeOffIdList: changes.flatMap(({ writeOffIdList }) => writeOffIdList),
    },
  };
}
