import { booleanAttribute, Component, computed, inject, input } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { StoreName } from '../../../protocol/entities.ts';
import { dayNumber } from '../../../books/core/days/days.ts';
import { numberText } from '../../../books/core/money/money-text.ts';
import { round2 } from '../../../books/core/money/rounding.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import { entriesOf } from '../../../books/records/facts.ts';
import { credit } from '../../../books/records/record-types.ts';
import { AskedDossier } from './asked-dossier.ts';
import { Lookups } from './lookups.ts';
import { Records } from './services/records.ts';

/**
 * Says when an account does not hold what is taken from it. That is mostly a slip, and nobody else says so; nothing is
 * refused, for what is in the till may just not have been entered yet.
 */
@Component({
  selector: 'app-money-left',
  imports: [TranslocoPipe],
  template: `
    @if (left(); as left) {
      <span [class.low]="left.isLow">{{ 'THEN_HOLDS' | transloco: left }}</span>
    }
  `,
  host: { '[attr.role]': "always() ? null : 'status'" },
  styles: `
    /* Under a field it stands in the room that is there anyhow, so that nothing moves. */
    :host {
      display: block;
      min-height: 16px;
      margin-bottom: -16px;
      font-size: var(--text-s);
      line-height: 16px;
    }
    .low {
      color: var(--bad);
      font-weight: 500;
    }
  `,
})
export class MoneyLeft {
  readonly account = input.required<string | null>();
  readonly taken = input.required<number>();
  readonly date = input.required<number>();
  /** What takes it. Once that is stored, what the account holds already follows from it. */
  readonly record = input.required<readonly [store: StoreName, key: string]>();
  /** Also says what is left when that is enough. */
  readonly always = input(false, { transform: booleanAttribute });

  private readonly lookups = inject(Lookups);
  private readonly office = inject(Records).office;
  private readonly asked = new AskedDossier(() => ({
    records: [this.record()],
    balances: { of: this.account() ? [this.account()!] : [], until: this.date() },
  }));

  protected readonly left = computed(() => {
    const key = this.account() ?? '';
    const balance = this.asked.dossier().balances[key];
    if (balance === undefined || !(this.taken() > 0)) return null;
    const stored = this.asked.books().row(...this.record());
    const until = dayNumber(this.date());
    const known = (stored ? entriesOf(stored) : []).filter(({ account, day }) => account === key && day <= until);
    const takenBefore = sumOf(known, ({ side, cents }) => (side === credit ? cents : -cents)) / 100;
    const left = round2(balance + takenBefore - this.taken());
    if (left >= 0 && !this.always()) return null;
    const office = this.office();
    const amount = numberText(left, office.settings, 2);
    return { name: this.lookups.nameOf(office.account(key)), amount, isLow: left < 0 };
  });
}
