import { inject, Injectable } from '@angular/core';
import { defaultNumbering, type FormatNameSettings } from '../../core/numbering.ts';
import { readDeviceSettings, type DeviceSettings } from '../../core/settings.ts';
import { Books } from '../../store-sync/books.ts';
import type { Row } from '../../store-sync/database.ts';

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

  changeNumbering = (changes: FormatNameSettings) =>
    this.change('transactionNo', (row) => ({
      orgId: String(this.books.orgId),
      formatNameSettings: JSON.stringify({
        ...defaultNumbering(),
        ...JSON.parse(row['formatNameSettings'] || '{}'),
        ...changes,
      }),
    }));

  /** Answers whether it is stored. */
  private async change(store: 'setting' | 'transactionNo', fieldsOf: (row: Row) => Row): Promise<boolean> {
    const reply = await this.books.write([store], async (draft) => {
      const row: Row = (await draft.singleton(store)) ?? { orgId: this.books.orgId! };
      await draft.put(store, { ...row, ...fieldsOf(row), syncFlag: 1, deviceModifiedDate: Date.now() });
      return { status: 200 } as const;
    });
    return reply.status === 200;
  }
}
