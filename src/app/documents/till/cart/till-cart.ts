import {
  afterNextRender,
  afterRenderEffect,
  Component,
  computed,
  ElementRef,
  EnvironmentInjector,
  inject,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { type Discount, sumOf } from '../../../../../books/records/documents/amounts.ts';
import { AmountInput } from '../../../core/look/amount-input.ts';
import { Icon } from '../../../core/look/icon.ts';
import { IconButton } from '../../../core/look/icon-button.ts';
import { typingElsewhere } from '../../../core/pressed-keys.ts';
import { Dialogs } from '../../../core/services/dialogs.ts';
import { Lookups } from '../../../forms/lookups.ts';
import { isAmountOpen } from '../../editor/changes.ts';
import { longFigure } from '../../editor/lines/long-figure.ts';
import { LongFigureNote } from '../../editor/lines/long-figure-note.ts';
import { OpenDocument } from '../../editor/open-document.ts';
import { DiscountInput } from '../../editor/totals/discount-input.ts';
import { KeptTaxes } from '../../editor/totals/kept-taxes.ts';
import { TillSale } from '../till-sale.ts';
import { CartLine } from './cart-line.ts';

/** What is being sold, and what it comes to. */
@Component({
  selector: 'app-till-cart',
  imports: [AmountInput, CartLine, DiscountInput, Icon, IconButton, KeptTaxes, LongFigureNote, TranslocoPipe],
  templateUrl: './till-cart.html',
  styleUrl: './till-cart.css',
})
export class TillCart {
  protected readonly open = inject(OpenDocument);
  protected readonly sale = inject(TillSale);
  protected readonly lookups = inject(Lookups);
  protected readonly isAmountOpen = isAmountOpen;
  private readonly dialogs = inject(Dialogs);
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly injector = inject(EnvironmentInjector);

  protected readonly taxRate = computed(() => sumOf(this.open.figures().taxes, ({ rate }) => rate));
  /** Prices that hold all of the tax: then the row tells how much, and adds nothing. */
  protected readonly isTaxInside = computed(() => {
    const { taxes } = this.open.figures();
    return !!taxes.length && taxes.every(({ inclusive }) => inclusive);
  });
  protected readonly taxAmount = computed(() =>
    sumOf(this.open.figures().taxes, ({ inclusive, amount }) => (inclusive === this.isTaxInside() ? amount : 0)),
  );

  protected readonly long = computed(() => longFigure(this.open.form(), this.open.settings()));

  constructor() {
    afterRenderEffect(() => {
      const newest = this.sale.newest();
      if (newest) this.host.querySelector(`[data-key="${newest.key}"]`)?.scrollIntoView({ block: 'nearest' });
    });
  }

  /** Nobody gives away more than all of it. */
  protected setDiscount(discount: Discount | null): void {
    const isTooMuch = discount && !discount.flat && discount.value > 100;
    this.open.change({ discount: isTooMuch ? { ...discount, value: 100 } : discount });
  }

  /** Leads to the first line, or charge, that cannot be sold so. */
  focusOnProblem(): void {
    this.host.querySelector<HTMLElement>('[aria-invalid]')?.focus();
  }

  protected async editTaxes(): Promise<void> {
    const dialog = import('./till-taxes.ts').then((file) => file.TillTaxes);
    const taxes = await this.dialogs.open<ReturnType<typeof this.open.form>['taxes']>(
      dialog,
      { open: this.open },
      { width: '480px' },
    ).result;
    if (taxes) this.open.change({ taxes });
  }

  protected async addShipping(): Promise<void> {
    const isElsewhere = typingElsewhere();
    await this.sale.addShipping();
    const begin = () => isElsewhere() || this.host.querySelector<HTMLElement>('.charge input')?.focus();
    afterNextRender(begin, { injector: this.injector });
  }
}
