import { entityOfStore, type StoreName } from '../protocol/entities.ts';
import { addDays, dayOf, stampOf } from '../books/core/days/days.ts';
import { round2 } from '../books/core/money/rounding.ts';
import { documentKinds } from '../books/records/documents/document-kinds.ts';
import type { Row } from '../protocol/rows.ts';

/** A busy shop after ten years. */
const size = { parties: 2_000, products: 1_000, days: 3_650 };

export const firstDay = '2016-04-01';

/** The number of the customer who gets every tenth invoice. */
export const regular = 1;

/** The same numbers at every run, so that runs can be compared. */
function seeded(seed: number): () => number {
  return () => {
    seed = (seed + 0x6d2b79f5) | 0;
    let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

const envelope = (orgId: number, time: number) => ({
  orgId,
  syncFlag: 3,
  serverUpdatedTime: time,
  device_modified_on: time,
  enable: 0,
  version: 1,
  processed_flag: 1,
  documentId: null,
  _id: null,
});

function voucher(
  orgId: number,
  key: string,
  ledgerType: number,
  number: string,
  time: number,
  lines: [string, 1 | 2, number][],
): Row {
  return {
    ledgerId: 0,
    narration: null,
    transactionNo: number,
    createDate: time,
    serverUpdatedTime: time,
    orgId,
    uniqueKeyLedger: key,
    modifiedDate: time,
    deviceCreateDate: time,
    enable: 0,
    ledgerType,
    ledgerDetailList: lines.map(([account, drCrType, amount], place) => ({
      longledgerEntryId: 0,
      amount,
      drCrType,
      uniqueKeyAccount: account,
      uniqueKeyLedgerEntry: `${key}-${place}`,
      uniqueKeyFKLedger: key,
      orgId,
      enable: 0,
    })),
  };
}

const accountKeys = {
  sale: 'account-sale',
  purchase: 'account-purchase',
  tax: 'account-tax',
  bank: 'account-bank',
};
const costs = ['Wages', 'Freight', 'Rent', 'Fees'];

type Lists = Partial<Record<StoreName, Row[]>>;

/** What was ordered before it was delivered; of every fifth order half is still to come. */
function orderOf(orgId: number, kind: 'sale' | 'purchase', at: number, document: Row): Lists {
  const { names, mapping, madeFrom } = documentKinds[kind];
  const order = documentKinds[madeFrom.order];
  const [line]: Row[] = document[names.lines];
  const key = `${document['uniqueKey']}-order`;
  const common = envelope(orgId, document['createDate']);
  return {
    [order.store]: [
      {
        ...common,
        [entityOfStore(order.store)!.key]: key,
        uniqueKey: key,
        [order.names.number]: `ORD-${at}`,
        [order.names.created]: document['createDate'],
        createDate: document['createDate'],
        amount: line['total'],
        uniqueFKClient: document['uniqueKeyFKClient'],
        orderStatus: 1,
        [order.names.lines]: [{ ...line, [order.line.key]: `${key}-0`, uniqueFKProduct: line['uniqueKeyFKProduct'] }],
      },
    ],
    [mapping.store]: [
      {
        ...common,
        [mapping.key]: `${key}-delivered`,
        [mapping.order]: key,
        [mapping.document]: document['uniqueKey'],
        [mapping.line]: line['uniqueKeyInvoiceProduct'],
        uniqueOrderLineItemId: `${key}-0`,
        [mapping.quantity]: at % 5 ? line['qty'] : line['qty'] / 2,
      },
    ],
  };
}

/** The first goods of a document come back after a week. */
function returnOf(orgId: number, kind: 'saleReturn' | 'purchaseReturn', at: number, document: Row): Lists {
  const { names, line: own, returns, store, voucher: posts } = documentKinds[kind];
  const [line]: Row[] = document[documentKinds[returns.kind].names.lines];
  const key = `${document['uniqueKey']}-return`;
  const time = stampOf(addDays(dayOf(document['createDate']), 7));
  const [isSale, total] = [kind === 'saleReturn', line['total']];
  const goods = round2(line['qty'] * line['rate']);
  return {
    [store]: [
      {
        ...document,
        ...envelope(orgId, time),
        [entityOfStore(store)!.key]: key,
        uniqueKey: key,
        [names.number]: `RET-${at}`,
        [names.created]: time,
        [names.hasLines]: true,
        createDate: time,
        amount: total,
        productAmount: goods,
        [names.lines]: [{ ...line, [own.key]: `${key}-0` }],
        [returns.mappings]: [
          {
            [returns.mappedLine]: `${key}-0`,
            [returns.document]: document['uniqueKey'],
            [returns.sourceLine]: line['uniqueKeyInvoiceProduct'],
            returnedQuantity: line['qty'],
          },
        ],
        ledgerEntity: voucher(orgId, `L-${key}`, posts.ledgerType, `RET-${at}`, time, [
          [isSale ? accountKeys.sale : accountKeys.purchase, isSale ? 1 : 2, goods],
          ...(isSale ? [[accountKeys.tax, 1, round2(total - goods)] as [string, 1 | 2, number]] : []),
          [document['uniqueKeyFKAccount'], isSale ? 2 : 1, total],
        ]),
      },
    ],
  };
}

/** A supplier's bill for something that nobody sells. */
function expenseOf(orgId: number, at: number, time: number): Row {
  const [key, amount] = [`Expense-${at}`, 20 + (at % 700)];
  const [account, party] = [`account-${costs[(at / 5) % costs.length]}`, (at * 4) % size.parties];
  return {
    ...envelope(orgId, time),
    uniqueKeyExpensesEntity: key,
    uniqueKey: key,
    expenseFormatNo: `EXP-${at}`,
    createDate: time,
    deviceCreateDate: time,
    uniqueKeyClientEntity: `client-${party}`,
    amount,
    grossAmount: amount,
    expenseChildList: [
      { uniqueKeyExpensesDetailEntity: `${key}-0`, uniqueKeyExpensesAccountEntity: account, amount, narration: '' },
    ],
    taxList: [],
    narration: '',
    ledgerEntity: voucher(orgId, `L-${key}`, 3, `EXP-${at}`, time, [
      [account, 1, amount],
      [`party-${party}`, 2, amount],
    ]),
  };
}

/** Every tenth sale was ordered, every twentieth comes back, and so on. */
function* around(
  orgId: number,
  first: number,
  { sale, purchase }: Record<'sale' | 'purchase', Row[]>,
): Generator<Lists> {
  for (const [place, document] of sale.entries()) {
    const at = first + place;
    if (at % 10 === 2) yield orderOf(orgId, 'sale', at, document);
    if (at % 20 === 3) yield returnOf(orgId, 'saleReturn', at, document);
    if (at % 20 === 4) yield orderOf(orgId, 'purchase', at, purchase[place]);
    if (at % 50 === 5) yield returnOf(orgId, 'purchaseReturn', at, purchase[place]);
    if (at % 5 === 0) yield { expense: [expenseOf(orgId, at, document['createDate'])] };
  }
}

/**
 * A business's books, batch by batch: invoices of two lines, each with a payment and its
 * link, and a purchase for every invoice, so that there is always something to sell. Beside
 * them there are orders, returns and expenses.
 */
export function* business(orgId: number, invoices: number): Generator<{ store: StoreName; rows: Row[] }> {
  const random = seeded(7);
  const pick = (count: number) => Math.floor(random() * count);
  const account = (key: string, name: string, type: number, more: Row = {}): Row => ({
    ...envelope(orgId, 1),
    uniqueKeyOfAccount: key,
    uniqueKey: key,
    nameOfAccount: name,
    accountType: type,
    ...more,
  });

  yield {
    store: 'account',
    rows: [
      account(accountKeys.sale, 'Sale Account', 1),
      account(accountKeys.purchase, 'Purchase Account', 3),
      account(accountKeys.tax, 'VAT', 8, {
        taxDetailEntity: {
          taxType: 1,
          taxInclExcl: 0,
          taxApplicableOn: 1,
          defaultTaxes: '[{"taxValue":18,"isDefault":true}]',
        },
      }),
      account(accountKeys.bank, 'Bank Account', 7),
      ...costs.map((name, place) => account(`account-${name}`, name, place < 2 ? 5 : 9)),
      ...Array.from({ length: size.parties }, (_, party) =>
        account(`party-${party}`, `${party % 4 ? 'Customer' : 'Supplier'} ${party}`, party % 4 ? 12 : 13, {
          uniqueKeyFKOtherTable: `client-${party}`,
          clientEntity: {
            uniqueKeyClient: `client-${party}`,
            orgName: `Party ${party}`,
            clientType: party % 4 ? 1 : 2,
            address: `${party} Maple Row`,
            email: `party${party}@example.com`,
            number: `555-${party}`,
            enable: 0,
            orgId,
          },
        }),
      ),
    ],
  };
  yield {
    store: 'product',
    rows: Array.from({ length: size.products }, (_, product) => ({
      ...envelope(orgId, 1),
      uniqueKeyProduct: `product-${product}`,
      uniqueKey: `product-${product}`,
      productName: `Product ${product}`,
      productCode: `P${product}`,
      unit: 'pcs',
      rate: 10 + product,
      purchaseRate: 6 + product / 2,
      openingStockQty: 20,
      openingStockRate: 5,
      createdDate: stampOf(firstDay),
      enableInvoice: true,
    })),
  };

  const line = (document: string, place: number, kind: 'Sale' | 'Purchase') => {
    const product = pick(size.products);
    const qty = 1 + pick(5);
    const rate = kind === 'Sale' ? 10 + product : 6 + product / 2;
    const net = round2(qty * rate);
    const tax = kind === 'Sale' ? round2(net * 0.18) : 0;
    return {
      uniqueKeyInvoiceProduct: `${document}-${place}`,
      uniqueKeyFKInvoice: document,
      uniqueKeyFKProduct: `product-${product}`,
      productName: `Product ${product}`,
      productCode: `P${product}`,
      description: '',
      unit: 'pcs',
      qty,
      rate,
      baseRate: rate,
      discountFlag: 0,
      discountPercentage: 0,
      discountAmount: 0,
      appliedTax: tax
        ? JSON.stringify([
            { calculateTax: tax, percentage: 18, taxInclExcl: 0, uniqueKeyTaxAccountEntry: accountKeys.tax },
          ])
        : '[]',
      total: round2(net + tax),
      taxRate: 0,
      orgId,
      syncFlag: 1,
    };
  };

  const batch = 1000;
  for (let from = 0; from < invoices; from += batch) {
    const rows: Record<'sale' | 'purchase' | 'payment' | 'paymentLink', Row[]> = {
      sale: [],
      purchase: [],
      payment: [],
      paymentLink: [],
    };
    for (let at = from; at < Math.min(from + batch, invoices); at++) {
      const day = addDays(firstDay, Math.floor((at * size.days) / invoices));
      const time = stampOf(day);
      for (const kind of ['Purchase', 'Sale'] as const) {
        const key = `${kind}-${at}`;
        const anyone = pick(size.parties / 4) * 4 + (kind === 'Sale' ? 1 + pick(3) : 0);
        const party = kind === 'Sale' && at % 10 === 1 ? regular : anyone;
        const lines = [line(key, 0, kind), line(key, 1, kind)];
        const amount = round2(lines[0].total + lines[1].total);
        const goods = round2(lines.reduce((sum, { qty, rate }) => sum + round2(qty * rate), 0));
        const sides: [1 | 2, 1 | 2] = kind === 'Sale' ? [1, 2] : [2, 1];
        const ledgerEntity = voucher(orgId, `L-${key}`, kind === 'Sale' ? 1 : 2, `${kind}-${at}`, time, [
          [`party-${party}`, sides[0], amount],
          [kind === 'Sale' ? accountKeys.sale : accountKeys.purchase, sides[1], goods],
          ...(kind === 'Sale' ? [[accountKeys.tax, sides[1], round2(amount - goods)] as [string, 1 | 2, number]] : []),
        ]);
        const common = {
          ...envelope(orgId, time),
          uniqueKey: key,
          amount,
          balance: 0,
          productAmount: goods,
          createDate: time,
          dueDateFlag: 5,
          dueDate: stampOf(addDays(day, 15)),
          uniqueKeyFKClient: `client-${party}`,
          uniqueKeyFKAccount: `party-${party}`,
          uniqueKeyFKLedger: ledgerEntity['uniqueKeyLedger'],
          invoiceGenerated: true,
          taxList: [],
          discountEntity: null,
          discountOnFlag: 0,
          otherChargeList: [],
          roundOffEntity: null,
          headerInvoice: '',
          footerInvoice: '',
          notes: '',
          userCustomFields: '[]',
          ledgerEntity,
        };
        if (kind === 'Purchase') {
          rows.purchase.push({
            ...common,
            uniqueKeyPurchase: key,
            purchaseNo: `PRCS-${at + 1}`,
            refNo: '',
            uniqueKeyTransactionFKAccountKey: accountKeys.purchase,
            purchaseProductList: lines,
            deviceCreateDate: time,
          });
          continue;
        }
        rows.sale.push({
          ...common,
          uniqueKeySales: key,
          salesFormatNumber: `INV-${at + 1}`,
          invoiceRefNo: '',
          uniqueKeyFKSaleAccountKey: accountKeys.sale,
          saleProductList: lines,
          termsAndConditions: '["Payment within 15 days"]',
          organizationId: orgId,
          deviceCreatedDate: time,
        });
        // Every seventh invoice is still open, every fifth partly.
        if (at % 7 === 0) continue;
        const paid = at % 5 === 0 ? round2(amount / 2) : amount;
        const payment = `Payment-${at}`;
        const paymentVoucher = voucher(orgId, `L-${payment}`, 5, `PAY-IN:${at + 1}`, time, [
          [accountKeys.bank, 1, paid],
          [`party-${party}`, 2, paid],
        ]);
        rows.payment.push({
          ...envelope(orgId, time),
          uniqueKeyPayment: payment,
          paymentNo: `PAY-IN:${at + 1}`,
          accountType: 1,
          otherUniqueKeyFK: key,
          uniqueKeyClient: `client-${party}`,
          uniqueKeyFKLedger: paymentVoucher['uniqueKeyLedger'],
          uniqueKeyFKAccount: accountKeys.bank,
          amount: paid,
          dateOfPayment: time,
          note: '',
          paymentAdjustmentFlag: 1,
          deviceCreateDate: time,
          transactionType: 0,
          crDrType: 1,
          ledgerEntity: paymentVoucher,
        });
        rows.paymentLink.push({
          ...envelope(orgId, time),
          uniqueKeyLink: `Link-${at}`,
          uniqueKeyClientAccountEntity: `party-${party}`,
          uniqueKeyLinkWithAccountEntity: key,
          uniqueKeyFKLedger: paymentVoucher['uniqueKeyLedger'],
          uniqueKeyFKPaymentEntity: payment,
          deviceCreateDate: time,
          transactionLinkType: 1,
          amount: paid,
          linkType: 0,
        });
      }
    }
    for (const [store, list] of Object.entries(rows)) yield { store: store as StoreName, rows: list };
    for (const lists of around(orgId, from, rows)) {
      for (const [store, list] of Object.entries(lists)) yield { store: store as StoreName, rows: list };
    }
  }
}
