import { Component, computed, inject, input, output } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { customFieldsOf, type DocumentLine } from '../../../../../books/records/documents/document-form.ts';
import { Icon } from '../../../core/look/icon.ts';
import { isMarkingText } from '../../../core/look/marking-text.ts';
import { OpenDocument } from '../open-document.ts';
import type { LineFigure } from './line-dialog.ts';

/** A line that stands. Two hundred of them are not looked through with each key of the next one. */
@Component({
  selector: 'tr[appWrittenLine]',
  imports: [Icon, TranslocoPipe],
  templateUrl: './written-line.html',
  styleUrl: './written-line.css',
  host: { '[class.editable]': '!open.isLocked()', '(click)': 'press($event)' },
})
export class WrittenLine {
  readonly appWrittenLine = input.required<DocumentLine>();
  /** With the figure that was clicked, where it was one. */
  readonly edit = output<LineFigure | undefined>();
  readonly remove = output<void>();

  protected readonly open = inject(OpenDocument);
  /** Whether its lines are goods, and not amounts on accounts. */
  protected readonly isGoods = !this.open.kind.lineAccounts;
  protected readonly hasDiscount = computed(() => !!this.open.form().discountOnFlag);
  /** What was entered in the organisation's own fields. */
  protected readonly extras = computed(() =>
    customFieldsOf(this.appWrittenLine().listItemCustomField)
      .map(({ key, value }) => `${key}: ${value}`)
      .join(', '),
  );

  /** A click on the line does what its pencil does. */
  protected press(event: MouseEvent): void {
    const cell = (event.target as Element).closest<HTMLElement>('td:not(.acts)');
    if (!cell || this.open.isLocked() || isMarkingText(event)) return;
    this.edit.emit(cell.dataset['figure'] as LineFigure | undefined);
  }
}
