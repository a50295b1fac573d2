import { inject, Injectable } from '@angular/core';
import { Router } from '@angular/router';
import type { DocumentRow } from '../../../books/lists/invoices.ts';
import type { RowAction } from '../lists/list-screen.ts';
import { PaperService } from '../output/paper-service.ts';
import type { DocumentPaper } from '../output/paper-kinds.ts';
import { placeOf, type DocumentScreen } from './document-screen.ts';

/** What every list of documents can do with its rows. */
@Injectable({ providedIn: 'root' })
export class DocumentActions {
  private readonly router = inject(Router);
  private readonly paper = inject(PaperService);

  /** `fits` tells the rows that have this editor; `paperOf` the paper of each. */
  of<Row extends DocumentRow>(
    { places, paper }: DocumentScreen,
    fits: (row: Row) => boolean = () => true,
    paperOf: (row: Row) => DocumentPaper = () => paper,
  ): { open: (row: Row) => void; actions: RowAction<Row>[] } {
    const show = (row: Row, action?: Parameters<PaperService['preview']>[1]) =>
      void this.paper.preview({ exportType: paperOf(row), key: row.key }, action);
    const go = (address: string) => void this.router.navigateByUrl(address);
    return {
      open: (row) => show(row),
      actions: [
        { titleKey: 'EDIT', icon: 'edit', keys: 'Ctrl+E', fits, run: ({ key }) => go(placeOf(places.edit, key)) },
        { titleKey: 'PREVIEW_PDF', icon: 'picture_as_pdf', keys: 'Ctrl+V', run: (row) => show(row, 'PREVIEW_PDF') },
        { titleKey: 'PRINT', icon: 'print', keys: 'Ctrl+P', run: (row) => show(row, 'PRINT') },
        { titleKey: 'DOWNLOAD', icon: 'download', keys: 'Ctrl+D', run: (row) => show(row, 'DOWNLOAD') },
        {
          titleKey: 'CREATE_DUPLICATE',
          icon: 'content_copy',
          keys: 'Ctrl+Shift+D',
          fits,
          run: ({ key }) => go(places.new.replace(/add$/, `${key}/add`)),
        },
      ],
    };
  }
}
