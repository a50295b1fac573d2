import { Component, computed, DestroyRef, inject, signal } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { generateUUID } from '../../../books/core/keys.ts';
import { namedPayer } from '../../../books/records/money/receipts.ts';
import { Office } from '../../../books/records/office.ts';
import { Icon } from '../core/look/icon.ts';
import { sameScreen } from '../core/same-screen.ts';
import { Notices } from '../core/services/notices.ts';
import { AskedDossier } from '../forms/asked-dossier.ts';
import { FormPage } from '../forms/form-page.ts';
import { recordBehind } from '../forms/payments-behind.ts';
import { RecordNumber } from '../forms/record-number.ts';
import { Records } from '../forms/services/records.ts';
import { UnsavedEntries } from '../forms/unsaved-entries.ts';
import { PaperService } from '../output/paper-service.ts';
import type { PaperWords } from '../output/paper-words.ts';
import { isInOwnWords, payerName, receiptLeftBehind, receiptLetter } from '../output/receipt-letter.ts';

/** The letter that thanks a customer for a payment. It is written already, and can be written otherwise. */
@Component({
  selector: 'app-receipt-editor',
  imports: [FormPage, Icon, RecordNumber, TranslocoPipe],
  template: `
    @if (payment(); as payment) {
      <app-form-page
        [heading]="'RECEIPT' | transloco"
        [saveText]="'SAVE' | transloco"
        [isSaving]="entries.isSaving()"
        (save)="submit()"
        (leave)="leave()"
      >
        <div class="head">
          <label class="field">
            <span>{{ 'RECEIVED_FROM' | transloco }}</span>
            <input #from class="input" [value]="name()" (input)="change({ name: from.value })" />
          </label>
          <p class="field">
            <span>{{ 'TRANSACTION_NO' | transloco }}</span>
            <app-record-number
              series="receipt"
              [number]="number()"
              [isStored]="!!stored()"
              (changed)="change($event)"
            />
          </p>
          <p class="field">
            <span>{{ 'DATE' | transloco }}</span>
            {{ day() }}
          </p>
          <p class="field">
            <span>{{ 'AMT_LABEL' | transloco }}</span>
            <b>{{ words()?.money(payment.amount) }}</b>
          </p>
        </div>
        <label class="field">
          <span>{{ 'LETTER' | transloco }}</span>
          <textarea
            #letter
            class="input"
            rows="12"
            [value]="text()"
            (input)="change({ text: letter.value })"
            (keydown.enter)="$event.stopPropagation()"
          ></textarea>
        </label>
        @if (isOther()) {
          @if (isOutdated()) {
            <p class="outdated" role="status">{{ 'PAYMENT_HAS_CHANGED' | transloco }}</p>
          }
          <button type="button" class="btn bare anew" (click)="change({ text: fresh() })">
            <app-icon name="restart_alt" /> {{ 'WRITE_ANEW' | transloco }}
          </button>
        }
      </app-form-page>
    } @else if (asked.isThere()) {
      <section class="empty">
        <app-icon name="info" />
        <h2>{{ (stored() || params.editPaymentId ? 'PAYMENT_GONE' : 'RECEIPT_GONE') | transloco }}</h2>
        <div class="row">
          <button type="button" class="btn" (click)="leave()">{{ 'BACK_TO_LIST' | transloco }}</button>
          @if (stored()) {
            <button type="button" class="btn main" (click)="remove()">
              {{ 'DELETE_THE_RECEIPT' | transloco }}
            </button>
          }
        </div>
      </section>
    }
  `,
  styles: `
    :host {
      flex: 1;
      display: flex;
    }
    .head {
      display: grid;
      grid-template-columns: minmax(0, 2fr) repeat(3, minmax(0, 1fr));
      gap: var(--s3);
      margin-bottom: var(--s4);
    }
    p.field {
      line-height: var(--control);
      white-space: nowrap;
    }
    b {
      font-weight: 620;
    }
    .outdated {
      margin-top: var(--s2);
      color: var(--warn);
    }
    .anew {
      margin: var(--s2) 0 0 -8px;
    }
    .empty {
      flex: 1;
      align-content: center;
    }
  `,
})
export class ReceiptEditor {
  private readonly notices = inject(Notices);
  private readonly paper = inject(PaperService);
  private readonly records = inject(Records);
  private readonly router = inject(Router);
  private readonly route = inject(ActivatedRoute).snapshot;
  protected readonly params = this.route.params as {
    editPaymentId?: string;
    editReceiptId?: string;
  };

  protected readonly asked: AskedDossier = new AskedDossier(() => {
    const { editPaymentId, editReceiptId } = this.params;
    const payment = editPaymentId ?? this.stored()?.uniqueKeyFKPayment;
    return {
      records: [
        ...(editReceiptId ? [['receipt', editReceiptId] as const] : []),
        ...(payment ? [['payment', payment] as const] : []),
      ],
      party: this.office().accountOfClient(this.payment()?.uniqueKeyClient)?.uniqueKeyOfAccount,
      numbers: { receipt: 1 },
    };
  });
  private readonly office = computed(() => new Office(this.asked.books()));
  private readonly newKey = generateUUID('ReceiptEntity');
  /** A payment has one receipt: whoever writes another one changes it. */
  protected readonly stored = computed(() => {
    const { editPaymentId, editReceiptId } = this.params;
    return this.office().row('receipt', editReceiptId) ?? this.office().naming('receipt', editPaymentId ?? '')[0];
  });
  protected readonly payment = computed(() =>
    this.office().row('payment', this.params.editPaymentId ?? this.stored()?.uniqueKeyFKPayment),
  );

  protected readonly day = computed(() => this.paper.spoken().day(this.payment()!.dateOfPayment));

  /** Only what the user has written; the rest follows the payment. */
  private readonly written = signal<{ name?: string; number?: string | null; text?: string }>({});
  protected readonly words = signal<PaperWords | null>(null);
  private readonly payer = computed(() =>
    this.words() ? payerName(this.payment(), this.office(), this.words()!) : '',
  );
  protected readonly name = computed(() => {
    const stored = this.stored();
    return this.written().name ?? (stored ? namedPayer(stored, this.payer()) : this.payer());
  });
  protected readonly number = computed(
    () => this.written().number ?? this.stored()?.receiptNo ?? this.asked.dossier().numbers['receipt']?.[0] ?? '',
  );
  /** What it says about the payment as it stands now. */
  protected readonly fresh = computed(() => {
    const [payment, words] = [this.payment(), this.words()];
    return payment && words ? receiptLetter(payment, this.office(), words) : '';
  });
  protected readonly text = computed(() => {
    const stored = this.stored();
    return this.written().text ?? (stored && isInOwnWords(stored) ? stored.description : this.fresh());
  });
  protected readonly isOther = computed(() => this.text() !== this.fresh());
  protected readonly isOutdated = computed(() => {
    const { total, proposal = this.fresh() } = this.stored() ?? {};
    return total !== undefined && (total !== this.payment()!.amount || proposal !== this.fresh());
  });

  protected readonly entries = inject(UnsavedEntries).watch(() => !!Object.keys(this.written()).length);

  private isLeft = false;

  constructor() {
    void this.paper.words().then((words) => this.words.set(words));
    inject(DestroyRef).onDestroy(() => this.tellUnwritten());
  }

  protected change(changes: { name?: string; number?: string | null; text?: string }): void {
    this.written.update((written) => ({ ...written, ...changes }));
  }

  /** Who goes on to something else may think that the receipt, written already, is stored. */
  private tellUnwritten(): void {
    if (!this.fresh() || this.stored() || this.isLeft || this.entries.isDone || this.entries.isUnsaved()) return;
    const { uniqueKeyPayment, paymentNo: number } = this.payment()!;
    const address = `/payments/1/${uniqueKeyPayment}/add-receipt`;
    const of = { number, name: this.name() };
    this.notices.info('RECEIPT_NOT_SAVED', true, of, [{ address, titleKey: 'WRITE_A_RECEIPT' }]);
  }

  protected leave(): Promise<boolean> {
    this.isLeft = true;
    const list = this.params.editPaymentId ? '/payments/1' : '/receipts';
    return this.router.navigateByUrl(recordBehind(this.route) ?? list);
  }

  protected async remove(): Promise<void> {
    const keys = [this.stored()!.uniqueKeyReceipt];
    const isStillHere = sameScreen(this.router);
    const isGone = await this.records.deleteOnDemand(['receipt'], keys, receiptLeftBehind);
    if (isGone && isStillHere()) await this.leave();
  }

  protected submit(): void {
    void this.entries.save(() => this.store());
  }

  private async store(): Promise<boolean | void> {
    const stored = this.stored();
    const saved = await this.records.save('receipt', {
      key: stored?.uniqueKeyReceipt ?? this.newKey,
      number: this.written().number ?? stored?.receiptNo ?? null,
      payment: this.payment()!.uniqueKeyPayment,
      clientName: this.name().trim(),
      payer: this.payer().trim(),
      description: this.text(),
      proposal: this.fresh(),
    });
    if (saved.status !== 200) return this.notices.error(saved.refusal ?? 'SOMETHING_WENT_WRONG', true, saved.of);
    const [{ uniqueKeyReceipt, receiptNo: name }] = saved.data['receiptList'];
    this.notices.success('SAVED_NAMED', true, { name });
    // Who has chosen another screen meanwhile is on the way there.
    if (!this.router.currentNavigation()) {
      void this.leave().then((isLeft) => {
        if (isLeft) void this.paper.previewReceipt(uniqueKeyReceipt);
      });
    }
    return true;
  }
}
