import { inject, Injectable } from '@angular/core';
import type { Organisation } from '../../../../books/core/new-organisation.ts';
import type { FormatNameSettings } from '../../../../books/core/numbering.ts';
import type { DeviceSettings, WebSettings } from '../../../../books/core/settings.ts';
import { Books } from '../../core/books/books.ts';

/** Changes what the organisation has chosen: only the given fields. Each answers whether it is stored. */
@Injectable({ providedIn: 'root' })
export class SettingService {
  private readonly books = inject(Books);

  changeSettings = (changes: Partial<DeviceSettings>) => this.change('settings', changes);
  changeNumbering = (changes: FormatNameSettings) => this.change('numbering', changes);
  /** How documents and receipts are printed. */
  changePrinting = (changes: Partial<WebSettings>) => this.change('printing', changes);
  /** The organisation's name, address and whatever else it says of itself. */
  changeProfile = (changes: Partial<Organisation>) => this.change('profile', changes);

  private change = async (of: string, changes: object): Promise<boolean> =>
    (await this.books.choose(of, changes)).status === 200;
}
