import { inject } from '@angular/core';
import type { Dossier } from '../../../../../protocol/books.ts';
import { dayNumber } from '../../../../../books/core/days/days.ts';
import type { Product } from '../../../../../books/records/record-types.ts';
import { Books } from '../../../core/books/books.ts';
import type { WrittenDocument } from '../written-document.ts';
import { besideLine, shortGoods, type ShortGoods } from './stock.ts';

/** How much there is of what an open document moves, without what it moves itself. */
export class DocumentStock {
  private readonly document: WrittenDocument;
  private readonly known: () => Dossier;
  private readonly books = inject(Books);
  /** How far below nothing somebody has let products go. */
  private readonly agreed = new Map<string, number>();

  constructor(document: WrittenDocument, known: () => Dossier) {
    this.document = document;
    this.known = known;
  }

  /** Without the line; only of products whose stock is tracked: of others there is no end. */
  of(product: Product | undefined, line?: string): number | undefined {
    const inStock = this.isTracked(product) ? this.known().stock[product!.uniqueKeyProduct] : undefined;
    return inStock === undefined ? undefined : inStock + this.beside(product!, line);
  }

  /** What a piece on the document does to what is there: nothing when that was counted on a later day. */
  moveOf(product: Product | undefined): number {
    const countedOn = this.known().countedOn[product?.uniqueKeyProduct ?? ''] ?? -Infinity;
    return dayNumber(this.document.form().createDate) < countedOn ? 0 : (this.document.kind.movesStock ?? 0);
  }

  /** The same for quick hands, who do not wait until the figures have come. */
  async freshOf(product: Product | undefined): Promise<number | undefined> {
    // Nobody has to be asked before goods come in.
    if (!this.isTracked(product) || this.document.kind.movesStock === 1) return undefined;
    const key = product!.uniqueKeyProduct;
    const { stock } = await this.books.dossier({ records: [], products: [key] });
    return stock[key] + this.beside(product!);
  }

  agreeTo(product: string, left: number): void {
    this.agreed.set(product, Math.min(left, this.agreed.get(product) ?? 0));
  }

  /** What there is less of than it takes, wherever its lines come from, as far as nobody has agreed to that. */
  async short(): Promise<ShortGoods[]> {
    const { kind } = this.document;
    const [office, form] = [this.document.office(), this.document.form()];
    const products = [...new Set(form.lines.map(({ product }) => product))];
    const tracked = products.filter((key) => this.isTracked(office.row('product', key)));
    if (kind.movesStock !== -1 || !office.settings.negativeInvStockAlert || !tracked.length) return [];
    const { stock } = await this.books.dossier({ records: [], products: tracked });
    return shortGoods(kind, form, stock, this.agreed, office);
  }

  private isTracked = (product: Product | undefined): boolean =>
    !!this.document.kind.movesStock && !!product?.enableInvoice && this.document.office().settings.inventoryEnable;

  private beside(product: Product, line?: string): number {
    const { kind, form, office } = this.document;
    return this.moveOf(product) && besideLine(kind, form(), product.uniqueKeyProduct, office(), line);
  }
}
