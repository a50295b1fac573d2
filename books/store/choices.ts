import type { SingletonStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { readJson } from '../core/json-text.ts';
import type { Organisation } from '../core/new-organisation.ts';
import {
  defaultNumbering,
  furthest,
  goOnFrom,
  reachedBy,
  readNumbering,
  type FormatNameSettings,
} from '../core/numbering.ts';
import { readDeviceSettings, readWebSettings, type DeviceSettings, type WebSettings } from '../core/settings.ts';
import type { StoredBooks } from './stored-books.ts';

export interface StoreSettings {
  siteSettings?: Record<string, unknown>;
  transactionNumber?: number;
  ecomSaleOrderPrefix?: string;
}

interface Choice<Changes> {
  store: SingletonStore;
  /** The fields of the row that change, from the row as it stands now. */
  fields: (row: Row, changes: Changes, orgId: number) => Row;
}

const choice = <Changes>(store: SingletonStore, fields: Choice<Changes>['fields']): Choice<Changes> => ({
  store,
  fields,
});

/** What an organisation chooses, by its kind, and how that lies in the rows of its settings. */
const choices = {
  settings: choice<Partial<DeviceSettings>>('setting', (row, changes) => ({
    deviceSettings: JSON.stringify({ ...readDeviceSettings(row['deviceSettings']), ...changes }),
  })),
  /** A series with a prefix that was in use goes on behind its last number, so that none is given twice. */
  numbering: choice<FormatNameSettings>('transactionNo', (row, changes, orgId) => {
    const numbering = { ...defaultNumbering(), ...readNumbering(row['formatNameSettings']), ...changes };
    const goingOn = goOnFrom(numbering, furthest(row['reached'], reachedBy(numbering)));
    return { orgId: String(orgId), formatNameSettings: JSON.stringify(goingOn) };
  }),
  /** How documents and receipts are printed. */
  printing: choice<Partial<WebSettings>>('setting', (row, changes) => ({
    webSettings: JSON.stringify({ ...readWebSettings(row['webSettings']), ...changes }),
  })),
  /** The organisation's name, address and whatever else it says of itself. */
  profile: choice<Partial<Organisation>>('organization', (_, changes, orgId) => ({
    id: orgId,
    device_modified_on: Date.now(),
    ...changes,
  })),
  /** The order form of the online store, and how its orders are numbered. */
  store: choice<StoreSettings>('ecommSetting', (row, { siteSettings, ...changes }) => {
    const site = { ...readJson<object>(row['siteSettings']), ...siteSettings };
    return { ...changes, siteSettings: JSON.stringify(site) };
  }),
};
export type ChoiceKind = keyof typeof choices;
export type ChangesOf<Kind extends ChoiceKind> = Parameters<(typeof choices)[Kind]['fields']>[1];

/**
 * Only the given fields are written, onto the row as it stands in the file, so that nobody puts back what another
 * window or device has changed meanwhile.
 */
export function choose<Kind extends ChoiceKind>(books: StoredBooks, kind: Kind, changes: ChangesOf<Kind>) {
  const { store, fields } = choices[kind] as unknown as Choice<ChangesOf<Kind>>;
  return books.attempt((draft) => {
    const row: Row = draft.singleton(store) ?? { orgId: books.orgId };
    draft.put(store, { ...row, ...fields(row, changes, books.orgId), syncFlag: 1, deviceModifiedDate: Date.now() });
    return { status: 200 } as const;
  });
}
