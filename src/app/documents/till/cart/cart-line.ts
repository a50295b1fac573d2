import { Component, computed, inject, input, viewChild } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { DocumentLine } from '../../../../../books/records/documents/document-form.ts';
import { sumOf } from '../../../../../books/records/documents/amounts.ts';
import { productFormOf } from '../../../../../books/records/opened-forms.ts';
import { initialsOf } from '../../../core/initials.ts';
import { AmountInput } from '../../../core/look/amount-input.ts';
import { Icon } from '../../../core/look/icon.ts';
import { typingElsewhere } from '../../../core/pressed-keys.ts';
import { Notices } from '../../../core/services/notices.ts';
import { Records } from '../../../forms/services/records.ts';
import { OpenDocument } from '../../editor/open-document.ts';
import { draftOf } from '../../editor/lines/line-draft.ts';
import { LongFigureNote } from '../../editor/lines/long-figure-note.ts';
import { ProductImages } from '../goods/product-images.ts';
import { TillSale } from '../till-sale.ts';

/** A line of the cart: how many, at what rate, and all the rest behind its name. */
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
  private readonly records = inject(Records);
  private readonly qty = viewChild.required<AmountInput>('qty');

  protected readonly price = computed(() => draftOf(this.line()).rate);
  protected readonly initials = computed(() => initialsOf(this.line().productName));
  private readonly product = computed(() => this.open.office().row('product', this.line().product));
  /** Of what is gone nobody could say any more that it is sold in parts, too. */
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
  /** What comes on top of the price, and what is inside it. */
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

  /** Says with the product that less than a whole one is sold: then what was typed counts. */
  protected async allowFractions(): Promise<void> {
    const isElsewhere = typingElsewhere();
    const opened = productFormOf(this.product()!);
    const saved = await this.records.save('product', { ...opened, isFractionEnabled: true }, opened);
    if (saved.status !== 200) return void this.notices.outcome(saved);
    if (!isElsewhere()) this.qty().focus();
  }

  protected step(by: number): void {
    this.sale.step(this.line(), by);
  }
}
