import { Component, computed, DestroyRef, ElementRef, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { thisDay } from '../../../core/today.ts';
import { AskedSlice } from '../../../lists/asked-slice.ts';
import { Questions } from '../../../lists/questions.ts';
import { documentColumns, type DocumentRow } from '../../../../../books/lists/invoices.ts';
import { everything } from '../../../../../books/lists/prepared-list.ts';
import { cellText, tagTones } from '../../../../../books/core/tables/table.ts';
import { placeOf } from '../../document-screen.ts';
import { OpenDocument } from '../open-document.ts';

const most = 20;
/** In pixels, as the styles below make them. */
const [titleHeight, rowHeight] = [20, 48];

/**
 * What was written or changed today, to look something up without leaving for the list: as much of it as there is room
 * for, so that nobody has to scroll because of it.
 */
@Component({
  selector: 'app-todays-documents',
  imports: [RouterLink, TranslocoPipe],
  template: `
    @if (shown().length) {
      <h2>{{ 'CHANGED_TODAY' | transloco }}</h2>
      @for (row of shown(); track row.key) {
        <!-- The keys find them in the list: on the way to saving there is always the same number of steps. -->
        <a [routerLink]="placeOf(open.kind.places.view, row.key)" tabindex="-1">
          <span class="cut">{{ row.about ?? row.partyName }}</span>
          <span>{{ amountOf(row) }}</span>
          <small>{{ row.number }}</small>
          @if (row.tag; as tag) {
            <small [class]="tones[tag]">{{ tag | transloco }}</small>
          }
        </a>
      }
    }
  `,
  styles: `
    :host {
      flex: 1 1 0;
      min-height: 0;
      padding: 0 var(--s4);
    }
    h2 {
      margin-bottom: var(--s1);
      color: var(--ink-soft);
      font: 600 var(--text-s) / 16px var(--font);
    }
    a {
      display: grid;
      grid-template-columns: 1fr auto;
      gap: 0 var(--s2);
      height: 48px;
      margin: 0 -8px;
      padding: 6px 8px;
      border-radius: var(--round);
      color: inherit;
      font-weight: 400;
    }
    a:hover {
      background: var(--well);
      text-decoration: none;
    }
    small {
      color: var(--ink-faint);
      font-size: var(--text-s);
      line-height: 16px;
    }
    a > :nth-child(even) {
      text-align: right;
    }
    .good {
      color: var(--good);
    }
    .warn {
      color: var(--warn);
    }
    .bad {
      color: var(--bad);
    }
  `,
})
export class TodaysDocuments {
  protected readonly open = inject(OpenDocument);
  private readonly questions = inject(Questions);
  protected readonly tones = tagTones;
  protected readonly placeOf = placeOf;

  protected amountOf = (row: DocumentRow): string => cellText(row, documentColumns.amount, this.questions.wording());

  private readonly slice = new AskedSlice(
    () => ({ ...everything, part: this.open.kind.returns ? 'returns' : '', modifiedSince: thisDay() }),
    (questions, query) => questions.rows<DocumentRow>({ list: this.open.kind.rows, query, from: 0, to: most }),
  ).slice;
  private readonly room = signal(0);
  protected readonly shown = computed(() => {
    const fitting = Math.max(0, Math.floor((this.room() - titleHeight) / rowHeight));
    return this.slice()?.rows.slice(0, fitting) ?? [];
  });

  constructor() {
    const host: HTMLElement = inject(ElementRef).nativeElement;
    const observer = new ResizeObserver(([{ contentRect }]) => this.room.set(contentRect.height));
    observer.observe(host);
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }
}
