/*
 * Shows what the open document is set against and lets the user choose anew. The settlement of
 * PaymentsPanel feeds both the list and the choice; the button hands that choice to Settling, and
 * the answer is written into the form of OpenDocument. Nothing is displayed while the settlement
 * has no items.
 */
import { Component, computed, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { stampOf } from '../../../../../books/core/days/days.ts';
import { round2 } from '../../../../../books/core/money/rounding.ts';
import { PaymentsPanel } from '../../../forms/payments/payments-panel.ts';
import { Settling } from '../../../forms/payments/settling.ts';
import { OpenDocument } from '../open-document.ts';

/** The open invoices or bills that a return pays for, instead of being refunded. */
@Component({
  selector: 'app-set-offs',
  imports: [TranslocoPipe],
  template: `
    @if (settlement().items?.length) {
      <h2 class="row">
        <span class="grow">{{ open.kind.texts.setOff! | transloco }}</span>
        <button type="button" class="link" (click)="change()">{{ 'CHANGE' | transloco }}</button>
      </h2>
      @for (part of settlement().setOffs; track part.item.record) {
        <p>
          <span>{{ part.item.number }}</span>
          <span>{{ open.money(part.amount) }}</span>
          <small>{{ open.day(stampOf(part.item.day)) }}</small>
        </p>
      } @empty {
        <p class="soft">{{ 'SET_AGAINST_NOTHING' | transloco }}</p>
      }
    }
  `,
  styles: `
    h2 {
      margin-bottom: var(--s1);
      font: 600 var(--text) / 20px var(--font);
    }
    p {
      display: grid;
      grid-template-columns: 1fr auto;
      padding: 4px 0;
    }
    p:last-child {
      margin-bottom: var(--s2);
    }
    small {
      color: var(--ink-faint);
      font-size: var(--text-s);
      line-height: 16px;
    }
  `,
})
export class SetOffs {
  protected readonly open = inject(OpenDocument);
  private readonly settling = inject(Settling);
  protected readonly settlement = inject(PaymentsPanel).settlement;
  /**
   * A template reaches only members of its class, so the imported function is held here.
   */
  protected readonly stampOf = stampOf;

  /** What could be set off: all that is not refunded. */
  private readonly choice = computed(() => {
    const { linked, writtenOff, paymentAgainstAmt, items = [], setOffs = [] } = this.settlement();
    // Of a total of 100 with 30 linked, 5 written off and a paymentAgainstAmt of 20, 45 is free;
    // round2 drops binary remainders.
    return {
      free: round2(this.open.figures().total - linked - writtenOff - paymentAgainstAmt),
      items,
      present: new Map(setOffs.map(({ item, amount }) => [item.record, amount])),
    };
  });

  protected async change(): Promise<void> {
    // Needs a party on the document: the assertion is not checked at run time.
    const { uniqueKeyOfAccount: party, nameOfAccount: partyName } = this.open.party()!;
    const document = { key: this.open.form().key, number: this.open.number(), party, partyName };
    // The signal itself is passed, not its present value.
    const setOffs = await this.settling.chooseSetOffs(document, this.choice);
    // No answer leaves the form as it was; an empty list is truthy and replaces the former
    // set-offs.
    if (setOffs) this.open.form.update((form) => ({ ...form, setOffs }));
  }
}
