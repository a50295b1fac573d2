import {
  afterNextRender,
  ChangeDetectorRef,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  input,
  signal,
} from '@angular/core';
import { PaperView } from './paper-view.ts';
import type { Listing, Sheet } from './sheet.ts';

/** So many rows are laid out at once: some pages full. */
const portion = 150;

type Leaf = Pick<Sheet, 'name' | 'file' | 'look' | 'isWide' | 'colour' | 'body'>;

/** A list of thousands of rows as it will be on paper: some pages after the others, and the window answers between. */
@Component({
  selector: 'app-long-paper',
  imports: [PaperView],
  template: `
    @for (leaf of leaves(); track leaf) {
      <app-paper [sheet]="leaf" />
    }
  `,
  styles: `
    :host {
      display: grid;
      justify-content: center;
      gap: 20px;
    }
  `,
})
export class LongPaper {
  readonly sheet = input.required<Sheet & { listing: Listing }>();
  protected readonly leaves = signal<readonly Leaf[]>([]);
  private readonly host: HTMLElement = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly view = inject(ChangeDetectorRef);
  private isGone = false;

  constructor() {
    inject(DestroyRef).onDestroy(() => (this.isGone = true));
    afterNextRender(() => void this.draw());
  }

  private async draw(): Promise<void> {
    const { listing } = this.sheet();
    const widths = await this.widths();
    for (let from = 0; from < listing.count && !this.isGone;) {
      const to = Math.min(from + portion, listing.count);
      const paper = this.add(listing.part(from, to));
      const table = paper.querySelector('table')!;
      table.style.tableLayout = 'fixed';
      for (const [place, cell] of this.headings(table).entries()) cell.style.width = `${widths[place]}px`;
      from += to < listing.count ? this.fillPages(paper) : portion;
      // It is drawn, and whatever was pressed meanwhile is answered.
      await new Promise((resolve) => setTimeout(resolve));
    }
  }

  /** Every part has the columns of the whole. */
  private async widths(): Promise<number[]> {
    const cells = this.headings(this.add(this.sheet().listing.widest).querySelector('table')!);
    // Its letters may be on their way.
    await document.fonts.ready;
    const widths = cells.map((cell) => cell.offsetWidth);
    this.leaves.set([]);
    return widths;
  }

  private headings = (table: HTMLTableElement): HTMLElement[] => [
    ...table.tHead!.rows[table.tHead!.rows.length - 1].cells,
  ];

  private add(body: Leaf['body']): HTMLElement {
    const { name, file, look, isWide, colour } = this.sheet();
    this.leaves.update((leaves) => [...leaves, { name, file, look, isWide, colour, body }]);
    this.view.detectChanges();
    return this.host.lastElementChild as HTMLElement;
  }

  /** What stands on the last page goes on the next one with the rows after it. Answers how many stay. */
  private fillPages(paper: HTMLElement): number {
    const rows = [...paper.querySelectorAll<HTMLElement>('tbody tr')];
    const tops = rows.map((row) => row.getBoundingClientRect().top);
    const { top: start, height } = paper.getBoundingClientRect();
    // The dialog may still be growing.
    const pageHeight = ((this.sheet().isWide ? 814 : 1143) * height) / paper.offsetHeight;
    const pageOf = (top: number) => Math.floor((top - start) / pageHeight);
    const last = pageOf(tops.at(-1)!);
    const stay = last ? tops.findIndex((top) => pageOf(top) === last) : rows.length;
    for (const row of rows.slice(stay)) row.remove();
    return stay;
  }
}
