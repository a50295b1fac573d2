/*
 * Turns a table into a workbook file or a printout, with one button for each form. A click marks
 * its form as busy, calls the function that the parent handed in to prepare the whole table,
 * leaves out columns meant for the other form, and then saves or prints. The busy forms drive the
 * loading state of the buttons, and a failure on the way ends in a notice.
 */
import { booleanAttribute, Component, computed, inject, input, signal } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import type { TitledTable } from '../../../books/core/tables/table.ts';
import { Books } from '../core/books/books.ts';
import { Icon } from '../core/look/icon.ts';
import { LoadingBtn } from '../core/look/loading-btn.ts';
import { sameScreen } from '../core/same-screen.ts';
import { saveFile } from '../core/save-file.ts';
import { Notices } from '../core/services/notices.ts';
import { PaperService } from '../output/paper-service.ts';
import { Questions } from './questions.ts';

/**
 * The template draws a button for each entry, and the type of the forms is derived from them: as
 * const keeps their names as literals, where they would otherwise widen to string.
 */
const ways = [
  { form: 'workbook', icon: 'download', textKey: 'EXPORT_EXCEL', ledgerKey: 'LEDGER_AS_WORKBOOK' },
  { form: 'paper', icon: 'picture_as_pdf', textKey: 'PDF', ledgerKey: 'LEDGER_ON_PAPER' },
] as const;
type Form = (typeof ways)[number]['form'];

/** The buttons that take a list, a ledger or a report along: as a workbook, or on paper. */
@Component({
  selector: 'app-take-along',
  imports: [Icon, LoadingBtn, TranslocoPipe],
  template: `
    @for (way of ways; track way.form) {
      @let name = isLedger() ? (way.ledgerKey | transloco) : null;
      <button
        type="button"
        class="btn bare"
        [attr.aria-label]="name"
        [attr.title]="name"
        [loadingBtn]="taking().includes(way.form)"
        [loadingText]="isLedger() ? '' : share()"
        (click)="take(way.form)"
      >
        <app-icon [name]="way.icon" /> {{ name ? '' : (way.textKey | transloco) }}
      </button>
    }
  `,
  styles: ':host { display: contents; }',
})
export class TakeAlong<Row extends object> {
  /** Prepares all of it, also what the screen does not show. */
  readonly whole = input.required<() => Promise<TitledTable<Row>> | TitledTable<Row>>();
  /** Beside other things there is only room for icons. */
  readonly isLedger = input(false, { transform: booleanAttribute });

  private readonly books = inject(Books);
  private readonly questions = inject(Questions);
  private readonly notices = inject(Notices);
  private readonly paper = inject(PaperService);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);
  protected readonly ways = ways;
  /** The forms in which it is being written. */
  protected readonly taking = signal<readonly Form[]>([]);

  /** How far a whole report is. */
  protected readonly share = computed(() =>
    this.books.reporting() ? `${Math.floor(this.books.reporting() * 100)} %` : '',
  );

  /** A long list takes its time. Nothing is written when there is nothing to write. */
  protected async take(form: Form): Promise<void> {
    // Progress starts again at 0, for which the share is an empty text; 0.256 would read 25 %.
    this.books.reporting.set(0);
    this.taking.update((forms) => [...forms, form]);
    // Taken before the first await, because preparing the table may outlast the screen. Only
    // printing asks for it; a workbook is saved either way.
    const isStillHere = sameScreen(this.router);
    try {
      const whole = await this.whole()();
      // A column without onlyIn takes the wanted form as its default and so stays; one with onlyIn
      // 'paper' is missing from a workbook.
      const table = { ...whole, columns: whole.columns.filter(({ onlyIn = form }) => onlyIn === form) };
      if (!table.rows.length) this.notices.remark('NO_DATA_TO_EXPORT', {}, 'error');
      else if (form === 'workbook') await this.saveWorkbook(table);
      else if (isStillHere()) await this.paper.printTable(table, this.questions.wording());
    } catch (error) {
      console.error(error);
      this.notices.error('SOMETHING_WENT_WRONG', true);
    }
    // Standing after the catch, this also runs when something failed or there were no rows, so the
    // button does not stay busy.
    this.taking.update((forms) => forms.filter((other) => other !== form));
  }

  private async saveWorkbook(table: TitledTable<Row>): Promise<void> {
    // Loaded only once a workbook is wanted. If that fails, the error reaches the catch in take,
    // which awaits this method.
    const { workbook } = await import('./workbook.ts');
    const say = (key: string, of?: object): string => this.texts.translate(key, of as never);
    saveFile(await workbook(table, this.questions.wording(), say), `${table.file ?? table.name}.xlsx`);
  }
}
