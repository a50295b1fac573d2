import {
  afterNextRender,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  linkedSignal,
  output,
  viewChild,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { Row } from '../../../../protocol/rows.ts';
import { Icon } from '../../core/look/icon.ts';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import { PressedBy } from '../../core/look/pressed-by.ts';
import { UnreadAmounts } from '../../core/services/unread-amounts.ts';
import { RecordNumber } from '../../forms/record-number.ts';
import { UnsavedEntries } from '../../forms/unsaved-entries.ts';
import { DocumentSaving } from '../editor/document-saving.ts';
import { isAmountOpen } from '../editor/changes.ts';
import { BEGUN_WITH, OpenDocument } from '../editor/open-document.ts';
import { begunAtTill } from './begun-sale.ts';
import { TillCart } from './cart/till-cart.ts';
import { TillPayment } from './payment/till-payment.ts';
import { TillCustomer } from './till-customer.ts';
import { TillSale } from './till-sale.ts';

/** One customer's sale: the cart, then how it is paid. The main button of both stands in the same place. */
@Component({
  selector: 'app-till-panel',
  providers: [{ provide: BEGUN_WITH, useValue: begunAtTill }, OpenDocument, TillSale],
  imports: [Icon, LoadingBtn, PressedBy, RecordNumber, TillCart, TillCustomer, TillPayment, TranslocoPipe],
  templateUrl: './till-panel.html',
  styleUrl: './till-panel.css',
})
export class TillPanel {
  /** It is stored, and paid as far as it was. */
  readonly sold = output<Row>();

  protected readonly open = inject(OpenDocument);
  readonly sale = inject(TillSale);
  private readonly amounts = inject(UnreadAmounts);
  private readonly saving = inject(DocumentSaving);
  private readonly injector = inject(Injector);
  private readonly cart = viewChild(TillCart);
  private readonly customer = viewChild(TillCustomer);
  protected readonly payment = viewChild(TillPayment);
  private readonly main = viewChild('main', { read: ElementRef<HTMLButtonElement> });

  readonly isPaying = this.sale.isPaying;
  readonly isStoring = this.sale.isStoring;
  private readonly entries = inject(UnsavedEntries).watch(
    // Without goods nothing was begun that could be lost.
    () => this.open.isTouched() && (this.open.isStored || this.open.form().lines.length > 0),
  );
  /** Told until the sale is changed. */
  protected readonly problem = linkedSignal<unknown, string | null>({
    source: this.open.form,
    computation: () => null,
  });
  protected readonly titleKey = this.open.isStored ? 'EDIT_SALE' : 'NEW_SALE';
  protected readonly wrong = computed(() => this.open.problem()?.textKey ?? this.problem());

  /** On the page of the payment the customer stands inside it. */
  private readonly present = (): TillCustomer | undefined => this.customer() ?? this.payment()?.customer();
  chooseCustomer = (name?: string): void => this.present()?.begin(name);
  customerTyped = (): string | undefined => this.present()?.typed();

  leadToAmount = (): void => this.payment()?.leadToAmount();

  backToCart(): void {
    if (!this.isStoring()) this.isPaying.set(false);
  }

  /** The main button of the page that is shown. */
  goOn(): void {
    // As with a click, the field that is being typed in takes what it holds.
    this.focusMain();
    if (this.isPaying()) void this.entries.save(() => this.store());
    else this.pay();
  }

  protected focusMain = (): void => this.main()?.nativeElement.focus();

  /** Why the cart cannot be sold as it stands: what is wrong first, as the key of a text. */
  private cartProblem(): string | null {
    const { isUnpriced, form } = this.open;
    const { lines, charges } = form();
    if (!lines.length) return 'PLEASE_SELECT_PRODUCT_SERVICES';
    const wrong = lines.find((line) => isUnpriced(line) || !(line.qty > 0));
    if (wrong) return isUnpriced(wrong) ? 'LINE_WITHOUT_RATE' : 'PRODUCT_SERVICES_QUANTITY_CANT_BE_ZERO';
    return charges.some(isAmountOpen) ? 'CHARGE_WITHOUT_AMOUNT' : null;
  }

  /** Where something was scanned since that has no price yet, the cart comes first again. */
  private leadsBack(): boolean {
    if (!this.cartProblem()) return false;
    this.isPaying.set(false);
    afterNextRender(() => void this.pay(), { injector: this.injector });
    return true;
  }

  private async pay(): Promise<void> {
    const wrong = this.cartProblem();
    this.problem.set(wrong);
    if (wrong) return this.cart()?.focusOnProblem();
    // What cannot be read as a price is still to be mended.
    const mending = this.amounts.hold();
    if (!mending) this.sale.beginPayment();
    else if (await mending) await this.pay();
  }

  private async store(): Promise<boolean | void> {
    // What goes back is read before anybody leaves.
    if (this.payment()?.takeOffer()) return;
    // More may be scanned, and asked about, meanwhile.
    for (let asked; asked !== this.sale.whenAllowed;) await (asked = this.sale.whenAllowed);
    if (this.leadsBack() || !this.payment()?.check() || !this.open.check()) return;
    if (!(await this.sale.mayOwe())) return this.payment()?.begin();
    const keepsTakenOff = await this.sale.keepsTakenOff();
    if (keepsTakenOff === null || this.leadsBack()) return;
    this.isStoring.set(true);
    const { form, opened } = this.sale.forms(keepsTakenOff);
    let stored: Row | null = null;
    try {
      stored = await this.saving.store(this.open, form, opened);
    } finally {
      this.isStoring.set(!!stored);
    }
    if (!stored) return;
    this.sold.emit(stored);
    return true;
  }
}
