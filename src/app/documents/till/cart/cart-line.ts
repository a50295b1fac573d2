import { Component, computed, inject, input } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { DocumentLine } from '../../../../../books/records/documents/document-form.ts';
import { sumOf } from '../../../../../books/records/documents/amounts.ts';
import { initialsOf } from '../../../core/initials.ts';
import { AmountInput } from '../../../core/look/amount-input.ts';
import { Icon } from '../../../core/look/icon.ts';
import { Notices } from '../../../core/services/notices.ts';
import { OpenDocument } from '../../editor/open-document.ts';
import { draftOf } from '../../editor/lines/line-draft.ts';
import { LongFigureNote } from '../../editor/lines/long-figure-note.ts';
import { ProductImages } from '../goods/product-images.ts';
import { TillSale } from '../till-sale.ts';

/** A line of the cart with its quantity and price. Its name opens a dialog with everything else. */
@Component({
  selector: 'app-cart-line',
  imports: [AmountInput, Icon, LongFigureNote, TranslocoPipe],
  templateUrl: './cart-line.html',
  styleUrl: './cart-line.css',
})
export class CartLine {
  readonly line = input.required<DocumentLine>();

  protected readonly open = inject(OpenDocument);
  protected readonly sale = inject(TillSale);
  protected readonly images = inject(ProductImages);
  private readonly notices = inject(Notices);

  protected readonly price = computed(() => draftOf(this.line()).rate);
  protected readonly initials = computed(() => initialsOf(this.line().productName));
  private readonly product = computed(() => this.open.office().row('product', this.line().product));
  /** A deleted product can't be changed any more, so its quantity may have decimals. */
  protected readonly isWhole = computed(() => {
    const product = this.product();
    return !!product && !product.enable && !product.isFractionEnabled;
  });
  protected readonly discount = computed(() => {
    const { discount, discountAmount } = this.line();
    if (!discount || !discountAmount) return '';
    const amount = this.open.money(discountAmount);
    return discount.flat ? amount : `${this.open.percent(discount.value)} (${amount})`;
  });
  /** Taxes on top of the price first, then taxes inside it. */
  protected readonly taxes = computed(() =>
    [false, true].flatMap((inclusive) => {
      const taxes = this.line().taxes.filter((tax) => tax.inclusive === inclusive);
      const [rate, amount] = [sumOf(taxes, (tax) => tax.rate), sumOf(taxes, (tax) => tax.amount)];
      return taxes.length ? [{ inclusive, text: `${this.open.percent(rate)} (${this.open.money(amount)})` }] : [];
    }),
  );

  protected setRate(rate: number | null): void {
    this.notices.endRemarks();
    this.sale.enter(this.line(), { rate });
  }

  protected step(by: number): void {
    this.sale.step(this.line(), by);
  }
}
