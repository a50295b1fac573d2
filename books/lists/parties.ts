import type { Account } from '../core/accounts/accounts.ts';
import { dayOfMoment } from '../core/days/days.ts';
import type { Mark } from '../core/tables/table.ts';
import { balanceOf, signed } from '../records/money/balances.ts';
import { nameOf } from './ledger.ts';
import { noDocument, type ListKind, type ListRow } from './prepared-list.ts';

/** A customer or a supplier. */
export interface PartyRow extends ListRow {
  /** 1 customer, 2 supplier. */
  clientType: number;
  name: string;
  contact: string;
  email: string;
  number: string;
  /** What they owed when the books began; negative, what we owed them. */
  openingBalance: number;
  address: string;
  shippingAddress: string;
  businessId: string;
  businessDetail: string;
  narration: string;
}

/** How somebody can be reached, for lists that find their documents by it. */
export const contactOf = (account: Account | undefined): string => {
  const { contactPersonName, number, email } = account?.clientEntity ?? {};
  return [contactPersonName, number, email].filter(Boolean).join('\n');
};

export const parties: ListKind<PartyRow> = {
  stores: ['account'],
  rowOf: (_, record, _source, wording) => {
    const account = record as unknown as Account;
    const client = account.clientEntity;
    // Whoever buys without a name is no customer to be looked up.
    if (!client?.uniqueKeyClient || !client.orgName?.trim() || client.enable || client.clientType > 2) return null;
    return {
      ...noDocument,
      marks: [] as Mark[],
      key: account.uniqueKeyOfAccount,
      created: account.deviceCreateDate,
      modifiedOn: dayOfMoment(account.device_modified_on),
      // All that is known of them opens below their name.
      notes: [client.address, client.shippingAddress, client.businessId, client.businessDetail, account.narration]
        .filter(Boolean)
        .join('\n'),
      isDeletable: false,
      clientType: client.clientType,
      name: nameOf(account, wording),
      contact: client.contactPersonName,
      email: client.email,
      number: client.number,
      openingBalance: signed(balanceOf(account)),
      address: client.address,
      shippingAddress: client.shippingAddress,
      businessId: client.businessId,
      businessDetail: client.businessDetail,
      narration: account.narration,
    };
  },
  columns: [
    { field: 'name', titleKey: 'NAME', kind: 'text', weight: 'strong' },
    { field: 'contact', titleKey: 'CONTACT_PERSON', kind: 'text', givesWay: true },
    { field: 'email', titleKey: 'EMAIL', kind: 'text', weight: 'soft' },
    { field: 'number', titleKey: 'NUMBER', kind: 'text', width: 130, weight: 'soft' },
    { field: 'openingBalance', titleKey: 'WHEN_THE_BOOKS_BEGAN', kind: 'owed', isPast: true, width: 150, zero: '–' },
    { field: 'address', titleKey: 'ADDRESS', kind: 'text', isLong: true },
    { field: 'businessId', titleKey: 'TAX_ID', kind: 'text', isLong: true },
    { field: 'businessDetail', titleKey: 'BUSINESS_DETAILS', kind: 'text', isLong: true },
    { field: 'shippingAddress', titleKey: 'SHIPPING_ADDRESS', kind: 'text', isLong: true },
    { field: 'narration', titleKey: 'NOTES', kind: 'text', isLong: true },
  ],
  alsoSearched: [],
  parts: { '1': (row) => row.clientType === 1, '2': (row) => row.clientType === 2 },
};
