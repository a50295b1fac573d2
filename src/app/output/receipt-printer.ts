import { inject, Injectable, signal } from '@angular/core';
import type { PrintedReceipt } from '../../../protocol/shell.ts';
import { LocalCache } from '../core/caches.ts';
import { DesktopBridgeService } from '../core/services/desktop-bridge.ts';

const kept = 'receipt-printer';

/** The printer of this computer that prints receipts; without one of its own it is the usual printer. */
@Injectable({ providedIn: 'root' })
export class ReceiptPrinter {
  private readonly shell = inject(DesktopBridgeService);
  readonly name = signal(LocalCache.getLocalCache(kept) ?? '');

  choose(name: string): void {
    this.name.set(name);
    if (name) LocalCache.setLocalCache(kept, name);
    else LocalCache.destroyLocalCache(kept);
  }

  /** Those that this computer tells of. */
  known = async (): Promise<readonly string[]> => (await this.shell.sendMessage('printers', undefined)) ?? [];

  /** Prints without a question, where a printer can. */
  print = async (htmlContent: string, width: 58 | 80): Promise<PrintedReceipt> =>
    (await this.shell.sendMessage('thermal-print', {
      htmlContent,
      templateData: { thermalPrintSettings: width === 58 ? 2 : 3, printer: this.name() },
    })) ?? { state: 'none', printer: '' };
}
