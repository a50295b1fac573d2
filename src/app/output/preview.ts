import { Component, inject } from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { Router } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { keysText } from '../core/keys-text.ts';
import { DialogFrame } from '../core/look/dialog-frame.ts';
import { Icon } from '../core/look/icon.ts';
import type { IconName } from '../core/look/icons.ts';
import { MoreMenu, type Way } from '../core/look/more-menu.ts';
import { pressedKeys } from '../core/pressed-keys.ts';
import { LongPaper } from './long-paper.ts';
import { PaperView } from './paper-view.ts';
import type { Listing, Sheet } from './sheet.ts';

export type PaperAction = 'PRINT' | 'PREVIEW_PDF' | 'DOWNLOAD';

export interface InvoicePreviewData {
  sheet: Sheet;
  /** The name of the sheet, where the window speaks another language than the paper. */
  heading?: string;
  /** Where the document can be changed. */
  editor?: string;
  /** What else can be done with it. */
  ways?: readonly Way[];
  /** Answers, when the action is over, whether it was done. */
  run: (action: PaperAction) => Promise<boolean>;
}

/** More rows than these are drawn in portions. */
const isLong = (sheet: Sheet): sheet is Sheet & { listing: Listing } => (sheet.listing?.count ?? 0) > 200;

/** Shows a sheet as it will be on paper, with all that can be done with it. */
@Component({
  selector: 'app-preview',
  imports: [DialogFrame, Icon, LongPaper, MoreMenu, PaperView, TranslocoPipe],
  templateUrl: './preview.html',
  styleUrl: './preview.css',
})
export class PreviewComponent {
  protected readonly data = inject<InvoicePreviewData>(MAT_DIALOG_DATA);
  protected readonly actions: readonly { name: PaperAction; icon: IconName; letter: string }[] = [
    { name: 'DOWNLOAD', icon: 'download', letter: 'D' },
    { name: 'PREVIEW_PDF', icon: 'picture_as_pdf', letter: 'V' },
    { name: 'PRINT', icon: 'print', letter: 'P' },
  ];
  protected readonly long = isLong(this.data.sheet) ? this.data.sheet : null;
  protected readonly heading = this.data.heading ?? this.data.sheet.name;
  protected readonly next = this.data.ways?.filter(({ isNext }) => isNext) ?? [];
  protected readonly others = this.data.ways?.filter(({ isNext }) => !isNext) ?? [];
  protected readonly keysText = keysText;
  private readonly dialog = inject(MatDialogRef);
  private readonly router = inject(Router);

  constructor() {
    // Also of whoever has clicked beside the paper.
    this.dialog.keydownEvents().subscribe((event) => this.press(event));
  }

  protected async run(action: PaperAction): Promise<void> {
    const isDone = this.data.run(action);
    // A PDF takes its time, and nobody has to wait here for it.
    if (action !== 'PRINT' || (await isDone)) this.dialog.close();
  }

  protected go(way: Way): void {
    this.dialog.close();
    way.run();
  }

  protected edit(): void {
    this.dialog.close();
    void this.router.navigateByUrl(this.data.editor!);
  }

  private press(event: KeyboardEvent): void {
    const way = this.data.ways?.find(({ keys }) => keys === pressedKeys(event));
    if (way) {
      event.preventDefault();
      return this.go(way);
    }
    // Keyboards that write no Latin letters still have the keys where others have them.
    const letter = /^[a-z]$/i.test(event.key) ? event.key.toUpperCase() : event.code.slice(-1);
    const action = this.actions.find((row) => row.letter === letter);
    if (event.key === 'ArrowLeft') this.dialog.close();
    // With Shift they mean something else.
    else if (!(event.ctrlKey || event.metaKey) || event.shiftKey) return;
    else if (action) void this.run(action.name);
    else if (letter === 'E' && this.data.editor) this.edit();
    else return;
    event.preventDefault();
  }
}
