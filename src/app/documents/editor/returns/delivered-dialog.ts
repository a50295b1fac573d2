import { Component, computed, inject, signal, viewChild } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { cellText, tagTones } from '../../../../../books/core/tables/table.ts';
import type { InvoiceRow } from '../../../../../books/lists/invoices.ts';
import { everything } from '../../../../../books/lists/prepared-list.ts';
import { FormDialog } from '../../../core/look/form-dialog.ts';
import { RowKeys } from '../../../core/look/row-keys.ts';
import { SearchField } from '../../../core/look/search-field.ts';
import { Records } from '../../../forms/services/records.ts';
import { AskedSlice } from '../../../lists/asked-slice.ts';
import { Questions } from '../../../lists/questions.ts';
import type { OpenKind } from '../../document-screen.ts';

export interface DeliveredQuestion {
  kind: OpenKind;
  /** The account of whoever returns something. */
  party: string;
  partyName: string;
  /** Those that are looked through already. */
  chosen: readonly string[];
}

/** So many are shown at once; whoever has more finds the others by typing. */
const mostShown = 100;

/** Which invoices or bills something comes back of. */
@Component({
  selector: 'app-delivered-dialog',
  imports: [FormDialog, RowKeys, SearchField, TranslocoPipe],
  template: `
    <app-form-dialog
      [heading]="question.kind.texts.choose! | transloco"
      [saveText]="('NEXT' | transloco) + (ticked().size ? ': ' + ticked().size : '')"
      [isReady]="!!rows()?.length"
      [problem]="problem()"
      (save)="submit()"
    >
      <p class="soft">{{ question.partyName }}</p>
      <app-search-field
        [label]="'SEARCH_DOCUMENTS' | transloco"
        (typed)="term.set($event)"
        (keydown.arrowdown)="table()?.enter($event)"
      />
      @if (rows(); as rows) {
        @if (rows.length) {
          <table rowKeys class="table">
            <thead>
              <tr>
                <th class="box">
                  <input
                    type="checkbox"
                    [attr.aria-label]="'SELECT_ALL' | transloco"
                    [checked]="isAll()"
                    [indeterminate]="ticked().size > 0 && !isAll()"
                    (change)="turnAll()"
                  />
                </th>
                <th>{{ 'TRANSACTION_NO' | transloco }}</th>
                <th>{{ 'DATE' | transloco }}</th>
                @if (isTracked) {
                  <th>{{ 'STATUS' | transloco }}</th>
                }
                <th class="num">{{ 'TOTAL' | transloco }}</th>
                @if (isTracked) {
                  <th class="num">{{ 'DUE' | transloco }}</th>
                }
              </tr>
            </thead>
            <tbody>
              @for (row of rows; track row.key) {
                <tr>
                  <td>
                    <input
                      type="checkbox"
                      [attr.aria-label]="row.number"
                      [checked]="ticked().has(row.key)"
                      (change)="turn(row)"
                    />
                  </td>
                  <td>
                    {{ row.number }}
                    @if (!row.hasLines) {
                      <span class="tag">{{ 'AMOUNT_ONLY' | transloco }}</span>
                    }
                    @if (row.notes) {
                      <small>{{ row.notes }}</small>
                    }
                  </td>
                  <td class="soft">{{ text(row, 'day', 'day') }}</td>
                  @if (isTracked) {
                    <td>
                      @if (row.tag; as tag) {
                        <span class="tag {{ tones[tag] }}">{{ tag | transloco }}</span>
                      }
                    </td>
                  }
                  <td class="num">{{ text(row, 'grandTotal', 'money') }}</td>
                  @if (isTracked) {
                    <td class="num">{{ text(row, 'balance', 'money') }}</td>
                  }
                </tr>
              }
            </tbody>
          </table>
        } @else {
          <p class="soft">{{ 'NOTHING_CAN_COME_BACK' | transloco }}</p>
        }
      }
    </app-form-dialog>
  `,
  styles: `
    .table {
      margin-top: var(--s3);
    }
    .box {
      width: 40px;
    }
    small {
      display: block;
      color: var(--ink-faint);
      font-size: var(--text-s);
      line-height: 16px;
    }
    app-search-field,
    p:not(:first-child) {
      margin-top: var(--s3);
    }
  `,
})
export class DeliveredDialog {
  protected readonly question = inject<DeliveredQuestion>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, readonly string[]>>(MatDialogRef);
  private readonly questions = inject(Questions);
  protected readonly isTracked = inject(Records).office().linksPayments;
  protected readonly tones = tagTones;

  protected readonly table = viewChild(RowKeys);
  protected readonly term = signal('');
  private readonly asked = new AskedSlice(
    () => ({
      list: this.question.kind.rows,
      query: { ...everything, party: this.question.party, part: 'returnable', term: this.term() },
      from: 0,
      to: mostShown,
    }),
    (questions, asked) => questions.rows<InvoiceRow>(asked),
  );
  protected readonly rows = computed(() =>
    this.asked.slice()?.rows.filter(({ key }) => !this.question.chosen.includes(key)),
  );
  /** By their keys: another search gives the same ones anew, or not at all. */
  protected readonly ticked = signal<ReadonlyMap<string, InvoiceRow>>(new Map());
  protected readonly isAll = computed(() => !!this.rows()?.every(({ key }) => this.ticked().has(key)));
  protected readonly problem = signal<string | null>(null);

  protected text(row: InvoiceRow, field: 'day' | 'grandTotal' | 'balance', kind: 'day' | 'money'): string {
    return cellText(row, { field, titleKey: '', kind }, this.questions.wording());
  }

  protected turnAll(): void {
    this.tick(this.rows()!, !this.isAll());
  }

  protected turn(row: InvoiceRow): void {
    this.tick([row], !this.ticked().has(row.key));
  }

  private tick(rows: readonly InvoiceRow[], isTicked: boolean): void {
    const ticked = new Map(this.ticked());
    for (const row of rows) {
      if (isTicked) ticked.set(row.key, row);
      else ticked.delete(row.key);
    }
    this.ticked.set(ticked);
    this.problem.set(null);
  }

  protected submit(): void {
    const found = this.rows() ?? [];
    // Whoever has found the only one need not tick it.
    const chosen = this.ticked().size || found.length > 1 ? [...this.ticked().values()] : found;
    const together = chosen.length + this.question.chosen.length;
    if (!chosen.length) this.problem.set('PLEASE_SELECT_INVOICE');
    // An amount has no lines that could stand beside those of others.
    else if (together > 1 && chosen.some(({ hasLines }) => !hasLines))
      this.problem.set('MULTIPLE_RETURNS_INVOICES_BY_PRODUCT');
    else this.dialog.close(chosen.map(({ key }) => key));
  }
}
