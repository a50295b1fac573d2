import { Component, computed, inject, signal, type Signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { moneyText } from '../../../../books/core/money/money-text.ts';
import { round2 } from '../../../../books/core/money/rounding.ts';
import { setOffsOf } from '../../../../books/records/money/set-offs.ts';
import { Office } from '../../../../books/records/office.ts';
import { sumOfWishes, takenBy, type OpenItem, type Wishes } from '../../../../books/records/money/open-items.ts';
import { Books } from '../../core/books/books.ts';
import { AmountInput } from '../../core/look/amount-input.ts';
import { FormDialog } from '../../core/look/form-dialog.ts';
import { LeadsOn } from '../../core/look/leads-on.ts';
import { RowKeys } from '../../core/look/row-keys.ts';
import { Notices } from '../../core/services/notices.ts';
import { writtenDay } from '../../core/services/written-day.ts';
import { AskedDossier } from '../asked-dossier.ts';
import { aroundDocument, type SettlingQuestion } from './settled-document.ts';

/** What a return can be set against, how much of it there is for that, and what it pays now. */
export interface SetOffChoice {
  free: number;
  items: readonly OpenItem[];
  present: Wishes;
}

/** A return that is not stored yet takes the answer along. */
export interface SetOffQuestion extends SettlingQuestion {
  unsaved?: Signal<SetOffChoice>;
}

/** Sets a return against invoices or bills, which then need so much less money. */
@Component({
  selector: 'app-set-off',
  hostDirectives: [LeadsOn],
  imports: [AmountInput, FormDialog, RowKeys, TranslocoPipe],
  template: `
    <app-form-dialog
      [heading]="'SET_OFF_NAMED' | transloco: { number: returned.number }"
      [saveText]="'DONE' | transloco"
      [isReady]="!!found().items.length"
      [isSaving]="isSaving()"
      (save)="submit()"
    >
      <p class="soft">
        {{ returned.partyName }}, {{ 'LEFT_OF' | transloco: { left: money(left()), all: money(found().free) } }}
      </p>
      @if (found().items.length) {
        <table rowKeys class="table">
          <thead>
            <tr>
              <th></th>
              <th>{{ 'DATE' | transloco }}</th>
              <th>{{ 'PAYS' | transloco }}</th>
              <th class="num">{{ 'OPEN_AMOUNT' | transloco }}</th>
              <th class="num">{{ 'TAKES' | transloco }}</th>
            </tr>
          </thead>
          <tbody>
            @for (item of found().items; track item.record) {
              @let taken = takes().get(item.record) ?? 0;
              <tr>
                <td>
                  <input
                    #box
                    type="checkbox"
                    [attr.aria-label]="item.number"
                    [checked]="taken > 0"
                    [disabled]="!taken && !left()"
                    (change)="wish(item, box.checked ? item.open : 0)"
                  />
                </td>
                <td class="soft">{{ dayText(item.day) }}</td>
                <td>{{ item.number }}</td>
                <td class="num">{{ money(item.open) }}</td>
                <td class="num takes">
                  <app-amount-input
                    placeholder="0.00"
                    [label]="'TAKES_OF' | transloco: { name: item.number }"
                    [value]="taken || null"
                    (valueChange)="wish(item, $event ?? 0)"
                  />
                </td>
              </tr>
            }
          </tbody>
        </table>
      } @else {
        <p>{{ 'NOTHING_IS_OPEN' | transloco }}</p>
      }
    </app-form-dialog>
  `,
  styles: `
    .table {
      margin-top: var(--s3);
    }
    .takes {
      width: 130px;
    }
    td {
      height: 42px;
    }
    td.takes {
      --control: 32px;
    }
  `,
})
export class SetOffDialog {
  private readonly question = inject<SetOffQuestion>(MAT_DIALOG_DATA);
  protected readonly returned = this.question.document;
  protected readonly dialog = inject(MatDialogRef);
  private readonly books = inject(Books);
  private readonly notices = inject(Notices);
  private readonly asked = new AskedDossier(() => aroundDocument(this.returned), this.question.first);
  private readonly office = computed(() => new Office(this.asked.books()));
  protected readonly found = computed((): SetOffChoice => {
    if (this.question.unsaved) return this.question.unsaved();
    const { free, items, present } = setOffsOf(this.returned.key, this.office());
    return { free, items, present: new Map(present.map((link) => [link.uniqueKeyFKPaymentEntity, link.amount])) };
  });

  /** What it is set against now, until the user changes that. */
  private readonly wishes = signal<{ all: Wishes; last?: string } | null>(null);
  protected readonly takes = computed<Wishes>(() => {
    const found = this.found();
    const { all, last } = this.wishes() ?? { all: found.present, last: undefined };
    return takenBy(found.items, found.free, all, last);
  });
  protected readonly left = computed(() => round2(this.found().free - sumOfWishes(this.takes())));
  protected readonly isSaving = signal(false);

  protected money = (amount: number): string => moneyText(amount, this.office().settings, false, 2, false);

  protected readonly dayText = writtenDay();

  protected wish({ record }: OpenItem, amount: number): void {
    this.notices.endRemarks();
    this.wishes.set({ all: new Map(this.takes()).set(record, amount), last: record });
  }

  protected async submit(): Promise<void> {
    if (this.isSaving()) return;
    const against = [...this.takes()].map(([record, amount]) => ({ record, amount }));
    if (this.question.unsaved) return this.dialog.close(against);
    // Whoever takes back what was set off before changes something, too.
    if (!against.length && !this.found().present.size) {
      return this.notices.remark('PLEASE_ADJUST_RETURN_WITH_INVOICES', {}, 'error');
    }
    this.isSaving.set(true);
    const saved = await this.books.save('setOff', { record: this.returned.key, against });
    this.isSaving.set(false);
    if (saved.status !== 200) return this.notices.error(saved.refusal ?? 'SOMETHING_WENT_WRONG', true);
    this.notices.success('SAVED_NAMED', true, { name: this.returned.number });
    this.dialog.close();
  }
}
