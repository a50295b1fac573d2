import { Component, computed, input } from '@angular/core';
import { paperColours } from './paper-colours.ts';
import type { Sheet } from './sheet.ts';

/** A sheet on the screen, page by page as the printer will break it. */
@Component({
  selector: 'app-paper',
  host: { '[class.wide]': 'sheet().isWide', '[class.roll]': 'sheet().roll' },
  template: ` <div class="paper {{ sheet().look }}" [style]="colours()" [innerHTML]="sheet().body.html"></div> `,
  styles: `
    /* Columns of a page's height, one below the other: the browser breaks them as it breaks pages. */
    :host {
      display: block;
      width: 794px;
      min-height: 1123px;
      padding: 56px 48px;
      column-width: 698px;
      column-height: 1011px;
      column-wrap: wrap;
      column-fill: auto;
      row-gap: 132px;
      background: repeating-linear-gradient(var(--sheet) 0 1123px, transparent 1123px 1143px);
    }
    :host(.wide) {
      width: 1123px;
      min-height: 794px;
      column-width: 1027px;
      column-height: 682px;
      background: repeating-linear-gradient(var(--sheet) 0 794px, transparent 794px 814px);
    }
    /* A roll has no pages. */
    :host(.roll) {
      width: max-content;
      min-height: 0;
      padding: 0 4mm;
      column-width: auto;
      column-height: auto;
      background: var(--sheet);
    }
  `,
})
export class PaperView {
  readonly sheet = input.required<Sheet>();
  protected readonly colours = computed(() => paperColours(this.sheet().colour));
}
