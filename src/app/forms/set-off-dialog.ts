import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import type { Day } from '../../../books/core/days.ts';
import { moneyText } from '../../../books/core/money-text.ts';
import { round2 } from '../../../books/core/rounding.ts';
import { dayLabel } from '../../../books/core/typed-day.ts';
import { setOffsOf } from '../../../books/records/money/client-payments.ts';
import { Office } from '../../../books/records/office.ts';
import { sumOfWishes, takenBy, type OpenItem, type Wishes } from '../../../books/records/money/open-items.ts';
import { Books } from '../core/books/books.ts';
import { AmountInput } from '../core/look/amount-input.ts';
import { DialogFrame } from '../core/look/dialog-frame.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { NotificationService } from '../core/services/notification.ts';
import { AskedDossier } from './asked-dossier.ts';
import { aroundDocument, type SettlingQuestion } from './settling.ts';

/** Sets a return against invoices or bills, which then need so much less money. */
@Component({
  selector: 'app-set-off',
  imports: [AmountInput, DialogFrame, LoadingBtn, TranslocoPipe],
  template: `
    <form novalidate (submit)="$event.preventDefault(); submit()">
      <app-dialog [heading]="'SET_OFF_NAMED' | transloco: { number: returned.number }">
        <p class="soft">
          {{ returned.partyName }}, {{ 'LEFT_OF' | transloco: { left: money(left()), all: money(found().free) } }}
        </p>
        @if (found().items.length) {
          <table class="table">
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
        <ng-container foot>
          <button type="button" class="btn" (click)="dialog.close()">{{ 'CANCEL' | transloco }} <kbd>Esc</kbd></button>
          <button
            type="submit"
            class="btn main"
            [disabled]="!found().items.length"
            [loadingBtn]="isSaving()"
            [loadingText]="'SAVING' | transloco"
          >
            {{ 'DONE' | transloco }} <kbd>Enter</kbd>
          </button>
        </ng-container>
      </app-dialog>
    </form>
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
  private readonly question = inject<SettlingQuestion>(MAT_DIALOG_DATA);
  protected readonly returned = this.question.document;
  protected readonly dialog = inject(MatDialogRef);
  private readonly books = inject(Books);
  private readonly notices = inject(NotificationService);
  private readonly texts = inject(TranslocoService);
  private readonly asked = new AskedDossier(() => aroundDocument(this.returned), this.question.first);
  private readonly office = computed(() => new Office(this.asked.books()));
  protected readonly found = computed(() => setOffsOf(this.returned.key, this.office()));

  /** What it is set against now, until the user changes that. */
  private readonly wishes = signal<{ all: Wishes; last?: string } | null>(null);
  protected readonly takes = computed<Wishes>(() => {
    const found = this.found();
    const present = new Map(found.present.map((link) => [link.uniqueKeyFKPaymentEntity, link.amount]));
    const { all, last } = this.wishes() ?? { all: present, last: undefined };
    return takenBy(found.items, found.free, all, last);
  });
  protected readonly left = computed(() => round2(this.found().free - sumOfWishes(this.takes())));
  protected readonly isSaving = signal(false);

  protected money = (amount: number): string => moneyText(amount, this.office().settings, false, 2, false).trim();

  protected dayText = (day: Day): string =>
    dayLabel(day, this.office().settings.dateFormat === 1, this.texts.getActiveLang());

  protected wish({ record }: OpenItem, amount: number): void {
    this.wishes.set({ all: new Map(this.takes()).set(record, amount), last: record });
  }

  protected async submit(): Promise<void> {
    if (this.isSaving()) return;
    const against = [...this.takes()].map(([record, amount]) => ({ record, amount }));
    // Whoever takes back what was set off before changes something, too.
    if (!against.length && !this.found().present.length) {
      return this.notices.error('PLEASE_ADJUST_RETURN_WITH_INVOICES', true);
    }
    this.isSaving.set(true);
    const saved = await this.books.save('setOff', { record: this.returned.key, against });
    this.isSaving.set(false);
    if (saved.status !== 200) return this.notices.error(saved.refusal ?? 'SOMETHING_WENT_WRONG', true);
    this.notices.success('SAVED_NAMED', true, { name: this.returned.number });
    this.dialog.close();
  }
}
