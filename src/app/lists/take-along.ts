import { inject, Injectable, signal } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import type { TitledTable } from '../../../books/core/table.ts';
import { saveFile } from '../core/save-file.ts';
import { NotificationService } from '../core/services/notification.ts';
import { PaperService } from '../output/paper-service.ts';
import { ListDesk } from './list-desk.ts';

/** Lists and reports to take along: as a workbook, or on paper. */
@Injectable()
export class TakeAlong {
  private readonly desk = inject(ListDesk);
  private readonly notices = inject(NotificationService);
  private readonly paper = inject(PaperService);
  private readonly texts = inject(TranslocoService);

  /** The form in which a table is being written. */
  readonly taking = signal<'workbook' | 'paper' | null>(null);

  /** A long list takes its time. Nothing is written when there is nothing to write. */
  async take<Row extends object>(
    form: 'workbook' | 'paper',
    prepare: () => Promise<TitledTable<Row>> | TitledTable<Row>,
  ): Promise<void> {
    this.taking.set(form);
    try {
      const table = await prepare();
      if (!table.rows.length) this.notices.error('NO_DATA_TO_EXPORT', true);
      else if (form === 'paper') await this.paper.printTable(table, this.desk.wording());
      else await this.saveWorkbook(table);
    } catch (error) {
      console.error(error);
      this.notices.error('SOMETHING_WENT_WRONG', true);
    }
    this.taking.set(null);
  }

  private async saveWorkbook<Row extends object>(table: TitledTable<Row>): Promise<void> {
    const { workbook } = await import('./workbook.ts');
    const say = (key: string, of?: object): string => this.texts.translate(key, of as never);
    saveFile(await workbook(table, this.desk.wording(), say), `${table.name}.xlsx`);
  }
}
