import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import type { FormatNameSettings, Series } from '../../../../books/core/settings/numbering.ts';
import { Books } from '../../core/books/books.ts';
import { FormDialog } from '../../core/look/form-dialog.ts';
import { checkSeries, SeriesFields, withSeries, type SeriesProblem } from '../../forms/series-fields.ts';

export interface SeriesQuestion {
  series: Series;
  prefix: string;
  counter: string;
  isTaxInvoice: boolean;
}

/** Changes one series; answers the changed numbering, which its page stores. */
@Component({
  selector: 'app-series-dialog',
  imports: [FormDialog, SeriesFields, TranslocoPipe],
  template: `
    <app-form-dialog
      [heading]="question.heading"
      [saveText]="'DONE' | transloco"
      [problem]="problem()?.key ?? null"
      [problemOf]="problem()?.of"
      (save)="submit()"
    >
      <app-series-fields
        needsPrefix
        [series]="question.series"
        [isTaxInvoice]="question.isTaxInvoice"
        [(prefix)]="prefix"
        [(counter)]="counter"
      />
    </app-form-dialog>
  `,
})
export class SeriesDialog {
  protected readonly question = inject<SeriesQuestion & { heading: string }>(MAT_DIALOG_DATA);
  protected readonly dialog = inject<MatDialogRef<unknown, FormatNameSettings>>(MatDialogRef);
  private readonly books = inject(Books);

  protected readonly prefix = signal(this.question.prefix);
  protected readonly counter = signal(this.question.counter);
  protected readonly problem = signal<SeriesProblem | null>(null);

  protected async submit(): Promise<void> {
    const { series, isTaxInvoice, prefix, counter } = this.question;
    if (this.prefix() === prefix && this.counter() === counter) return this.dialog.close();
    if (!this.prefix().trim()) return this.problem.set({ key: 'PLZ_ENTER_REFIX' });
    const chosen = await checkSeries(series, this.prefix(), this.counter(), isTaxInvoice, this.books);
    if ('key' in chosen) this.problem.set(chosen);
    else this.dialog.close(withSeries(series, chosen));
  }
}
