import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoService } from '@jsverse/transloco';
import { moneyText, numberText } from '../../../../books/core/money/money-text.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import type { ProductRow } from '../../../../books/lists/products.ts';
import type { ProductUse } from '../../../../books/lists/stock-ledger.ts';
import { sameScreen } from '../../core/same-screen.ts';
import { Dialogs, firstNames } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { Records } from '../../forms/services/records.ts';
import { Questions } from '../../lists/questions.ts';

/** Products that documents name stay there; deleting them means that nobody can choose them any more. */
@Injectable({ providedIn: 'root' })
export class ProductDeletion {
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly records = inject(Records);
  private readonly questions = inject(Questions);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);

  /** Answers whether they are gone; the user was asked and told. */
  async delete(rows: readonly ProductRow[]): Promise<boolean> {
    const products = rows.map(({ key }) => key);
    const isStillHere = sameScreen(this.router);
    const uses = await this.questions.ask('productUse', { products });
    const choice = isStillHere() && (await this.ask(rows, uses));
    if (!choice) return false;
    const saved = await this.records.save(
      'noProduct',
      uses.map(({ product, isTracked, isMoved, qty }) => ({
        product,
        // What nothing has moved counts for nothing without it.
        endsStock: choice === 'with stock' && isTracked && isMoved && !!qty,
      })),
    );
    const names = rows.length > 3 ? `${rows[0].name}, + ${rows.length - 1}` : rows.map(({ name }) => name).join(', ');
    return this.notices.outcome(saved, { key: 'DELETED_NAMED', of: { names } });
  }

  private async ask(
    rows: readonly ProductRow[],
    uses: readonly ProductUse[],
  ): Promise<'with stock' | 'without stock' | undefined> {
    const say = (key: string, of?: object) => this.texts.translate<string>(key, of);
    const { settings } = this.records.office();
    const isOne = rows.length === 1;
    const title = isOne ? say('DELETE_ONE', rows[0]) : say('DELETE_MANY', { count: rows.length });
    const list = isOne ? [] : [{ list: firstNames(rows.map(({ name }) => name)) }];
    const isUsed = uses.some((use) => use.isUsed);
    const body = [...list, say(isUsed ? 'PRODUCT_STAYS_ON_DOCUMENTS' : 'PRODUCT_ON_NO_DOCUMENT')];
    const cancel = { text: say('CANCEL'), result: undefined };

    const stocked = settings.inventoryEnable ? uses.filter(({ isTracked, qty }) => isTracked && qty) : [];
    if (!stocked.length) {
      const go = { text: say('YES_DELETE_IT'), result: 'without stock' as const, main: 'danger' as const };
      return this.dialogs.ask<'with stock' | 'without stock' | undefined>({ title, body, buttons: [cancel, go] });
    }
    const value = round2(stocked.reduce((sum, use) => sum + use.value, 0));
    const worth = moneyText(value, settings);
    const there = isOne
      ? say('STILL_IN_STOCK', { qty: `${numberText(stocked[0].qty, settings)} ${rows[0].unit}`.trim(), worth })
      : say('SOME_STILL_IN_STOCK', { count: stocked.length, worth });
    const canStay = stocked.every((use) => use.isMoved);
    return this.dialogs.ask<'with stock' | 'without stock' | undefined>({
      title,
      body: [...body, { strong: there }, ...(canStay ? [say('STOCK_OF_DELETED')] : [])],
      buttons: [
        cancel,
        ...(canStay ? [{ text: say('DELETE_KEEP_STOCK'), result: 'without stock' as const }] : []),
        { text: say('DELETE_WITH_STOCK'), result: 'with stock', main: 'danger' },
      ],
    });
  }
}
