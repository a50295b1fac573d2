import { inject, Injectable } from '@angular/core';
import type { SingletonStore } from '../../../../protocol/entities.ts';
import { readJson } from '../../core/json-text.ts';
import type { Organisation } from '../../core/new-organisation.ts';
import {
  defaultNumbering,
  furthest,
  goOnFrom,
  reachedBy,
  readNumbering,
  type FormatNameSettings,
} from '../../core/numbering.ts';
import { readDeviceSettings, readWebSettings, type DeviceSettings, type WebSettings } from '../../core/settings.ts';
import { Books } from '../../store-sync/books.ts';
import type { Row } from '../../store-sync/database.ts';

export interface StoreSettings {
  siteSettings?: Record<string, unknown>;
  transactionNumber?: number;
  ecomSaleOrderPrefix?: string;
}

/**
 * Changes what the organisation has chosen. Only the given fields are written, onto the row as it stands in the
 * database, so that nobody puts back what another screen or device has changed meanwhile.
 */
@Injectable({ providedIn: 'root' })
export class SettingService {
  private readonly books = inject(Books);

  changeSettings = (changes: Partial<DeviceSettings>) =>
    this.change('setting', (row) => ({
      deviceSettings: JSON.stringify({ ...readDeviceSettings(row['deviceSettings']), ...changes }),
    }));

  /** A series with a prefix that was in use goes on behind its last number, so that none is given twice. */
  changeNumbering = (changes: FormatNameSettings) =>
    this.change('transactionNo', (row) => {
      const numbering = { ...defaultNumbering(), ...readNumbering(row['formatNameSettings']), ...changes };
      const goingOn = goOnFrom(numbering, furthest(row['reached'], reachedBy(numbering)));
      return { orgId: String(this.books.orgId), formatNameSettings: JSON.stringify(goingOn) };
    });

  /** How documents and receipts are printed. */
  changePrinting = (changes: Partial<WebSettings>) =>
    this.change('setting', (row) => ({
      webSettings: JSON.stringify({ ...readWebSettings(row['webSettings']), ...changes }),
    }));

  /** The organisation's name, address and whatever else it says of itself. */
  changeProfile = (changes: Partial<Organisation>) =>
    this.change('organization', () => ({ id: this.books.orgId, device_modified_on: Date.now(), ...changes }));

  /** The order form of the online store, and how its orders are numbered. */
  changeStore = ({ siteSettings, ...changes }: StoreSettings) =>
    this.change('ecommSetting', (row) => {
      const site = { ...readJson<object>(row['siteSettings']), ...siteSettings };
      return { ...changes, siteSettings: JSON.stringify(site) };
    });

  /** Answers whether it is stored. */
  private async change(store: SingletonStore, fieldsOf: (row: Row) => Row): Promise<boolean> {
    const reply = await this.books.write([store], async (draft) => {
      const row: Row = (await draft.singleton(store)) ?? { orgId: this.books.orgId! };
      await draft.put(store, { ...row, ...fieldsOf(row), syncFlag: 1, deviceModifiedDate: Date.now() });
      return { status: 200 } as const;
    });
    return reply.status === 200;
  }
}
