import { DestroyRef, effect, inject, Injectable, signal } from '@angular/core';
import { Books } from '../../../core/books/books.ts';
import { DesktopBridgeService } from '../../../core/services/desktop-bridge.ts';

/** The pictures of all products, as this device has them, by the products' keys. */
@Injectable()
export class ProductImages {
  private readonly books = inject(Books);
  private readonly bridge = inject(DesktopBridgeService);
  private readonly paths = signal<ReadonlyMap<string, string>>(new Map());

  constructor() {
    const stop = this.bridge.onShellMessage('product-images-data-for-form', (pictures) => {
      this.paths.set(new Map(pictures.filter(({ path }) => path).map(({ productName, path }) => [productName, path])));
    });
    inject(DestroyRef).onDestroy(stop);
    effect(() => {
      // A picture comes and goes with a change of its product.
      this.books.rows('product');
      void this.bridge.sendMessage('get-all-product-images-data-for-form', { orgId: String(this.books.orgId) });
    });
  }

  /** Nothing for a product without one. */
  of = (product: string): string | undefined => this.paths().get(product);
}
