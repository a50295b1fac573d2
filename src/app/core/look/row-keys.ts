import { Directive, ElementRef, inject } from '@angular/core';
import { pressedKeys } from '../pressed-keys.ts';
import { goOn, tabStops } from './tab-stops.ts';
import { isMarkingText } from './marking-text.ts';

const fields = ':is(input, button):not(:disabled)';

/**
 * Up and down through the rows of a table that is filled in, each time to the same column where there is one to go to.
 * Tab does the same in a cell marked `data-tab="down"`: what stands beside it is agreed already, and the next figure is not
 * meant for that. Rows that can be ticked are, by a click on what they say.
 */
@Directive({ selector: 'table[rowKeys]', host: { '(keydown)': 'press($event)', '(click)': 'tick($event)' } })
export class RowKeys {
  private readonly table: HTMLTableElement = inject(ElementRef).nativeElement;

  protected press(event: KeyboardEvent): void {
    const field = event.target as HTMLElement;
    const cell = field.closest('td');
    const tab = cell?.dataset['tab'] === 'down' ? { Tab: 1, 'Shift+Tab': -1 }[pressedKeys(event)] : undefined;
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key] ?? tab;
    // These have a use of their own for the arrows.
    const isOwn = event.defaultPrevented || event.altKey || field.matches('select, textarea, [type=radio]');
    if (!step || !cell || isOwn) return;
    const rows = [...this.table.querySelectorAll<HTMLTableRowElement>('tbody > tr')];
    const place = rows.indexOf(cell.parentElement as HTMLTableRowElement);
    const ahead = step > 0 ? rows.slice(place + 1) : rows.slice(0, place).reverse();
    const inColumn = ahead.map(({ cells }) => cells[cell.cellIndex]?.querySelector<HTMLElement>(fields));
    const next = inColumn.find(Boolean) ?? ahead.map((row) => row.querySelector<HTMLElement>(fields)).find(Boolean);
    if (next) {
      event.preventDefault();
      next.focus();
    } else if (tab === 1) {
      // What stands beside the last one was not meant, either.
      event.preventDefault();
      goOn(tabStops(this.table).at(-1)!, false);
    }
  }

  /** What was entered in a row does not go with a click beside it: that leads there. */
  protected tick(event: MouseEvent): void {
    const row = (event.target as Element).closest('td:not(:has(button, .input))')?.parentElement;
    const box = row?.querySelector<HTMLInputElement>(':scope > td:first-child > [type=checkbox]:not(:disabled)');
    if (!box || event.target === box || isMarkingText(event)) return;
    const entered = box.checked && row!.querySelector<HTMLElement>('.input:not(:disabled)');
    (entered || box).focus();
    if (!entered && event.detail < 2) box.click();
  }
}
