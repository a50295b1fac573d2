import { inject, Injectable } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import type { DocumentForm } from '../../../../books/records/documents/document-form.ts';
import type { Savings } from '../../../../books/records/savings.ts';
import type { Row } from '../../../../protocol/rows.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { EarlierPayments } from '../../forms/payments/earlier-payments.ts';
import { Records } from '../../forms/services/records.ts';
import type { OpenDocument } from './open-document.ts';

/** Stores the document that is open, whatever screen it is open on. */
@Injectable({ providedIn: 'root' })
export class DocumentSaving {
  private readonly records = inject(Records);
  private readonly dialogs = inject(Dialogs);
  private readonly earlier = inject(EarlierPayments);
  private readonly notices = inject(Notices);
  private readonly texts = inject(TranslocoService);

  /** Answers the record; null when nothing was stored, and the user knows why. */
  async store(
    open: OpenDocument,
    form: DocumentForm = open.complete(),
    opened: DocumentForm | undefined = open.isStored ? open.start! : undefined,
  ): Promise<Row | null> {
    const { name, store } = open.kind;
    // What was owed is paid at once after all, or owed by somebody else.
    const isOwedNoMore = open.isStored && !!open.start!.party && open.start!.party !== form.party;
    const same = isOwedNoMore ? await this.earlier.sameMoney(store, form.key, !form.party) : [];
    if (!same) return null;
    const withdrawn = same.length ? same : form.withdrawn;
    // At the till the next customer waits, and nobody would see that the payments are gone.
    const save = form.isFromPOSMode ? this.records.save : this.records.saveWritten;
    const saved = await save(
      name as keyof Savings & typeof name,
      { ...form, withdrawn, charges: form.charges.filter(({ amount }) => amount) },
      opened,
    );
    if (saved.status === 200) {
      open.finish();
      return saved.data[`${name}List`][0];
    }
    void this.explain(open, saved.refusal, saved.of);
    return null;
  }

  /** The text says why, and what the user can do. */
  private async explain(open: OpenDocument, reason = open.kind.texts.failed, of?: object): Promise<void> {
    if (reason === 'DISK_FULL') return; // It has been said.
    if (reason !== 'SHOW_ERROR_TXT_TWO') return this.notices.error(reason, true, of);
    const withoutWriteOffs = await this.dialogs.confirm({
      title: this.texts.translate('MESSAGE'),
      text: this.texts.translate<string>(reason),
      confirmButtonText: this.texts.translate('DELETE'),
      danger: true,
    });
    if (withoutWriteOffs) open.change({ withoutWriteOffs });
  }
}
