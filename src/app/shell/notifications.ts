import { featureTitleList } from '../../../books/core/settings/features.ts';
import type { DeviceSettings } from '../../../books/core/settings/settings.ts';
import type { ListName } from '../../../books/lists/lists.ts';
import { everything } from '../../../books/lists/prepared-list.ts';
import type { IconName } from '../core/look/icons.ts';
import { isWanted } from '../core/places.ts';
import type { Questions } from '../lists/questions.ts';

/** What is told of something that waits; the address only where it is another one this time. */
interface Found {
  of?: object;
  address?: string;
}

/** Something that may wait for the user. */
interface Reason {
  icon: IconName;
  titleKey: string;
  textKey: string;
  address: string;
  /** Its list can be narrowed to a period, and all of it was counted. */
  isOfAllTime?: true;
  isFor?: (settings: DeviceSettings) => boolean;
  find: (questions: Questions) => Promise<Found | null> | Found;
}

const counted = (count: number): Found | null => (count ? { of: { count } } : null);

const countIn = async (questions: Questions, list: ListName, part: string): Promise<number> =>
  (await questions.rows({ list, query: { ...everything, part }, from: 0, to: 0 })).found;

const inList = (list: ListName, part: string) => async (questions: Questions) =>
  counted(await countIn(questions, list, part));

const purchases = featureTitleList().find(({ routes }) => routes === '/purchases')!.id;
const buys = (settings: DeviceSettings) => isWanted({ needs: purchases }, settings);

const duplicate = (kind: 'accounts' | 'products' | 'categories', page: number) => ({
  icon: 'content_copy' as const,
  address: `/settings/merge-account/${page}`,
  find: async (questions: Questions) => counted((await questions.ask('duplicates'))[kind]),
});

/** Customers and suppliers whose money paid ahead finds something to settle. */
async function findAdvances(questions: Questions): Promise<Found | null> {
  const customers = await countIn(questions, 'advances', '1');
  const suppliers = await countIn(questions, 'advances', '2');
  const address = `/payments/1/payment-mapping/${customers ? 1 : 2}`;
  return customers || suppliers ? { of: { customers, suppliers }, address } : null;
}

async function findEarly(questions: Questions): Promise<Found | null> {
  const groups = await questions.ask('earlyRecords');
  return counted(groups.reduce((count, { rows }) => count + rows.length, 0));
}

export const reasons: readonly Reason[] = [
  {
    icon: 'receipt_long',
    titleKey: 'OVERDUE_SALES',
    textKey: 'YOU_HAVE_N_OVERDUE_SALES',
    address: '/sales/overdue-list',
    isOfAllTime: true,
    find: inList('sales', 'overdue'),
  },
  {
    icon: 'inventory_2',
    titleKey: 'NEGATIVE_STOCK',
    textKey: 'INVENTORY_LEVELS_OF_N_PRODUCTS_ARE_NEGATIVE',
    address: '/inventory/negative-stock',
    isFor: ({ inventoryEnable, inventoryStockAlert }) => !!inventoryEnable && !inventoryStockAlert,
    find: inList('stock', 'short'),
  },
  {
    icon: 'inventory_2',
    titleKey: 'STOCK_ALERTS',
    textKey: 'INVENTORY_LEVELS_OF_N_PRODUCTS_ARE_BELOW_MIN_ALERT_LEVEL',
    address: '/inventory/stock-alerts',
    isFor: ({ inventoryEnable, inventoryStockAlert }) => !!inventoryEnable && !!inventoryStockAlert,
    find: inList('stock', 'low'),
  },
  {
    icon: 'inventory_2',
    titleKey: 'ENABLE_INVENTORY_MANAGEMENT',
    textKey: 'DISABLED_INVENTORY_MANAGEMENT_TXT',
    address: '/settings/inventory',
    // Who buys nothing is not offered that page.
    isFor: (settings) => !settings.inventoryEnable && buys(settings),
    find: () => ({}),
  },
  {
    icon: 'shopping_cart',
    titleKey: 'OVERDUE_PURCHASES',
    textKey: 'YOU_HAVE_N_OVERDUE_PURCHASES',
    address: '/purchases/overdue-list',
    isOfAllTime: true,
    isFor: buys,
    find: inList('purchases', 'overdue'),
  },
  {
    titleKey: 'DUPLICATE_ACCOUNTS_DETECTED',
    textKey: 'DUPLICATE_ACCOUNTS_NOTIFICATION_MSG',
    ...duplicate('accounts', 1),
  },
  {
    titleKey: 'DUPLICATE_PRODUCTS_DETECTED',
    textKey: 'DUPLICATE_PRODUCTS_NOTIFICATION_MSG',
    ...duplicate('products', 2),
  },
  {
    titleKey: 'DUPLICATE_PRODUCT_CATEGORIES_DETECTED',
    textKey: 'DUPLICATE_PRODUCT_CATEGORIES_NOTIFICATION_MSG',
    ...duplicate('categories', 3),
  },
  {
    icon: 'link',
    titleKey: 'PAYMENT_ADVANCE_AND_INV_BALANCE',
    textKey: 'YOU_HAVE_ADVANCE_PAYMENTS_AGAINST_N_CUS_SUPP',
    address: '/payments/1/payment-mapping/1',
    isFor: ({ invoicePaymentTracking }) => !!invoicePaymentTracking,
    find: findAdvances,
  },
  {
    icon: 'calendar_today',
    titleKey: 'TRANSACTION_BEFORE_BOOK_OPENING_DATE',
    textKey: 'N_NUMBER_OF_TRANSACTION_BEFORE_BOOK_OPENING_DATE',
    address: '/transaction-list',
    find: findEarly,
  },
  {
    icon: 'storefront',
    titleKey: 'PENDING_STORE_ORDERS',
    textKey: 'YOU_HAVE_N_PENDING_STORE_ORDERS',
    address: '/ecom-sale-order',
    isOfAllTime: true,
    find: async (questions) => counted(await questions.ask('pendingStoreOrders')),
  },
];
