import {
  afterNextRender,
  Component,
  computed,
  ElementRef,
  EnvironmentInjector,
  inject,
  output,
  signal,
} from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { round2 } from '../../../../../books/core/money/rounding.ts';
import { groupByTax } from '../../../../../books/core/money/tax-summary.ts';
import { sumOf, type TaxAmount } from '../../../../../books/records/documents/amounts.ts';
import { appliedTax, taxOf } from '../../../../../books/records/documents/stored-parts.ts';
import { AmountInput } from '../../../core/look/amount-input.ts';
import { IconButton } from '../../../core/look/icon-button.ts';
import { Dialogs } from '../../../core/services/dialogs.ts';
import { isAmountOpen, withCharge } from '../changes.ts';
import type { ChargeAnswer, ChargeQuestion } from './charges-dialog.ts';
import { DiscountInput } from './discount-input.ts';
import { KeptTaxes } from './kept-taxes.ts';
import { longFigure } from '../lines/long-figure.ts';
import { LongFigureNote } from '../lines/long-figure-note.ts';
import { Lookups } from '../../../forms/lookups.ts';
import { OpenDocument } from '../open-document.ts';
import type { RoundOff } from './round-off.ts';
import { TaxTicks } from './tax-ticks.ts';

/** From the sub-total to the total: discount, taxes, other charges and round-off, each changed where it stands. */
@Component({
  selector: 'app-document-totals',
  imports: [AmountInput, DiscountInput, IconButton, KeptTaxes, LongFigureNote, TaxTicks, TranslocoPipe],
  templateUrl: './document-totals.html',
  styleUrl: './document-totals.css',
  host: { '(keydown.enter)': 'goOn($event)' },
})
export class DocumentTotals {
  /** A discount, a tax or a charge stands: Enter leads on to the payment. */
  readonly done = output<void>();

  protected readonly open = inject(OpenDocument);
  protected readonly lookups = inject(Lookups);
  protected readonly isAmountOpen = isAmountOpen;
  private readonly dialogs = inject(Dialogs);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef);
  /** Keys wait for what is drawn, also when somebody leaves the screen meanwhile. */
  private readonly injector = inject(EnvironmentInjector);

  /** What the lines hold beside the price of the goods, as it stands on paper. */
  protected readonly lineTaxes = computed(() => {
    const taxes = this.open.lines().flatMap((line) => line.taxes);
    return groupByTax(taxes.map(appliedTax)).map(taxOf);
  });
  protected readonly untaxed = computed(() =>
    round2(this.open.figures().subTotal - sumOf(this.lineTaxes(), ({ amount }) => amount)),
  );
  protected nameOf = ({ account }: TaxAmount): string => this.lookups.nameOf(this.open.office().account(account));

  protected readonly asksDiscount = signal(false);
  protected readonly showsDiscount = computed(
    () => !this.open.form().discountOnFlag && (this.asksDiscount() || !!this.open.form().discount),
  );
  /** Amounts on accounts are what was paid: nothing is taken off or put on. */
  protected readonly hasGoods = !this.open.kind.lineAccounts;
  protected readonly hasCharges = computed(() => this.hasGoods && this.open.settings().fieldVisibility.showOtherCharge);

  protected readonly long = computed(() => longFigure(this.open.form(), this.open.settings()));

  protected goOn(event: Event): void {
    if (event.defaultPrevented || !(event.target as HTMLElement).matches('input')) return;
    event.preventDefault();
    this.done.emit();
  }

  protected addDiscount(): void {
    this.asksDiscount.set(true);
    void this.focusOn('app-discount-input input');
  }

  protected leaveDiscount(): void {
    this.asksDiscount.set(false);
    this.done.emit();
  }

  protected async addCharge(): Promise<void> {
    const dialog = import('./charges-dialog.ts').then((file) => file.OtherChargesComponent);
    const taken = this.open.form().charges.map(({ account }) => account);
    const question: ChargeQuestion = { kind: this.open.kind, taken };
    const answer = await this.dialogs.open<ChargeAnswer>(dialog, question, { width: '520px' }).result;
    if (answer) await this.putCharge(answer);
  }

  private async putCharge(answer: ChargeAnswer): Promise<void> {
    const { charges } = this.open.form();
    const { uniqueKeyOfAccount: account, nameOfAccount: name } = answer.account;
    const place = charges.findIndex((charge) => charge.account === account);
    if (place < 0) this.open.change({ charges: [...charges, { account, name, amount: 0, amountAdded: false }] });
    if (answer.amount === null) return this.focusOn('.charge input', place);
    this.setCharge(account, answer.amount);
    this.done.emit();
  }

  /** Leads to the charge that still needs an amount. */
  focusOpenCharge(): void {
    void this.focusOn('.charge input', this.open.form().charges.findIndex(isAmountOpen));
  }

  protected setCharge(account: string, amount: number | null): void {
    this.open.change({ charges: withCharge(this.open.form().charges, account, amount) });
  }

  protected removeCharge(account: string): void {
    this.open.change({ charges: this.open.form().charges.filter((charge) => charge.account !== account) });
  }

  protected async roundOff(): Promise<void> {
    const dialog = import('./round-off-dialog.ts').then((file) => file.AmountRoundOffComponent);
    const data = { total: this.open.figures().beforeRoundOff };
    const options = { width: '360px', autoFocus: '.body .btn' };
    const chosen = await this.dialogs.open<RoundOff>(dialog, data, options).result;
    if (chosen) this.open.change({ roundOff: chosen.change });
  }

  private async focusOn(selector: string, place = -1): Promise<void> {
    await new Promise<void>((drawn) => afterNextRender(drawn, { injector: this.injector }));
    [...this.host.nativeElement.querySelectorAll<HTMLInputElement>(selector)].at(place)?.focus();
  }
}
