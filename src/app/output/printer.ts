import { CSP_NONCE, DOCUMENT, inject, Injectable } from '@angular/core';
import type { PrintedReceipt } from '../../../protocol/shell.ts';
import { downloadPDF, previewPDF } from '../core/save-file.ts';
import { DesktopBridgeService } from '../core/services/desktop-bridge.ts';
import { Notices } from '../core/services/notices.ts';
import { exportName } from './file-name.ts';
import { markup } from './markup.ts';
import { ReceiptPrinter } from './receipt-printer.ts';
import { sheetPage } from './sheet-page.ts';
import type { Sheet } from './sheet.ts';

/** A roll has a width but no height: the page is as long as its text. */
function fitTo(width: number, page: Document): void {
  const height = Math.ceil((page.body.getBoundingClientRect().height / 96) * 25.4) + 1;
  page.querySelector('style')!.textContent += `@page { size: ${width}mm ${height}mm; margin: 0 }`;
}

/** Brings sheets to paper and into PDF files. */
@Injectable({ providedIn: 'root' })
export class Printer {
  private readonly shell = inject(DesktopBridgeService);
  private readonly receiptPrinter = inject(ReceiptPrinter);
  private readonly notices = inject(Notices);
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
      if (sheet.roll) fitTo(sheet.roll, frame.contentDocument!);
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

  /** A receipt comes without a question. Where no printer can do that, there is the print dialog. */
  async printReceipt(sheet: Sheet): Promise<PrintedReceipt> {
    const links = this.styles().map((address) => markup`<link rel="stylesheet" href="${address}">`);
    const { html } = markup`${links}<main class="paper ${sheet.look}">${sheet.body}</main>`;
    const printed = await this.receiptPrinter.print(html, sheet.roll!);
    if (printed.state === 'none') await this.print(sheet);
    return printed;
  }

  private pageOf = (sheet: Sheet): string => sheetPage(sheet, { styles: this.styles(), nonce: this.nonce });

  private styles(): string[] {
    const links = this.window.querySelectorAll<HTMLLinkElement>('link[rel=stylesheet]');
    // The shell shows the page under another address.
    return [...links].map((link) => new URL(link.href).pathname);
  }
}
