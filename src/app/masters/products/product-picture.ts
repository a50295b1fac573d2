import { computed, inject, Injectable, signal } from '@angular/core';
import { DesktopBridgeService } from '../../core/services/desktop-bridge.ts';
import { Installation } from '../../core/services/installation.ts';
import type { ProductForm } from '../../../../books/records/stock/product-records.ts';
import { Books } from '../../core/books/books.ts';
import { textOf } from '../../core/file-text.ts';

/**
 * The picture of the product that is open. The shell keeps it on this device and sends it on when the server can be
 * reached; what it has of a stored product is only shown, and never becomes part of the product by that.
 */
@Injectable()
export class ProductPicture {
  private readonly bridge = inject(DesktopBridgeService);
  private readonly books = inject(Books);

  /** Without a shell there is nobody who would keep it. */
  readonly isOffered = inject(Installation).settings.buildType === 'DESKTOP';
  private readonly kept = signal('');
  /** A picture chosen since (its text and the name of its file), or null when the stored one is to go. */
  private readonly change = signal<{ text: string; name: string } | null | undefined>(undefined);
  readonly isChanged = computed(() => this.change() !== undefined);
  readonly shown = computed(() => {
    const change = this.change();
    return change === undefined ? this.kept() : (change?.text ?? '');
  });

  async begin({ uniqueKeyProduct, imagePath }: ProductForm): Promise<void> {
    this.change.set(undefined);
    this.kept.set('');
    if (!imagePath) return;
    const path = await this.pathOf(uniqueKeyProduct!).catch(() => undefined);
    // The address may be that of a file on another device.
    this.kept.set(path ?? (imagePath.startsWith('http') ? imagePath : ''));
  }

  async take(file: File): Promise<void> {
    this.change.set({ text: await textOf(file), name: file.name });
  }

  remove(): void {
    this.change.set(null);
  }

  /** Carries out what was changed; answers the product's new address, nothing when it keeps the one it has. */
  async store(product: string): Promise<string | undefined> {
    const change = this.change();
    if (change === undefined) return undefined;
    const orgId = String(this.books.orgId);
    if (!change) {
      await this.bridge.sendMessage('delete-image', { fileName: product, orgId, status: 'toDelete' });
      return '';
    }
    const picture = { base64String: change.text, filename: change.name, key: product, orgId };
    await this.bridge.sendMessage('upload-image', { ...picture, status: 'new' });
    return this.pathOf(product);
  }

  private async pathOf(product: string): Promise<string | undefined> {
    const paths = await this.bridge.sendMessage('fetch-images', {
      productName: product,
      orgId: String(this.books.orgId),
    });
    return paths?.[0];
  }
}
