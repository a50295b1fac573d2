import { moneyTypes } from './account-types.ts';
import { newAccount, type Account, type Client } from './accounts.ts';

/** Kind, name, code and key. The keys are the same in every organisation and on every device: never change one. */
const rows: [accountType: number, name: string, code: string | null, key: string][] = [
  [1, 'Sale Account', null, 'AccountsEntity_0e3f00f447ee8bf1_1661769439264_3dddc84a-3944-4d61-bd0d-8e84d5c33760_72'],
  [3, 'Purchase Account', null, 'AccountsEntity_0e3f00f447ee8bf1_1661769439278_2363e48b-d0ff-43ef-abf8-eb4beb58629a_5'],
  [11, 'Cash Account', null, 'AccountsEntity_0e3f00f447ee8bf1_1661769441324_9e8b35c9-9f58-430e-bbb5-5e29f679cc52_88'],
  [7, 'Bank Account', null, 'AccountsEntity_0e3f00f447ee8bf1_1661769441330_01a668e6-e65b-4a7c-8720-55869c14c7ae_7'],
  [12, 'Walk-In-Customer', 'AC_WLK_CST', 'AccountsEntity_AC_WLK_CST_walk_in_customer_12'],
  [13, 'Walk-In-Supplier', 'AC_WLK_SPL', 'AccountsEntity_AC_WLK_SPL_walk_in_supplier_13'],
  [9, 'Discount Account', 'AC_DISC', 'AccountsEntity_AC_DISC_discount_account_9'],
  [9, 'Round Off Account', 'AC_RNF', 'AccountsEntity_AC_RNF_round_off_9'],
  [15, 'Owner Contribution', 'AC_ONR_CBT', 'AccountsEntity_AC_ONR_CBT_owner_contribution_15'],
  [9, 'Depreciation', 'AC_DEP', 'AccountsEntity_AC_DEP_depreciation_account_9'],
  [9, 'Interest Account', 'AC_INT_P', 'AccountsEntity_AC_INT_P_interest_account_9'],
  [6, 'Revenue From Asset', 'AC_RFA', 'AccountsEntity_AC_RFA_revenue_from_asset_6'],
  [5, 'Write Off', 'AC_WROF', 'AccountsEntity_AC_WROF_write_off_account_5'],
  [1, 'Sales Return', 'AC_SALE_RET', 'AccountsEntity_AC_SALE_RET_sales_return_account_1'],
  [3, 'Purchase Return', 'AC_PURCHASE_RET', 'AccountsEntity_AC_PURCHASE_RET_purchase_return_account_3'],
  [6, 'Gain Loss Account', 'AC_OTHER_INC', 'AccountsEntity_AC_OTHER_INC_gain_loss_account_1'],
  [6, 'Interest Received', 'AC_INT_RECVD', 'ClientEntityAC_INT_RECVD_interest_received_16'],
];

const walkIns: Record<string, Pick<Client, 'clientType' | 'uniqueKeyClient'>> = {
  AC_WLK_CST: { clientType: 11, uniqueKeyClient: 'ClientEntityWLK_IN_CUST_walk_in_customer_12' },
  AC_WLK_SPL: { clientType: 12, uniqueKeyClient: 'ClientEntityWLK_IN_SUPL_walk_in_supplier_13' },
};

/** Whoever buys or sells without a name: what one of them has paid or returned is nobody else's. */
export const isWalkIn = (party: Account | undefined): boolean => (party?.systemAccountKey ?? '') in walkIns;

const walkIn = (name: string, orgId: number, code: string | null): Client | null =>
  code && code in walkIns
    ? {
        ...walkIns[code],
        orgId,
        orgName: name,
        contactPersonName: name,
        address: '',
        shippingAddress: '',
        number: '',
        email: '',
        businessId: '',
        businessDetail: '',
        narration: '',
        openingBalanceAmount: 0,
        openingBalanceDate: 0,
        deviceCreatedDate: 0,
        modifiedDate: 0,
        enable: 0,
      }
    : null;

const cameAlong = new Set(rows.map(([, name]) => name));

/**
 * What money goes through as long as nobody says anything else: cash first, then the bank, but an account that somebody
 * named in the first steps before one that came by itself.
 */
export function usualMoney(accounts: readonly Account[]): string | null {
  const found = moneyTypes.flatMap((type) => accounts.filter((row) => row.accountType === type && !row.enable));
  return (
    (found.find(({ isDefault, nameOfAccount }) => isDefault && !cameAlong.has(nameOfAccount)) ?? found[0])
      ?.uniqueKeyOfAccount ?? null
  );
}

/** The accounts with which every organisation begins. */
export const getDefaultAccounts = (orgId: number): Account[] =>
  rows.map(([accountType, nameOfAccount, systemAccountKey, uniqueKeyOfAccount]) => {
    const clientEntity = walkIn(nameOfAccount, orgId, systemAccountKey);
    return newAccount({
      accountType,
      nameOfAccount,
      orgId,
      systemAccountKey,
      uniqueKeyOfAccount,
      uniqueKeyFKOtherTable: clientEntity?.uniqueKeyClient ?? '',
      isDefault: systemAccountKey ? 0 : 1,
      defaultAccountFlag: systemAccountKey !== null,
      clientEntity,
      deviceCreateDate: 0,
      device_modified_on: 0,
    });
  });
