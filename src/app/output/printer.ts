import { CSP_NONCE, DOCUMENT, inject, Injectable } from '@angular/core';
import { downloadPDF, previewPDF } from '../core/save-file.ts';
import { DesktopBridgeService } from '../core/services/desktop-bridge.ts';
import { NotificationService } from '../core/services/notification.ts';
import { exportName } from './file-name.ts';
import { sheetPage } from './sheet-page.ts';
import type { Sheet } from './sheet.ts';

/** Brings sheets to paper and into PDF files. */
@Injectable({ providedIn: 'root' })
export class Printer {
  private readonly shell = inject(DesktopBridgeService);
  private readonly notices = inject(NotificationService);
  private readonly window = inject(DOCUMENT);
  private readonly nonce = inject(CSP_NONCE) ?? '';
  /** Pressed twice, a PDF is made once. */
  private readonly wishes = new Set<string>();

  /** Opens the print dialog once the page is complete. */
  async print(sheet: Sheet): Promise<void> {
    const frame = this.window.createElement('iframe');
    frame.className = 'unseen';
    frame.srcdoc = this.pageOf(sheet);
    const isLoaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
    const { title } = this.window;
    this.window.body.append(frame);
    try {
      await isLoaded;
      await frame.contentDocument!.fonts.ready;
      // The dialog proposes it as the name of a file.
      this.window.title = exportName(sheet.file);
      frame.contentWindow!.print();
    } finally {
      this.window.title = title;
      frame.remove();
    }
  }

  /** Opens the PDF, and on demand saves it, too. Where no shell can make one, there is the print dialog. */
  async openPdf(sheet: Sheet, isSaved: boolean): Promise<void> {
    const name = exportName(sheet.file);
    const wish = `${name} ${isSaved}`;
    if (this.wishes.has(wish)) return;
    const made = this.shell.sendMessage('page-to-pdf', { html: this.pageOf(sheet) });
    this.wishes.add(wish);
    const pdf = await this.notices.during('PREPARING_PDF', made).finally(() => this.wishes.delete(wish));
    if (!pdf) return this.print(sheet);
    const isOpen = previewPDF(pdf);
    if (isSaved || !isOpen) downloadPDF(pdf, name);
  }

  private pageOf(sheet: Sheet): string {
    const links = this.window.querySelectorAll<HTMLLinkElement>('link[rel=stylesheet]');
    return sheetPage(sheet, { styles: [...links].map((link) => link.href), nonce: this.nonce });
  }
}
