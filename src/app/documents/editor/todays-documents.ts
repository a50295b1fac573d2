import { Component, inject, resource } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { today } from '../../../../books/core/days.ts';
import { ListDesk } from '../../lists/list-desk.ts';
import type { Slice } from '../../../../books/lists/lists.ts';
import type { InvoiceRow } from '../../../../books/lists/invoices.ts';
import { everything, type Query } from '../../../../books/lists/prepared-list.ts';
import { tagTones } from '../../../../books/lists/table.ts';
import { OpenDocument } from './open-document.ts';

const most = 20;

/** What was written or changed today, to look something up without leaving for the list. */
@Component({
  selector: 'app-todays-documents',
  imports: [RouterLink, TranslocoPipe],
  template: `
    @if (rows.value()?.rows?.length) {
      <h2>{{ 'TODAY' | transloco }}</h2>
      @for (row of rows.value()!.rows; track row.key) {
        <a [routerLink]="open.kind.viewOf(row.key)">
          <span class="cut">{{ row.partyName }}</span>
          <span>{{ open.money(row.grandTotal) }}</span>
          <small>{{ row.number }}</small>
          @if (open.office().linksPayments) {
            <small [class]="tones[row.tag]">{{ row.tag | transloco }}</small>
          }
        </a>
      }
    }
  `,
  styles: `
    :host:has(a) {
      display: block;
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
  private readonly desk = inject(ListDesk);
  protected readonly tones = tagTones;

  protected readonly rows = resource({
    params: () => this.desk.version(),
    loader: () => {
      const query: Query = { ...everything, modifiedOn: today() };
      return this.desk.ask<Slice<InvoiceRow>>('rows', { list: this.open.kind.rows, query, from: 0, to: most });
    },
  });
}
