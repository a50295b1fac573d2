import { Component, computed, effect, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';
import type { DocumentRow } from '../../../books/lists/invoices.ts';
import type { ListName } from '../../../books/lists/lists.ts';
import { documentKind, isPayable, returnsOf, storesOf } from '../../../books/records/documents/document-kinds.ts';
import { Books } from '../core/books/books.ts';
import { TillMode } from '../forms/services/till-mode.ts';
import { ListFrame } from '../lists/list-frame.ts';
import type { ListScreen } from '../lists/list-screen.ts';
import { DocumentActions } from './document-actions.ts';
import { DOCUMENT_SCREEN } from './document-screen.ts';
import { LastTab } from './last-tab.ts';
import { Returns } from './returns.ts';

/** What accountants want of invoices and bills. */
const fields = ['day', 'number', 'shares', 'costs', 'partyName', 'balance', 'grandTotal', 'notes', 'remarks'] as const;
/** The same of what is only offered or ordered. */
const orderFields = ['day', 'number', 'partyName', 'grandTotal', 'tag', 'notes'] as const;

/** The list of a kind of document, the newest first. */
@Component({
  selector: 'app-document-list',
  imports: [ListFrame],
  template: '<app-list [screen]="screen()" />',
  styles: ':host { display: contents }',
})
export class DocumentList {
  private readonly books = inject(Books);
  private readonly kind = inject(DOCUMENT_SCREEN);
  private readonly actions = inject(DocumentActions).of(this.kind);
  private readonly till = inject(TillMode);
  private readonly params = toSignal(inject(ActivatedRoute).params, { requireSync: true });
  private readonly part = computed(() => Object.values(this.params())[0]);
  private readonly beginning: Partial<ListScreen<ListName, DocumentRow>> =
    inject(ActivatedRoute).snapshot.data['beginning'];

  constructor() {
    const { name, opens, tabs, places } = this.kind;
    if (opens) inject(Returns).waitFor(opens, returnsOf(name)!);
    const lastTab = inject(LastTab);
    effect(() => {
      const tab = tabs?.find(({ address }) => address.endsWith(`/${this.part()}`));
      if (tab) lastTab.keep(places.list, tab.address);
    });
  }

  protected readonly screen = computed<ListScreen<ListName, DocumentRow>>(() => {
    const { name, rows, tabs, texts, places, workbook, file } = this.kind;
    const part = this.part();
    // Of orders some may stand under another tab, and the third has them all.
    const hasOthers = !!tabs && part !== '3' && this.books.standing().begun.includes(documentKind(name).store);
    const hasDueDay = !documentKind(name).asks.paidFrom;
    return {
      ...this.actions,
      list: rows,
      part,
      tabs,
      titleKey: texts.list,
      searchKey: 'SEARCH_DOCUMENTS',
      controls: {
        showDurationList: true,
        showClientList: true,
        showPaymentStatusList: isPayable(name) && hasDueDay,
        showExpensePaymentStatusList: isPayable(name) && !hasDueDay,
      },
      create: { address: this.till.beginningAt(places.new), titleKey: texts.new },
      emptyTitleKey: hasOthers ? 'NOTHING_HERE_NOW' : texts.none,
      emptyTextKey: hasOthers ? 'OTHERS_STAND_UNDER_ALL' : texts.begin,
      deletes: { stores: storesOf(name), refusalKey: texts.stays },
      notesKey: rows,
      ...this.beginning,
      report: {
        titleKey: texts.list,
        name: workbook,
        file,
        fields: isPayable(name) ? fields : orderFields,
        ...this.beginning.report,
      },
    };
  });
}
