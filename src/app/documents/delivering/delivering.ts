import {
  afterNextRender,
  afterRenderEffect,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  linkedSignal,
  signal,
  viewChildren,
} from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { dayOf } from '../../../../books/core/days/days.ts';
import { numberText } from '../../../../books/core/money/money-text.ts';
import { roundToEven } from '../../../../books/core/money/rounding.ts';
import { tagTones } from '../../../../books/core/tables/table.ts';
import { orderTags } from '../../../../books/lists/orders.ts';
import { deliveryOf } from '../../../../books/records/documents/deliveries.ts';
import { documentKind } from '../../../../books/records/documents/document-kinds.ts';
import { Office } from '../../../../books/records/office.ts';
import { quantity } from '../../../../books/records/stock/stock.ts';
import { AmountInput } from '../../core/look/amount-input.ts';
import { PressedBy } from '../../core/look/pressed-by.ts';
import { SavesPage } from '../../forms/saves-page.ts';
import { RowKeys } from '../../core/look/row-keys.ts';
import { Empty } from '../../core/look/empty.ts';
import { writtenDay } from '../../core/services/written-day.ts';
import { AskedDossier } from '../../forms/asked-dossier.ts';
import { LeavesByEscape } from '../../forms/leaves-by-escape.ts';
import { Lookups } from '../../forms/lookups.ts';
import { UnsavedEntries } from '../../forms/unsaved-entries.ts';
import { DOCUMENT_SCREEN, placeOf } from '../document-screen.ts';
import { LastTab } from '../last-tab.ts';
import { keepChosen } from './chosen-lines.ts';

/** What is entered of a line that is delivered now. */
type Taken = Record<'qty' | 'rate', number | null>;

/** What was entered of it; of a line that was only ticked, all that is `open`. */
interface Entered {
  qty?: number | 'open' | null;
  rate?: number | null;
}

/** What is delivered now of an order: its open lines, to be ticked and corrected, on their way to a document. */
@Component({
  selector: 'app-delivering',
  hostDirectives: [LeavesByEscape],
  imports: [AmountInput, Empty, PressedBy, RowKeys, SavesPage, TranslocoPipe],
  templateUrl: './delivering.html',
  styleUrls: ['../../forms/editor-page.css', './delivering.css'],
})
export class Delivering {
  protected readonly screen = inject(DOCUMENT_SCREEN);
  private readonly lastTab = inject(LastTab);
  protected readonly kind = documentKind(this.screen.name);
  private readonly key: string = Object.values(inject(ActivatedRoute).snapshot.params)[0];
  private readonly router = inject(Router);
  private readonly lookups = inject(Lookups);
  private readonly texts = inject(TranslocoService);
  private readonly host: HTMLElement = inject(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private readonly quantities = viewChildren<AmountInput>('now');
  /** The list or the view from which somebody came, and goes back to. */
  private readonly behind = this.router.currentNavigation()?.previousNavigation?.finalUrl?.toString();

  protected readonly asked = new AskedDossier(() => ({ records: [[this.kind.store, this.key]] }));
  private readonly office = computed(() => new Office(this.asked.books()));
  protected readonly order = computed(() => this.office().record(this.kind.store, this.key));
  private readonly delivery = computed(() => {
    const order = this.order();
    return order && deliveryOf(this.kind.store, order, (store) => this.office().recordsNaming(store, this.key));
  });
  protected readonly lines = computed(() =>
    (this.delivery()?.open ?? []).map(({ line, qty }) => ({
      line,
      key: line[this.kind.line.key] as string,
      // It may have another name by now.
      name: this.office().row('product', line[this.kind.parts.product])?.productName ?? (line['productName'] as string),
      delivered: quantity(line['qty'] - qty),
      qty,
      rate: line['rateAdded'] === false ? null : (line['rate'] as number),
    })),
  );
  private readonly dayText = writtenDay();
  protected readonly facts = computed(() => {
    const [order, office] = [this.order()!, this.office()];
    const party = this.lookups.nameOf(office.accountOfClient(order[this.kind.parts.client]));
    const day = this.dayText(dayOf(order['createDate']));
    const tag = orderTags[this.delivery()!.status];
    return [
      { titleKey: this.screen.texts.party, text: party },
      { titleKey: 'ORDERED', text: day },
      { titleKey: 'STATUS', text: this.texts.translate<string>(tag), look: `tag ${tagTones[tag]}` },
    ];
  });

  /** What was entered, by the keys of the lines. What nobody has typed follows the order. */
  private readonly entries = signal<ReadonlyMap<string, Entered>>(new Map());
  /** Without a quantity nothing is; a price that was typed waits for the next one. */
  protected readonly chosen = computed(() => this.lines().filter((line) => this.entryOf(line).qty !== null));
  /** The last line of which nothing is delivered yet. */
  protected readonly lastFree = computed(() => this.lines().findLastIndex((line) => !this.chosen().includes(line)));
  /** What is missing, told once somebody wants to go on, until something is changed. */
  protected readonly problem = linkedSignal<unknown, string | null>({ source: this.entries, computation: () => null });

  /** Whoever goes on takes it along. */
  private isTaken = false;

  constructor() {
    const isPriced = () => this.lines().some((line) => this.entryOf(line).rate !== line.rate);
    inject(UnsavedEntries).watch(() => !this.isTaken && (this.chosen().length > 0 || isPriced()));
    inject(LeavesByEscape).leave.subscribe(() => this.leave());
    // Whoever types there has ticked the line.
    const beginning = afterRenderEffect(() => {
      const [field] = this.quantities();
      if (!field) return;
      field.focus();
      beginning.destroy();
    });
  }

  protected figure = (value: number, decimals = 0): string => numberText(value, this.office().settings, decimals);

  /** More than was ordered can be delivered, but not by mistake. */
  protected surplus = (open: number, taken?: Taken): number => quantity(Math.max(0, (taken?.qty ?? 0) - open));

  /** A ticked line takes all that is open, until something else is typed. */
  protected tick(lines: readonly (Taken & { key: string })[], isTicked: boolean): void {
    this.entries.update((entries) => {
      const next = new Map(entries);
      for (const line of lines) {
        const entry = next.get(line.key);
        if (isTicked) next.set(line.key, { ...entry, qty: entry?.qty ?? 'open' });
        else next.delete(line.key);
      }
      return next;
    });
  }

  /** Whoever types a quantity has ticked the line. */
  protected type({ key }: { key: string }, typed: Partial<Taken>): void {
    this.entries.update((entries) => new Map(entries).set(key, { ...entries.get(key), ...typed }));
  }

  protected entryOf = ({ key, qty: open, rate: agreed }: Taken & { key: string }): Taken => {
    const { qty = null, rate = agreed } = this.entries().get(key) ?? {};
    return { qty: qty === 'open' ? open : qty, rate };
  };

  /** Enter leads to the next line of which nothing is delivered yet, and from one that stays so to the document. */
  protected goDown(event: Event, line: { key: string }): void {
    const [lines, chosen] = [this.lines(), this.chosen()];
    const place = lines.findIndex(({ key }) => key === line.key);
    const next = lines.findIndex((other, index) => index > place && !chosen.includes(other));
    if (!chosen.some(({ key }) => key === line.key) || next < 0) return;
    event.preventDefault();
    this.quantities()[next].focus();
  }

  protected leave(): void {
    const { list } = this.screen.places;
    const own = list.slice(0, list.indexOf('/', 1) + 1);
    void this.router.navigateByUrl(this.behind?.startsWith(own) ? this.behind : this.lastTab.of(list));
  }

  protected goOn(): void {
    const { quantityRoundOff, rateRoundOff } = this.office().settings;
    // All that is open can be delivered as it was ordered, however figures are rounded by now.
    const counted = (typed: number | null, agreed: number | null, places: number) =>
      typed === agreed ? typed : roundToEven(typed, places);
    const selectedLineItemList = this.chosen().map((chosen) => {
      const { line, name, qty: open, rate: ordered } = chosen;
      const { qty, rate } = this.entryOf(chosen);
      return {
        ...line,
        productName: name,
        qty: counted(qty, open, quantityRoundOff) ?? 0,
        rate: rate === null ? null : counted(rate, ordered, rateRoundOff),
        rateAdded: true,
        awaited: open,
      };
    });
    const checks: [boolean, string][] = [
      [!selectedLineItemList.length, 'TICK_WHAT_IS_DELIVERED'],
      [selectedLineItemList.some(({ qty }) => qty <= 0), 'PRODUCT_SERVICES_QUANTITY_CANT_BE_ZERO'],
      [selectedLineItemList.some(({ rate }) => rate === null), 'PLEASE_ENTER_RATE_OF_SELECTED_ITEM'],
    ];
    const problem = checks.find(([isWrong]) => isWrong);
    if (problem) return this.explain(problem[1]);
    this.isTaken = true;
    keepChosen(this.kind.store, { order: this.key, selectedLineItemList });
    void this.router.navigateByUrl(placeOf(this.screen.becomes!.editor, this.key));
  }

  private explain(problem: string): void {
    this.problem.set(problem);
    const wrong = this.chosen().length ? '[aria-invalid=true]' : 'th.tick input';
    const lead = () => this.host.querySelector<HTMLElement>(wrong)?.focus();
    afterNextRender(lead, { injector: this.injector });
  }
}
