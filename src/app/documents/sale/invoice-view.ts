import { ScrollingModule } from '@angular/cdk/scrolling';
import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { dayOfMoment, stampOf, today } from '../../../../books/core/days.ts';
import { Icon } from '../../core/look/icon.ts';
import { searchRows } from '../../../../books/core/search.ts';
import { EventHub } from '../../core/services/events.ts';
import { NotificationService } from '../../core/services/notification.ts';
import { parseSriLankaInvoiceDetails } from '../../../../books/core/sri-lanka-invoice.ts';
import { AskedSlice } from '../../lists/asked-slice.ts';
import { ListDesk } from '../../lists/list-desk.ts';
import type { InvoiceRow } from '../../../../books/lists/invoices.ts';
import { everyRow } from '../../../../books/lists/lists.ts';
import { everything } from '../../../../books/lists/prepared-list.ts';
import { cellText, tagTones } from '../../../../books/lists/table.ts';
import { PaperService } from '../../output/paper-service.ts';
import { PaperWords } from '../../output/paper-words.ts';
import { prepareDocument } from '../../output/prepared-document.ts';
import { printedForm, type StoredDocument } from '../../output/stored-document.ts';
import * as totals from '../../output/totals.ts';
import { Office } from '../../../../books/records/office.ts';
import { isReturned } from '../../../../books/records/returned-lines.ts';
import { AskedDossier } from '../../forms/asked-dossier.ts';
import { RecordDesk } from '../../forms/services/record-desk.ts';

/** Where every save ends: today's invoices, and the one that was saved in full. */
@Component({
  selector: 'app-view-today-sale',
  imports: [Icon, RouterLink, ScrollingModule, TranslocoPipe],
  templateUrl: './invoice-view.html',
  styleUrl: './invoice-view.css',
})
export class ViewTodaySaleComponent {
  readonly saleInvoiceId = input.required<string>();

  private readonly desk = inject(ListDesk);
  private readonly texts = inject(TranslocoService);
  private readonly paper = inject(PaperService);
  private readonly records = inject(RecordDesk);
  private readonly notices = inject(NotificationService);
  private readonly router = inject(Router);

  protected readonly active = linkedSignal(() => this.saleInvoiceId());
  private readonly dossier = new AskedDossier(() => ({
    records: [
      ['sale', this.active()],
      ['saleReturn', this.active()],
    ],
  }));
  protected readonly office = computed(() => new Office(this.dossier.books()));
  protected readonly term = signal('');
  protected readonly tones = tagTones;

  protected readonly asked = new AskedSlice<InvoiceRow>(() => ({
    list: 'sales',
    query: { ...everything, modifiedOn: today() },
    from: 0,
    to: everyRow,
  }));
  protected readonly rows = computed(() => this.asked.slice()?.rows);
  protected readonly found = computed(() => [...searchRows(this.rows(), this.term(), ['partyName'])]);
  protected readonly row = computed(() => this.rows()?.find(({ key }) => key === this.active()));

  protected readonly words = computed(() => {
    const { language } = this.desk.wording();
    return new PaperWords(this.office().settings, language, (key) => this.texts.translate(key, {}, language));
  });
  private readonly stored = computed<StoredDocument>(() => ({
    key: this.active(),
    exportType: this.dossier.books().row('saleReturn', this.active()) ? 'SALE_RETURN' : 'INVOICE',
  }));
  /** The document does not wait for the list: it is there as soon as it is saved. */
  protected readonly document = computed(() => {
    const { key } = this.stored();
    const books = this.dossier.books();
    const record = books.row('sale', key) ?? books.row('saleReturn', key);
    if (!record || dayOfMoment(record.device_modified_on) !== today()) return null;
    return {
      ...prepareDocument(printedForm(this.stored(), books), books),
      goodsAccount: this.office().account(record.uniqueKeyFKSaleAccountKey ?? record.uniqueKeyFKSaleReturnAccountKey),
      supply: parseSriLankaInvoiceDetails(record.sriLankaInvoiceDetails),
      isFromPOSMode: !!record.isFromPOSMode,
    };
  });
  protected readonly isEditable = computed(
    () => this.stored().exportType === 'INVOICE' && !this.document()?.isFromPOSMode,
  );
  protected readonly hasLineTaxes = computed(() =>
    this.document()?.lines.some(({ addedTaxes, includedTaxes }) => addedTaxes.length + includedTaxes.length),
  );
  /** What is known of the document beside its lines; what was left empty is left out. */
  protected readonly facts = computed(() => {
    const [document, words] = [this.document(), this.words()];
    if (!document) return [];
    const { fieldVisibility } = this.office().settings;
    const day = (stamp: number | null) => (stamp ? words.day(stamp) : '');
    const purchaseOrder = [document.poNumber, day(document.poDate)].filter(Boolean).join(', ');
    const { dateOfSupply, additionalInfo } = document.supply;
    return [
      { label: words.text('DATE'), text: day(document.date) },
      { label: words.label('dueDate'), text: day(document.dueDate) },
      { label: words.label('invoiceRefNo'), text: document.reference },
      { label: words.text('PO_NUMBER'), text: fieldVisibility.ShowPoNumberDate ? purchaseOrder : '' },
      { label: words.text('ACCOUNT'), text: words.name(document.goodsAccount?.nameOfAccount ?? '') },
      {
        label: words.text('DATE_OF_SUPPLY'),
        text: dateOfSupply && !document.isFromPOSMode ? words.day(stampOf(dateOfSupply)) : '',
      },
      { label: words.text('ADDITIONAL_INFORMATION'), text: additionalInfo },
      ...document.fields.map(({ key, value }) => ({ label: key, text: value })),
    ].filter(({ text }) => text);
  });
  protected readonly sums = computed(() => {
    const document = this.document();
    const parts = [
      totals.subTotal,
      totals.billDiscount,
      totals.includedBillTaxes,
      totals.addedBillTaxes,
      totals.otherCharges,
      totals.roundOff,
      totals.grandTotal,
      totals.payments,
      totals.credits,
      totals.balance,
    ];
    return document ? parts.flatMap((part) => part(document, this.words())) : [];
  });

  constructor() {
    inject(EventHub).emit('hideSidebar', true);
  }

  protected money(row: InvoiceRow, field: 'grandTotal' | 'balance'): string {
    return cellText(row, { field, titleKey: '', kind: 'money' }, this.desk.wording());
  }

  protected day(row: InvoiceRow): string {
    return cellText(row, { field: 'day', titleKey: '', kind: 'day' }, this.desk.wording());
  }

  protected show(action: 'PREVIEW' | 'DOWNLOAD'): void {
    void this.paper.preview(this.stored(), action);
  }

  protected async remove(): Promise<void> {
    if (isReturned('sale', this.active(), this.office())) return this.notices.error('NOTIFICATION_TXT_ONE', true);
    if (await this.records.deleteOnDemand('sale', [this.active()])) void this.router.navigateByUrl('/sales/add');
  }
}
