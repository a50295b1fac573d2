/*
 * Turns newly entered opening balances and opening stock into one saving. Each account is rebuilt
 * from its stored row, and its payment links are cut or dropped to fit the new amount, gathering
 * in two arrays beside the account list. A key the office doesn't know is passed over without an
 * error.
 */
import { newOpeningBalance } from '../core/accounts.ts';
import { changed, type Office, type Saving } from './office.ts';
import type { PaymentLink, Side } from './record-types.ts';
import { keepLinks } from './settlement.ts';

/** What the business began with, of the accounts and products that are to change. */
export interface OpeningsForm {
  accounts: readonly { key: string; amount: number; side: Side }[];
  products: readonly { key: string; qty: number; rate: number }[];
}

/** Everything else about the records stays as it is by now. What was settled with a balance keeps what still covers it. */
export function openingRecords({ accounts, products }: OpeningsForm, office: Office): Saving {
  const cut: PaymentLink[] = [];
  const dropped: string[] = [];
  const accountList = accounts.flatMap(({ key, amount, side }) => {
    const stored = office.account(key);
    if (!stored) return [];
    const { accountOpeningBalance: before, clientEntity } = stored;
    const links = office.linksOf([key]).of(key);
    // On the other side, or with no balance before, nothing stays covered: 0 lets go of every
    // link.
    const settled = keepLinks(links, before?.crDrType === side ? amount : 0);
    // Links that fit whole come back as the same objects, so only the shortened ones are saved.
    cut.push(...settled.kept.filter((link) => !links.includes(link)).map((link) => changed(link)));
    dropped.push(...settled.dropped.map((link) => link.uniqueKeyLink));
    // A stored createDate wins over the start date; key, amount and side are replaced.
    const opening = {
      createDate: office.settings.bookKeepingStartDate,
      ...before,
      uniqueKeyAccountEntity: key,
      openingBalance: amount,
      crDrType: side,
    };
    return changed(stored, {
      accountOpeningBalance: amount > 0 ? newOpeningBalance(opening) : null,
      clientEntity: clientEntity && { ...clientEntity, openingBalanceAmount: amount },
    });
  });
  const productList = products.flatMap(({ key, qty, rate }) => {
    const stored = office.row('product', key);
    return stored ? changed(stored, { openingStockQty: qty, openingStockRate: rate }) : [];
  });
  return {
    lists: () => ({ accountList, productList, paymentLinkList: cut }),
    remove: { paymentLinkIdList: dropped },
  };
}
