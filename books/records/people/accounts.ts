import * as types from '../../core/accounts/account-types.ts';
import { newAccount, newOpeningBalance, type Account, type Client } from '../../core/accounts/accounts.ts';
import { generateUUID } from '../../core/keys.ts';
import { round2 } from '../../core/money/rounding.ts';
import { saleTax, sortDefaultTaxes, usualTaxSide, type TaxRules } from '../../core/accounts/tax-accounts.ts';
import { balanceOf } from '../money/balances.ts';
import { changed, envelope, type Office, type Saving } from '../office.ts';
import { withoutLosses } from '../money/payment-records.ts';
import { credit, debit, type PaymentLink, type Side, type TaxDetail } from '../record-types.ts';
import { keepLinks } from '../money/settlement.ts';
import { Refused } from '../money/voucher.ts';

export type ContactFields = Pick<
  Client,
  'address' | 'number' | 'email' | 'contactPersonName' | 'businessId' | 'businessDetail' | 'shippingAddress'
>;

/** An account as it is entered; customers and suppliers are accounts with contact fields. */
export interface AccountForm {
  /** The key of the account that is edited. */
  key?: string;
  accountName: string;
  accountType: number;
  narration: string;
  openingBalance: number | null;
  balanceType: Side;
  /** Made for the other charges of documents: 1 an expense, 4 an income. */
  otherExpenseCharge?: 1 | 4;
  contact?: Partial<ContactFields>;
  tax?: TaxRules;
  switchedOff?: boolean;
}

/** Income, and what the business owes: to suppliers, to its owner and to lenders. */
const creditTypes = [types.sale, types.otherIncome, types.supplier, types.capital, types.loan];

/** The side on which an account usually stands: there the opening balance of a new one is proposed. */
export function getBalanceType(accountType: number | string, taxType = saleTax): Side {
  const type = parseInt(String(accountType));
  if (type === types.tax) return usualTaxSide(taxType);
  return creditTypes.includes(type) ? credit : debit;
}

const noContact: ContactFields = {
  address: '',
  number: '',
  email: '',
  contactPersonName: '',
  businessId: '',
  businessDetail: '',
  shippingAddress: '',
};
export const contactFields = Object.keys(noContact) as (keyof ContactFields)[];

const chargeAccounts = { 1: 22, 4: 0 } as const;

/** Customers and suppliers carry it in all their parts: 1 new, 2 edited. */
const pushed = (stored?: Account) => ({ pushFlag: stored ? 2 : 1 });

function clientOf(form: AccountForm, office: Office, openingBalanceAmount: number, stored?: Account): Client | null {
  if (!types.parties.includes(form.accountType)) return null;
  return {
    clientType: form.accountType === types.customer ? 1 : 2,
    deviceCreatedDate: stored?.deviceCreateDate ?? Date.now(),
    ...noContact,
    ...stored?.clientEntity,
    ...form.contact,
    // Without a key of its own no document could name it.
    uniqueKeyClient: stored?.clientEntity?.uniqueKeyClient || generateUUID('ClientEntity'),
    orgId: office.orgId,
    orgName: form.accountName.trim(),
    narration: form.narration,
    openingBalanceDate: office.settings.bookKeepingStartDate,
    openingBalanceAmount,
    enable: form.switchedOff ? 1 : 0,
    modifiedDate: Date.now(),
    ...pushed(stored),
  };
}

function taxDetailOf({ accountType, tax: entered }: AccountForm, key: string, stored?: Account): TaxDetail | null {
  if (accountType !== types.tax || !entered) return null;
  const { taxRateList, ...fields } = entered;
  return {
    uniqueKeyTaxAccountEntity: generateUUID('TaxAccountsEntity'),
    uniqueKeyAccountEntity: key,
    unclaimedTax: false,
    ...stored?.taxDetailEntity,
    ...fields,
    defaultTaxes: sortDefaultTaxes(taxRateList),
  };
}

/**
 * What an account's save stores. Documents keep no more of its opening balance than there is left. What was settled
 * with that of an account that is joined to it counts as well.
 */
export function accountRecords(form: AccountForm, office: Office, joined?: Account): Saving {
  const stored = office.account(form.key);
  const uniqueKeyOfAccount = stored?.uniqueKeyOfAccount ?? generateUUID('AccountsEntity');
  const enable = form.switchedOff ? 1 : 0;
  const amount = form.openingBalance ?? 0;
  const clientEntity = clientOf(form, office, amount, stored);
  const before = stored?.accountOpeningBalance;
  const accountOpeningBalance =
    amount > 0
      ? newOpeningBalance({
          ...before,
          uniqueKeyAccountEntity: uniqueKeyOfAccount,
          createDate: office.settings.bookKeepingStartDate,
          openingBalance: amount,
          crDrType: form.balanceType,
          narration: form.narration,
          enable,
          ...(clientEntity && pushed(stored)),
        })
      : null;
  const account = newAccount({
    ...stored,
    defaultAccount:
      stored?.defaultAccount ?? (form.otherExpenseCharge ? chargeAccounts[form.otherExpenseCharge] : form.accountType),
    ...envelope(office, stored),
    uniqueKeyOfAccount,
    nameOfAccount: form.accountName,
    accountType: form.accountType,
    narration: form.narration,
    enable,
    uniqueKeyFKOtherTable: clientEntity?.uniqueKeyClient ?? '',
    clientEntity,
    accountOpeningBalance,
    taxDetailEntity: taxDetailOf(form, uniqueKeyOfAccount, stored) as Account['taxDetailEntity'],
    version: 0,
    _id: 0,
    ...(clientEntity && pushed(stored)),
  });

  const settled = [stored, joined].flatMap((account) => {
    const key = account?.uniqueKeyOfAccount ?? '';
    const links = office.linksOf([key]).of(key);
    return links.map((link) => ({ link, stays: account?.accountOpeningBalance?.crDrType === form.balanceType }));
  });
  const links = settled.filter(({ stays }) => stays).map(({ link }) => link);
  const turned = settled.filter(({ stays }) => !stays).map(({ link }) => link);
  const { paymentLinkList, writeOffList, ...remove } = settledByOpening(links, amount, office, turned);
  return { lists: () => ({ accountList: [account], paymentLinkList, writeOffList }), remove };
}

/**
 * What was settled with an opening balance keeps what still covers it, and no more of it is given up than that. Other
 * links go whatever it comes to.
 */
export function settledByOpening(
  links: readonly PaymentLink[],
  amount: number,
  office: Office,
  others: readonly PaymentLink[] = [],
) {
  const { kept, dropped } = keepLinks(links, amount);
  const left = new Map(kept.map((link) => [link.uniqueKeyLink, link.amount]));
  // What a write-off settles elsewhere, or could settle, is none of this.
  const losses = [...others, ...links].flatMap((link) => {
    const writeOff = office.row('writeOff', link.uniqueKeyFKPaymentEntity);
    const amount = round2(link.amount - (left.get(link.uniqueKeyLink) ?? 0));
    return writeOff ? { writeOff, amount, link: link.uniqueKeyLink } : [];
  });
  return {
    ...withoutLosses(losses),
    paymentLinkList: kept.filter((link) => !links.includes(link)).map((link) => changed(link)),
    paymentLinkIdList: [...others, ...dropped].map((link) => link.uniqueKeyLink),
  };
}

const firstOfTheirKind = [types.sale, types.purchase, types.bank, types.cash];

/** Accounts that the system posts to by itself, and the first of each kind that every business needs. */
export const isBuiltIn = ({ systemAccountKey, isDefault, accountType }: Account): boolean =>
  !!systemAccountKey || (isDefault === 1 && firstOfTheirKind.includes(accountType));

/** A customer or supplier who is offered from now on (0) or no longer (1). */
export function switched(account: Account, enable: 0 | 1): Account {
  const { clientEntity, accountOpeningBalance } = account;
  return {
    ...changed(account, {
      enable,
      clientEntity: clientEntity && { ...clientEntity, enable },
      accountOpeningBalance: accountOpeningBalance && { ...accountOpeningBalance, enable },
    }),
  };
}

/**
 * An account goes when nothing names it and the books did not begin with it. Customers and suppliers are only no longer
 * offered.
 */
export function accountDeletion({ key }: { key: string }, office: Office): Saving {
  const account = office.account(key);
  if (!account) throw new Refused('ACCOUNT_IS_GONE');
  if (isBuiltIn(account)) throw new Refused('BUILT_IN_ACCOUNT_STAYS');
  const { clientEntity } = account;
  // Orders and estimates know their customer by the other key.
  const keys = [key, clientEntity?.uniqueKeyClient].filter((name) => !!name) as string[];
  const others = keys.flatMap((name) => office.holding(name, 2)).filter(({ row }) => row['uniqueKeyOfAccount'] !== key);
  if (others.length) throw new Refused('ACCOUNT_HAVE_TRANSACTION_CANT_BE_DELETED');
  // Without it the two sides of what the books began with would differ.
  if (balanceOf(account).amount) throw new Refused('OPENING_BALANCE_KEEPS_ACCOUNT');
  if (!clientEntity) return { lists: () => ({}), remove: { accountIdList: [key] } };
  return { lists: () => ({ accountList: [switched(account, 1)] }), remove: {} };
}
