import { afterNextRender, Component, computed, ElementRef, inject, viewChild } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { entityOfStore } from '../../../../protocol/entities.ts';
import { isWalkIn } from '../../../../books/core/accounts/default-accounts.ts';
import type { ReturnKindName } from '../../../../books/records/documents/document-kinds.ts';
import { Icon } from '../../core/look/icon.ts';
import { isPressedFor } from '../../core/pressed-keys.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { PageTitle } from '../../core/services/page-title.ts';
import { Scanner } from '../../core/services/scanner.ts';
import { Lookups } from '../../forms/lookups.ts';
import { PageFoot } from '../../forms/page-foot.ts';
import { OpenReturns } from '../../forms/payments/open-returns.ts';
import { Payable } from '../../forms/payments/payable.ts';
import { Settling } from '../../forms/payments/settling.ts';
import { paymentsBehind, recordBehind, stockBehind } from '../../forms/payments-behind.ts';
import { RecordNumber } from '../../forms/record-number.ts';
import { UnsavedEntries } from '../../forms/unsaved-entries.ts';
import { placeOf } from '../document-screen.ts';
import { LastTab } from '../last-tab.ts';
import { takeMenusPlace } from '../menus-place.ts';
import { DocumentSaving } from './document-saving.ts';
import { DocumentHead } from './head/document-head.ts';
import { DocumentLines } from './lines/document-lines.ts';
import { LineQuestions } from './lines/line-questions.ts';
import { DocumentNotes } from './head/document-notes.ts';
import { DocumentTotals } from './totals/document-totals.ts';
import { OpenDocument } from './open-document.ts';
import type { Place } from './problems.ts';
import { PaymentsPanel } from '../../forms/payments/payments-panel.ts';
import { ReturnedLines } from './returns/returned-lines.ts';
import { SetOffs } from './returns/set-offs.ts';
import { TodaysDocuments } from './head/todays-documents.ts';

/**
 * The screen on which documents are written: the document on the left, what it comes to on the right, saving always
 * in reach. What differs from kind to kind comes from its `DocumentScreen`.
 */
@Component({
  selector: 'app-document-editor',
  providers: [OpenDocument, { provide: Payable, useExisting: OpenDocument }],
  imports: [
    DocumentHead,
    DocumentLines,
    DocumentNotes,
    DocumentTotals,
    Icon,
    OpenReturns,
    PageFoot,
    PaymentsPanel,
    RecordNumber,
    ReturnedLines,
    SetOffs,
    TodaysDocuments,
    TranslocoPipe,
  ],
  templateUrl: './document-editor.html',
  styleUrl: '../../forms/editor-page.css',
  host: { '(document:keydown.alt.tab)': 'press($event)', '(keydown)': 'writeOn($event)' },
})
export class DocumentEditor {
  protected readonly open = inject(OpenDocument);
  private readonly dialogs = inject(Dialogs);
  private readonly lastTab = inject(LastTab);
  private readonly lookups = inject(Lookups);
  private readonly saving = inject(DocumentSaving);
  private readonly notices = inject(Notices);
  private readonly questions = inject(LineQuestions);
  private readonly settling = inject(Settling);
  private readonly title = inject(PageTitle);
  private readonly router = inject(Router);
  private readonly route = inject(ActivatedRoute).snapshot;
  /** Where the user came from and goes back to, when that is not the document's own list. */
  private readonly from: string | undefined =
    paymentsBehind(this.route) ?? stockBehind(this.route) ?? recordBehind(this.route) ?? this.route.data['from'];

  private readonly head = viewChild(DocumentHead);
  protected readonly lines = viewChild<DocumentLines | ReturnedLines>('goods');
  private readonly notes = viewChild(DocumentNotes);
  private readonly totals = viewChild(DocumentTotals);
  private readonly payments = viewChild(PaymentsPanel);
  private readonly foot = viewChild.required(PageFoot);
  /** What a save leaves open. */
  protected readonly due = computed(() => (this.payments() ?? this.open).settlement().balance);

  private readonly entries = inject(UnsavedEntries).watch(
    () => this.open.isTouched() || this.open.isWanted() || this.open.isLineBegun(),
  );
  protected readonly isSaving = this.entries.isSaving;

  constructor() {
    const { title } = this.open.kind;
    this.title.set(`${this.open.isStored ? 'Edit' : 'Create'} ${title} - Quirewell`, [
      { name: 'description', content: title },
    ]);
    takeMenusPlace();
    const { isStored, kind } = this.open;
    const host: HTMLElement = inject(ElementRef).nativeElement;
    if (!kind.lineAccounts && !kind.returns) {
      inject(Scanner).use({
        isCode: (text) => !!this.lookups.productWithCode(text),
        scanned: (code) => this.scan(code),
        // Not while the menu has the focus.
        lead: (event) => isPressedFor(host, event) && this.writeOn(event),
      });
    }
    const { party, lines } = this.open.form();
    const needsParty = !party && !kind.asks.paidFrom;
    // What was made from another document has its goods, and a day that nobody has looked at.
    const needsDay = !isStored && !kind.returns && lines.length > 0;
    afterNextRender(() => {
      if (needsParty) this.head()?.focus();
      else if (needsDay) this.head()?.focus('date');
      else this.lines()?.focus();
    });
  }

  protected get titleKey(): string {
    return this.open.isStored ? this.open.kind.texts.edit : this.open.kind.texts.new;
  }

  /** Enter leads on from the goods. */
  protected leaveLines(): void {
    const payments = this.payments();
    if (payments) payments.lead();
    else this.focusSave();
  }

  protected writeOn(event: KeyboardEvent): void {
    const lines = this.lines();
    const { party, lines: written } = this.open.form();
    const isNameless = !party && !written.length && !this.open.kind.asks.paidFrom && !this.head()?.named().length;
    if (lines instanceof DocumentLines) lines.writeOn(event, isNameless ? this.head() : undefined);
  }

  private scan(code: string): void {
    const product = this.lookups.productWithCode(code);
    const lines = this.lines() as DocumentLines | undefined;
    if (!product) this.notices.warn('NO_SUCH_PRODUCT', true, { code });
    else if (this.isSaving() || !lines?.scan(product)) this.notices.warn('CODE_NOT_ENTERED', true, { code });
  }

  protected focusSave(): void {
    this.foot().focus();
  }

  /** Saves, too, where the system leaves these keys to the window. */
  protected press(event: Event): void {
    if (event.defaultPrevented || this.dialogs.isCovered()) return;
    event.preventDefault();
    this.focusSave();
    this.submit();
  }

  protected leave(): void {
    const list: string = this.route.data['begunAt'] ?? this.open.kind.places.list;
    void this.router.navigateByUrl(this.from ?? this.lastTab.of(list));
  }

  protected async changeTaxes(): Promise<void> {
    const dialog = import('./totals/taxes-dialog.ts').then((file) => file.DocumentTaxesComponent);
    await this.dialogs.open(dialog, { open: this.open }, { width: '520px' }).result;
    this.lines()?.follow();
  }

  /** Returns of this kind are to pay for the document, which has to be stored before. */
  protected submit(returns?: ReturnKindName): void {
    if (!this.open.isMissing)
      void this.entries.save(
        () => this.store(returns),
        () => this.check(this.begun()),
      );
  }

  /** Where a new name is still to be made into something, or a line to be added. */
  private begun(): Place[] {
    const names = [...this.head()!.named(), ...this.notes()!.named()];
    return this.open.isLineBegun() ? [...names, 'lines', 'total'] : names;
  }

  private check(begun?: readonly Place[]): boolean {
    const isComplete = this.open.check(begun);
    if (!isComplete) this.showProblem();
    return isComplete;
  }

  private async store(returns?: ReturnKindName): Promise<boolean | void> {
    if (!(await this.lines()!.finish())) return;
    if (!this.check()) return;
    if (!(await this.questions.mayLack(this.open))) return;
    if (!(await this.maySkipRefund())) return;
    // Until then a payment that is proposed follows the document.
    if (this.payments()?.finish() === false) return;
    const stored = await this.saving.store(this.open);
    if (!stored) return;
    const { names, texts, places, store } = this.open.kind;
    const number: string = stored[names.number];
    const key: string = stored[entityOfStore(store)!.key];
    this.notices.success(texts.saved, true, { number });
    const party = this.open.form().party!;
    if (returns) await this.settling.payWithReturns(returns, { key, number, party }, this.open.office());
    // Who has chosen another screen meanwhile is on the way there.
    if (!this.router.currentNavigation()) void this.router.navigateByUrl(this.from ?? placeOf(places.view, key));
    return true;
  }

  /** Asks about goods that came back without a name and were not refunded: nobody could claim the money later. */
  private async maySkipRefund(): Promise<boolean> {
    if (!this.open.kind.returns || !isWalkIn(this.open.party()) || !(this.due() > 0)) return true;
    const skips = await this.questions.skipsRefund(this.open.money(this.due(), true));
    if (skips === false) this.payments()?.begin();
    return !!skips;
  }

  private showProblem(): void {
    const place = this.open.problem()!.place;
    if (place === 'lines' || place === 'amount') this.lines()!.focus();
    else if (place === 'charges') this.totals()!.focusOpenCharge();
    else if (place !== 'total' && place !== 'goodsAccount') this.head()!.focus(place);
    // The line that was taken along has led on to the next one: nobody would be led to what is wrong.
    else (document.activeElement as HTMLElement | null)?.blur();
  }
}
