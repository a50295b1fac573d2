import { Directive, ElementRef, inject } from '@angular/core';
import { isLetter, pressedKeys } from '../pressed-keys.ts';
import { farFrom } from './far-steps.ts';
import { nextStop, tabStops } from './tab-stops.ts';
import { isMarkingText } from './marking-text.ts';

const fields = ':is(input, button):not(:disabled)';

/** Whether an arrow has no way left in what is written there. What is wrong is put right first. */
function isAtEnd(field: HTMLElement, isBack: boolean): boolean {
  if (!(field instanceof HTMLInputElement) || field.selectionStart === null) return true;
  if (field.matches('[aria-invalid=true]')) return false;
  const { selectionStart, selectionEnd, value } = field;
  return selectionStart === selectionEnd && selectionEnd === (isBack ? 0 : value.length);
}

/**
 * Up and down through the rows of a table that is filled in, each time to the same column where there is one to go to.
 * Rows that can be ticked are, by a click on what they say. What is typed on a tick or a button goes into the next field,
 * where whoever writes on takes himself to be.
 *
 * In a table marked `data-tab="fields"` Tab leads from one field to the next, either way: a figure is not meant for a tick
 * or a button between them. What it passes is reached from beside it, with the arrows, and from there Tab leads everywhere.
 */
@Directive({ selector: 'table[rowKeys]', host: { '(keydown)': 'press($event)', '(click)': 'tick($event)' } })
export class RowKeys {
  private readonly table: HTMLTableElement = inject(ElementRef).nativeElement;

  protected press(event: KeyboardEvent): void {
    const field = event.target as HTMLElement;
    if (field.matches('button, [type=checkbox]') && isLetter(event)) return this.typeAhead(field, event);
    const cell = field.closest('td');
    // These have a use of their own for the arrows.
    const isOwn = event.defaultPrevented || event.altKey || field.matches('select, textarea, [type=radio]');
    if (!cell || isOwn) return;
    const next = this.beside(field, cell, event) ?? this.inNextRow(cell, event.key);
    if (!next) return;
    event.preventDefault();
    next.focus();
  }

  /** From the field that searches the rows. */
  enter(event: Event): void {
    event.preventDefault();
    this.table.querySelector<HTMLElement>(`tbody ${fields}`)?.focus();
  }

  private typeAhead(from: HTMLElement, event: KeyboardEvent): void {
    const next = nextStop(from, this.inputs(), false);
    // Help is there for everybody, and a letter is none of a figure.
    if (!next || event.key === '?' || (next.inputMode === 'decimal' && /\p{L}/u.test(event.key))) return;
    // It is no shortcut to another screen.
    event.stopPropagation();
    next.focus();
  }

  private inputs = () => tabStops(this.table).filter((stop) => stop.matches('td .input, td .input > input'));

  private beside(field: HTMLElement, cell: HTMLElement, event: KeyboardEvent): HTMLElement | undefined {
    if (this.table.dataset['tab'] !== 'fields') return undefined;
    const keys = pressedKeys(event);
    if (/^(Shift\+)?Tab$/.test(keys)) {
      if (!field.matches('.input')) return undefined;
      return nextStop(field, this.inputs(), keys !== 'Tab');
    }
    const isBack = keys === 'ArrowLeft';
    // Whoever holds one down wants to get to the end of a figure, and no further.
    if ((!isBack && keys !== 'ArrowRight') || event.repeat || !isAtEnd(field, isBack)) return undefined;
    return nextStop(field, [...cell.parentElement!.querySelectorAll<HTMLElement>(fields)], isBack);
  }

  private inNextRow(cell: HTMLTableCellElement, key: string): HTMLElement | undefined {
    const rows = [...this.table.querySelectorAll<HTMLTableRowElement>('tbody > tr')];
    const place = rows.indexOf(cell.parentElement as HTMLTableRowElement);
    const far = () => rows.indexOf(farFrom(rows[place], rows, key)!);
    const steps: Partial<Record<string, () => HTMLTableRowElement[]>> = {
      ArrowDown: () => rows.slice(place + 1),
      ArrowUp: () => rows.slice(0, place).reverse(),
      PageDown: () => rows.slice(place + 1, far() + 1).reverse(),
      PageUp: () => rows.slice(far(), place),
    };
    const ahead = steps[key]?.();
    if (!ahead) return undefined;
    const inColumn = ahead.map(({ cells }) => cells[cell.cellIndex]?.querySelector<HTMLElement>(fields));
    const next = inColumn.find(Boolean) ?? ahead.map((row) => row.querySelector<HTMLElement>(fields)).find(Boolean);
    return next ?? undefined;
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
