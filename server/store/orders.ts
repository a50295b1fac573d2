import { hash } from 'node:crypto';
import { stampOf, today } from '../../books/core/days/days.ts';
import type { StoreFormField, StoreOrder } from '../../books/core/settings/online-store.ts';
import { round2, roundToEven } from '../../books/core/money/rounding.ts';
import type { Row } from '../../protocol/rows.ts';
import type { Transaction } from '../database/database.ts';
import { singleton, store as storeRecord, takeTimes } from '../records.ts';
import { mergeStoreSettings } from '../singletons.ts';
import type { Offer, Shopfront, Store } from './shopfront.ts';
import { itself } from './switch.ts';

/** A form as a visitor has sent it, which may be anything. */
export type Sent = Readonly<Record<string, string>>;
/** What is wrong with it, as keys of texts, by the names of its fields; under no name, what concerns the whole. */
export type Problems = Readonly<Record<string, string>>;

/** How the fields of the form are called. */
export const quantityField = ({ id }: Pick<Offer, 'id'>): string => `q.${id}`;
export const answerField = ({ name }: StoreFormField): string => `a.${name}`;

export const mostOfOne = 999_999;
/** In letters, for one line and for several. */
export const longestAnswer = ({ type }: StoreFormField): number => (type ? 2000 : 200);

export const answerTo = (field: StoreFormField, sent: Sent): string =>
  (sent[answerField(field)] ?? '').replace(/\r\n?/g, '\n').trim();

/** What was ordered, with names and prices as they stand here; or why it cannot be taken so. */
export function readOrder({ store, offers, form }: Shopfront, sent: Sent) {
  const problems: Record<string, string> = {};
  const offered = new Map(offers.map((offer) => [quantityField(offer), offer]));
  const wanted = Object.entries(sent).filter(
    ([name, text]) => name.startsWith('q.') && text.trim() && Number(text) !== 0,
  );
  if (!wanted.length) problems[''] = 'STORE_NOTHING_CHOSEN';

  const orderProductList = wanted.flatMap(([name, text]) => {
    const qty = Number(text);
    const offer = offered.get(name);
    const isWhole = roundToEven(qty, Number(store.settings.quantityRoundOff)) === qty;
    if (!offer) problems[''] = 'STORE_PRODUCT_GONE';
    else if (!(qty > 0 && qty <= mostOfOne && isWhole)) problems[name] = 'STORE_QUANTITY_WRONG';
    if (!offer) return [];
    const { productName, productCode, description, rate, unit } = offer;
    return { productName, productCode, description, qty, rate, unit };
  });

  for (const field of [...form.defaultFormFields, ...form.customFormFields]) {
    const answer = answerTo(field, sent);
    if (field.required && !answer) problems[answerField(field)] = 'STORE_ANSWER_NEEDED';
    if (answer.length > longestAnswer(field)) problems[answerField(field)] = 'STORE_ANSWER_TOO_LONG';
  }
  const order = {
    orderProductList,
    amount: round2(orderProductList.reduce((sum, { qty, rate }) => sum + round2(qty * rate), 0)),
    default_form_fields: form.defaultFormFields.map((field) => ({ key: field.name, value: answerTo(field, sent) })),
    custom_form_fields: form.customFormFields
      .map((field) => ({ key: field.label, value: answerTo(field, sent) }))
      .filter(({ value }) => value),
  };
  return { order, problems };
}

/** No number is given twice: whoever takes one has the organisation's times, and others wait for them. */
async function takeNumber(transaction: Transaction, organisation: number, time: number): Promise<string> {
  const standing = (await singleton(transaction, organisation, 'ecommSetting'))!;
  const number = Number(standing['transactionNumber']) || 1;
  const next = { ...standing, transactionNumber: number + 1 };
  const sender = { organisation, device: itself };
  await storeRecord(transaction, sender, 'ecommSetting', 'ecommSetting', next, time, mergeStoreSettings);
  return `${standing['ecomSaleOrderPrefix'] ?? ''}${number}`;
}

/**
 * The same form, sent once more by a second press or a reload, is the same order, from whichever page: each has fields of
 * its own for what was not chosen there.
 */
export function orderKey({ shown, ...sent }: Sent): string {
  const entered = Object.entries(sent).filter(([, text]) => text);
  return `EcomSaleOrder_${hash('sha256', JSON.stringify(entered.sort()), 'hex')}`;
}

/** Writes an order down, unless it was taken meanwhile. */
export async function placeOrder(
  transaction: Transaction,
  { organisation }: Store,
  key: string,
  order: ReturnType<typeof readOrder>['order'],
): Promise<void> {
  const time = await takeTimes(transaction, { organisation, device: itself }, 2);
  if (await singleton(transaction, organisation, 'ecommSaleOrder', 0, key)) return;
  const now = Date.now();
  const record: StoreOrder & Row = {
    ...order,
    orgId: organisation,
    device_modified_on: now,
    uniqueKeyEcomSaleOrder: key,
    saleOrderNumber: await takeNumber(transaction, organisation, time),
    createDate: stampOf(today()),
    deviceCreatedDate: now,
    orderStatus: 0,
    enable: 0,
    listItems: [],
  };
  await storeRecord(transaction, { organisation, device: itself }, 'ecommSaleOrder', key, record, time + 1);
}

export async function orderNumber(transaction: Transaction, store: Store, key: string): Promise<string | null> {
  if (!/^EcomSaleOrder_[\da-f]{64}$/.test(key)) return null;
  const order = await singleton(transaction, store.organisation, 'ecommSaleOrder', 0, key);
  return order && String(order['saleOrderNumber'] ?? '');
}
