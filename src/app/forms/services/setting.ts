import { inject, Injectable } from '@angular/core';
import { changedParts, type Chosen } from '../../../../books/core/settings/chosen.ts';
import { Books } from '../../core/books/books.ts';

/** Changes what the organisation has chosen: only the given fields. Each answers whether it is stored. */
@Injectable({ providedIn: 'root' })
export class SettingService {
  private readonly books = inject(Books);

  changeSettings = (settings: Partial<Chosen['settings']>, opened?: Partial<Chosen['settings']>) =>
    this.change({ settings }, { settings: opened });
  changeNumbering = (numbering: Chosen['numbering']) => this.change({ numbering });
  changePrinting = (printing: Partial<Chosen['printing']>) => this.change({ printing });
  changeProfile = (profile: Partial<Chosen['profile']>) => this.change({ profile });

  /** Whatever differs from what was opened, all of it or nothing. */
  changeFrom(opened: Chosen, now: Chosen): Promise<boolean> {
    const parts = changedParts(opened, now);
    return this.change(parts.changes, parts.opened);
  }

  private change = async (...choice: Parameters<Books['choose']>): Promise<boolean> =>
    (await this.books.choose(...choice)).status === 200;
}
