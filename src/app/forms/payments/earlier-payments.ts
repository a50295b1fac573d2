import { inject, Injectable } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import type { EntityStore } from '../../../../protocol/entities.ts';
import { Books } from '../../core/books/books.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Records } from '../services/records.ts';

/** What was paid and given up for something that is owed, before that is paid at once or owed by somebody else. */
@Injectable({ providedIn: 'root' })
export class EarlierPayments {
  private readonly books = inject(Books);
  private readonly dialogs = inject(Dialogs);
  private readonly records = inject(Records);
  private readonly texts = inject(TranslocoService);

  /** Answers which payments are the same money as what is paid at once, and go; null when all shall stay as it is. */
  async sameMoney(store: EntityStore, key: string, isPaidNow: boolean): Promise<readonly string[] | null> {
    const say = (textKey: string) => this.texts.translate<string>(textKey);
    const [summary] = await this.books.summariesOf([[store, [key]]]);
    const paid = isPaidNow ? (summary?.paid ?? []) : [];
    const losses = this.records.writeOffsGone(summary?.givenUp ?? [], 'WRITE_OFFS_GO_WITH_DEBT');
    if (!paid.length) {
      const agrees = !losses.length || (await this.dialogs.confirm({ text: losses, danger: true }));
      return agrees ? [] : null;
    }
    const paidAlone = paid.filter(({ others }) => !others.length).map((payment) => ({ ...payment, ahead: 0 }));
    const paidWithOthers = paid.filter(({ others }) => others.length);
    const same = paidAlone.map((payment) => payment.key);
    const keys = await this.dialogs.ask<readonly string[] | null>({
      title: say('IS_SAME_MONEY'),
      body: [
        ...(same.length ? [say('PAID_FOR_IT_ALREADY'), this.records.listed(paidAlone), say('IS_SAME_MONEY_TXT')] : []),
        ...(paidWithOthers.length
          ? [say('PAYS_OTHERS_TOO'), this.records.listed(paidWithOthers), say('LOWER_SAME_MONEY')]
          : []),
        ...losses,
      ],
      buttons: [
        { text: say('CANCEL'), result: null },
        { text: say(same.length ? 'OTHER_MONEY' : 'SAVE'), result: [] },
        ...(same.length ? [{ text: say('YES_DELETE_IT'), result: same, main: 'danger' as const }] : []),
      ],
    });
    return keys ?? null;
  }
}
