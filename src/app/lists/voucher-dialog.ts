import { Component, computed, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { Router } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { cellText, isFigure, type Column } from '../../../books/core/tables/table.ts';
import type { VoucherAnswer, VoucherRow } from '../../../books/lists/ledger.ts';
import { hasScreen } from '../core/built-places.ts';
import { DialogFrame } from '../core/look/dialog-frame.ts';
import { pressedKeys } from '../core/pressed-keys.ts';
import { Notices } from '../core/services/notices.ts';
import { Questions } from './questions.ts';

export interface VoucherDialogData {
  /** The record that bears it, as ledgers name it. */
  key: string;
  /** It is only looked at. */
  isFixed?: boolean;
  /** Where it is changed, when that leads back to a list and not to the ledgers. */
  editor?: string;
  /** What its editor is to know of where it leads back to, as the query of an address. */
  query?: string;
}

/** A voucher with all its lines. */
@Component({
  selector: 'app-voucher-dialog',
  imports: [DialogFrame, TranslocoPipe],
  host: { '(document:keydown)': 'press($event)' },
  template: `
    <app-dialog [heading]="heading()">
      @if (voucher(); as voucher) {
        <table class="table">
          <thead>
            <tr>
              @for (column of voucher.columns; track column.field) {
                <th [class.num]="isFigure(column)">{{ column.titleKey | transloco }}</th>
              }
            </tr>
          </thead>
          <tbody>
            @for (row of voucher.rows; track $index) {
              <tr>
                @for (column of voucher.columns; track column.field) {
                  <td [class.num]="isFigure(column)" [class.what]="column.kind === 'text'">{{ text(row, column) }}</td>
                }
              </tr>
            }
          </tbody>
        </table>
        @if (voucher.notes) {
          <p class="soft notes">{{ voucher.notes }}</p>
        }
        @if (hint(); as key) {
          <p class="note">{{ key | transloco }}</p>
        }
      } @else if (isGone()) {
        <p>{{ 'VOUCHER_IS_GONE' | transloco }}</p>
      }
      <ng-container foot>
        @if (canDelete()) {
          <button type="button" class="btn bare" (click)="dialog.close('delete')">
            {{ 'DELETE' | transloco }} <kbd>{{ 'DEL' | transloco }}</kbd>
          </button>
        }
        <span class="grow"></span>
        <button type="button" class="btn" [class.main]="!editor()" (click)="dialog.close()">
          {{ 'CLOSE' | transloco }}
        </button>
        @if (editor()) {
          <button type="button" class="btn main" (click)="edit()">{{ 'EDIT' | transloco }} <kbd>Ctrl E</kbd></button>
        }
      </ng-container>
    </app-dialog>
  `,
  styles: `
    /* Figures are never cut: the names take what they leave. */
    .what {
      padding-block: 6px;
      white-space: normal;
      overflow-wrap: anywhere;
    }
    .notes {
      margin-top: var(--s3);
      white-space: pre-line;
      overflow-wrap: anywhere;
    }
    .note {
      margin-top: var(--s3);
    }
  `,
})
export class VoucherDialog {
  private readonly data = inject<VoucherDialogData>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, 'delete'>>(MatDialogRef);
  private readonly questions = inject(Questions);
  private readonly notices = inject(Notices);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);

  protected readonly voucher = signal<VoucherAnswer | null>(null);
  protected readonly isGone = signal(false);
  protected readonly isFigure = isFigure;
  protected readonly heading = computed(() => {
    const { title = '', number = '' } = this.voucher() ?? {};
    return `${typeof title === 'string' ? title : this.say(title.say)} ${number}`.trim();
  });
  /** Where it is changed, if that screen is there. */
  protected readonly editor = computed(() => {
    const address = this.voucher() && (this.data.editor ?? this.voucher()!.editor);
    return !this.data.isFixed && address && hasScreen(this.router.config, address) ? address : null;
  });
  protected readonly canDelete = computed(() => !this.data.isFixed && !!this.voucher() && !this.voucher()!.refusalKey);
  protected readonly hint = computed(() =>
    this.data.isFixed ? null : (this.voucher()?.refusalKey ?? this.voucher()?.fixedKey),
  );

  constructor() {
    this.questions.ask('voucher', { key: this.data.key }).then(
      (voucher) => {
        this.voucher.set(voucher);
        this.isGone.set(!voucher);
      },
      () => {
        this.notices.error('SOMETHING_WENT_WRONG', true);
        this.dialog.close();
      },
    );
  }

  protected text(row: VoucherRow, column: Column<VoucherRow>): string {
    return cellText(row, column, this.questions.wording(), this.say);
  }

  private readonly say = (key: string): string => this.texts.translate(key);

  protected edit(): void {
    void this.router.navigateByUrl(this.editor()! + (this.data.query ?? ''));
    this.dialog.close();
  }

  protected press(event: KeyboardEvent): void {
    const keys = pressedKeys(event);
    if (keys === 'Delete' && this.canDelete()) this.dialog.close('delete');
    else if (keys === 'Ctrl+E' && this.editor()) this.edit();
    else if (keys === 'Ctrl+C' && !getSelection()?.toString()) this.dialog.close();
    else return;
    event.preventDefault();
  }
}
