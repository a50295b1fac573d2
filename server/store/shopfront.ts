import { setImmediate } from 'node:timers/promises';
import { languageOf, type LanguageCode } from '../../books/core/settings/languages.ts';
import {
  getEcomSettingData,
  imagesInOrder,
  isListed,
  type SiteSettings,
  type StoreProduct,
} from '../../books/core/settings/online-store.ts';
import { readJson } from '../../books/core/json-text.ts';
import { readDeviceSettings, type DeviceSettings } from '../../books/core/settings/settings.ts';
import { readable } from '../../books/records/row-shapes.ts';
import { longestStoreName } from '../../books/core/settings/store-name.ts';
import type { Database, Transaction } from '../database/database.ts';
import { Turns } from '../database/turns.ts';
import { allPictures, storeState, type PlacedPicture } from '../pictures.ts';
import { lastChange, recordsOf, singleton } from '../records.ts';
import { fingerprint } from '../secrets.ts';

/** An online store, as far as its visitors may know it. */
export interface Store {
  organisation: number;
  account: number;
  /** Its page's address ends with it. */
  name: string;
  title: string;
  isOpen: boolean;
  settings: DeviceSettings;
  language: LanguageCode;
}

export interface Offer extends Pick<StoreProduct, 'productName' | 'productCode' | 'unit' | 'description' | 'rate'> {
  /** Stands for the product as it is shown: nobody orders what has become another or dearer meanwhile without a word. */
  id: string;
  pictures: string[];
  /** In characters, about. */
  size: number;
}

/** All that a visitor is shown. */
export interface Shopfront {
  store: Store;
  logo: string | undefined;
  offers: Offer[];
  form: SiteSettings;
  /** By the names that its page gives them. */
  pictures: ReadonlyMap<string, PlacedPicture>;
}

const longestTitle = 250;

/** Pages name pictures like this: who knows a picture's own name could go on opening it when it is not shown any more. */
const shownName = ({ id }: PlacedPicture): string => fingerprint(id).slice(0, 16);

export async function storeNamed(transaction: Transaction, name: string): Promise<Store | null> {
  if (name.length > longestStoreName || !/^[a-z\d-]+$/i.test(name)) return null;
  const row = await transaction.one<Pick<Store, 'organisation' | 'account'>>(
    `SELECT account.organisation, account.id AS account FROM store_name
     JOIN account ON account.organisation = store_name.organisation WHERE store_name.name = ?`,
    name.toLowerCase(),
  );
  if (!row) return null;
  const { organisation } = row;
  const profile = await singleton(transaction, organisation, 'organization');
  const settings = readDeviceSettings((await singleton(transaction, organisation, 'setting'))?.['deviceSettings']);
  return {
    ...row,
    name,
    title: String(profile?.['org_name'] || name).slice(0, longestTitle),
    isOpen: profile?.['enableDisableOnlineStoreApp'] === 1,
    settings,
    language: languageOf(settings),
  };
}

function picturesOf({ imageAttachments }: StoreProduct, pictures: readonly PlacedPicture[]): PlacedPicture[] {
  const named = new Map(pictures.map((picture) => [picture.name, picture]));
  return imagesInOrder(imageAttachments).flatMap(({ name }) => named.get(name) ?? []);
}

/** In bytes, about: more than anybody looks through, and little enough for the memory. */
const largestShopfront = 50_000_000;

/** Merges two sorted lists. Sorting everything at once would keep other requests waiting. */
async function merge(one: Offer[], other: Offer[], compare: (one: Offer, other: Offer) => number): Promise<Offer[]> {
  const merged: Offer[] = [];
  for (let [left, right] = [0, 0]; left < one.length || right < other.length;) {
    const isLeft = right === other.length || (left < one.length && compare(one[left], other[right]) <= 0);
    merged.push(isLeft ? one[left++] : other[right++]);
    if (merged.length % 5000 === 0) await setImmediate();
  }
  return merged;
}

/** Reads a few products at a time, each outside of a transaction, so that other requests are answered in between. */
async function arrange(
  database: Database,
  { organisation, language }: Store,
  { hidePrice }: SiteSettings,
): Promise<Pick<Shopfront, 'logo' | 'offers' | 'pictures'> & { size: number }> {
  const placed = Map.groupBy(await allPictures(database, organisation), ({ use, owner }) => `${use} ${owner}`);
  const pictures = new Map<string, PlacedPicture>();
  const shown = (picture: PlacedPicture) => {
    const name = shownName(picture);
    pictures.set(name, picture);
    return name;
  };
  const inOrder = new Intl.Collator(language, { numeric: true });
  const byName = (one: Offer, other: Offer) => inOrder.compare(one.productName, other.productName);
  const parts: Offer[][] = [[]];
  let size = 0;
  for await (const record of recordsOf(database, organisation, 'ecommProduct')) {
    const product = readable('ecommProduct', record) as unknown as StoreProduct;
    if (!isListed(product)) continue;
    const offer = {
      productName: product.productName,
      productCode: product.productCode,
      unit: product.unit,
      description: product.description,
      rate: product.rate,
      pictures: picturesOf(product, placed.get(`storeProduct ${product.uniqueKeyEcomProduct}`) ?? []).map(shown),
    };
    const seen = [product.uniqueKeyEcomProduct, offer.productName, offer.unit, !hidePrice && offer.rate];
    const { length } = JSON.stringify(offer);
    if (parts.at(-1)!.length === 1000) parts.push([]);
    parts.at(-1)!.push({ ...offer, id: fingerprint(JSON.stringify(seen)).slice(0, 8), size: length });
    size += length;
    if (size > largestShopfront) break;
  }
  for (const part of parts) {
    part.sort(byName);
    await setImmediate();
  }
  while (parts.length > 1) parts.push(await merge(parts.shift()!, parts.shift()!, byName));
  return { logo: placed.get('storeLogo ')?.map(shown)[0], offers: parts[0], pictures, size };
}

/**
 * Arranging thousands of products takes long, and strangers look as often as they like: what was shown last serves until
 * something about it has changed.
 */
const arranged = new Map<number, { state: string; shopfront: Awaited<ReturnType<typeof arrange>> }>();
const mostArranged = 20;
const sizeOfAll = () => [...arranged.values()].reduce((sum, { shopfront }) => sum + shopfront.size, 0);

/** Visitors who come while it is being arranged wait for that. */
const turns = new Turns<number>(1);

export const shopfrontOf = (database: Database, store: Store): Promise<Shopfront> =>
  turns.take(store.organisation, () => currentShopfront(database, store));

async function currentShopfront(database: Database, store: Store): Promise<Shopfront> {
  const { organisation, settings } = store;
  const { siteSettings } = getEcomSettingData();
  const stored = await singleton(database, organisation, 'ecommSetting');
  const form = { ...siteSettings, ...readJson<SiteSettings>(stored?.['siteSettings']) };
  const changed = await lastChange(database, organisation, 'ecommProduct');
  const state = JSON.stringify([changed, await storeState(database, organisation), form.hidePrice, settings]);

  const last = arranged.get(organisation);
  const shopfront = last?.state === state ? last.shopfront : await arrange(database, store, form);
  arranged.delete(organisation);
  arranged.set(organisation, { state, shopfront });
  while (arranged.size > 1 && (arranged.size > mostArranged || sizeOfAll() > 2 * largestShopfront)) {
    arranged.delete(arranged.keys().next().value!);
  }
  return { ...shopfront, store, form };
}

/** One that an open store shows now; nothing else of the organisation is for strangers. */
export const shownPicture = async (
  database: Database,
  store: Store,
  name: string,
): Promise<PlacedPicture | undefined> =>
  store.isOpen ? (await shopfrontOf(database, store)).pictures.get(name) : undefined;
