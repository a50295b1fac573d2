import { Component, computed, effect, inject, linkedSignal, signal } from '@angular/core';
import { MatMenuModule } from '@angular/material/menu';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { moneyText } from '../../../books/core/money/money-text.ts';
import { roundToEven } from '../../../books/core/money/rounding.ts';
import { Office } from '../../../books/records/office.ts';
import type { Dashboard, ProfitFigures } from '../../../books/reports/dashboard.ts';
import { Books } from '../core/books/books.ts';
import { newestAnswer } from '../core/books/newest-answer.ts';
import { hasScreen } from '../core/built-places.ts';
import { Icon } from '../core/look/icon.ts';
import { colourOf, PartsChart } from '../core/look/parts-chart.ts';
import { isWanted, placeNamed } from '../core/places.ts';
import { keysText } from '../core/keys-text.ts';
import { SyncState } from '../core/sync/sync-state.ts';
import { SyncStatus } from '../core/sync/sync-status.ts';
import { TillMode } from '../forms/services/till-mode.ts';
import { AskedSlice } from '../lists/asked-slice.ts';
import { isAllTime } from '../lists/filter-period.ts';
import { Questions, type Wanted } from '../lists/questions.ts';
import { firstFilter, handOver, ListFilterComponent } from '../lists/list-filter.ts';
import { columnsOf, showsProfit, type Card, type Line } from './cards.ts';
import { FirstSteps } from './first-steps.ts';

const controls = { showDurationList: true, showRecalculateBtn: true };
const begun = ['CREATE_NEW_SALE', 'NEW_PURCHASE', 'NEW_PAYMENT', 'NEW_EXPENSE', 'NEW_CUSTOMER'].map(placeNamed);

/** While the frame is drawn, the books work out what its first screen will ask. */
export function askAhead(): boolean {
  const { from, to } = firstFilter(controls, inject(Books));
  void inject(Questions)
    .ask('dashboard', { from, to })
    .catch(() => undefined);
  return true;
}

/** About as much room as it will need is kept for a card that waits for its figures. */
const lineHeight = 30;
/** Of more accounts the others are scrolled to. */
const roomFor = 5;

/** The first screen: how the business does. It follows every change of the books. */
@Component({
  selector: 'app-dashboard',
  imports: [FirstSteps, Icon, ListFilterComponent, MatMenuModule, PartsChart, RouterLink, SyncState, TranslocoPipe],
  templateUrl: './dashboard.html',
  styleUrl: './dashboard.css',
})
export class DashboardComponent {
  private readonly books = inject(Books);
  private readonly questions = inject(Questions);
  private readonly router = inject(Router);
  private readonly till = inject(TillMode);
  protected readonly status = inject(SyncStatus);
  protected readonly controls = controls;
  protected readonly colourOf = colourOf;
  protected readonly amountsOf = (parts: readonly { amount: number }[]) => parts.map(({ amount }) => amount);
  protected readonly roomFor = roomFor;
  protected readonly lineHeight = lineHeight;
  protected readonly handOver = handOver;
  protected readonly reportsAddress = placeNamed('REPORTS').address;

  private readonly settings = computed(() => new Office(this.books).settings);
  protected readonly filter = signal(firstFilter(controls, this.books));
  private readonly span = computed(() => ({ from: this.filter().from, to: this.filter().to }));
  protected readonly asked = new AskedSlice(
    () => this.span(),
    (questions, span) => questions.ask('dashboard', span),
  );
  /** Whether the figures are still those of the period before. */
  protected readonly isBehind = linkedSignal<{ span: object; figures: Dashboard | null }, boolean>({
    source: () => ({ span: this.span(), figures: this.asked.slice() }),
    computation: ({ span, figures }, last) =>
      figures === last?.source.figures && (last.value || span !== last.source.span),
  });
  /** Asked for by itself: where stock is tracked it takes longer than all other figures together. */
  private readonly earned = signal<{ span: object; profit: ProfitFigures } | null>(null);
  private readonly hasProfitFailed = signal(false);
  private readonly profit = computed(() => (this.earned()?.span === this.span() ? this.earned()!.profit : null));
  private readonly tries = signal(0);
  private readonly hasStock = computed(
    () =>
      this.settings().inventoryEnable &&
      this.books.rows('product').some(({ enable, enableInvoice }) => !enable && enableInvoice),
  );

  protected readonly columns = computed(() =>
    columnsOf({
      figures: this.asked.slice(),
      profit: this.profit(),
      hasProfitFailed: this.hasProfitFailed(),
      hasStock: this.hasStock(),
      isAllTime: isAllTime(this.filter()),
      settings: this.settings(),
    }).map((cards) => cards.map((card) => ({ ...card, address: this.has(card.address) ? card.address : null }))),
  );
  protected readonly newRecords = computed(() =>
    begun
      .filter((place) => this.has(place.address) && isWanted(place, this.settings()))
      .map(({ address, titleKey, keys }) => ({
        titleKey,
        keys: keysText(keys),
        address: this.till.beginningAt(address),
      })),
  );

  /** From the first invoice on the figures come before the first steps. */
  protected readonly hasBegun = computed(() => this.books.standing().begun.includes('sale'));

  constructor() {
    const ask = newestAnswer(
      async (span: Wanted<'profit'>) => ({ span, profit: await this.questions.ask('profit', span) }),
      (earned) => this.earned.set(earned),
      () => this.hasProfitFailed.set(true),
    );
    const isShown = computed(() => showsProfit(this.settings()));
    effect(() => {
      this.questions.version();
      this.tries();
      this.hasProfitFailed.set(false);
      if (isShown()) ask(this.span());
    });
  }

  /** All columns end together: a card with a list takes the room that is left, or else the last one. */
  protected rowsOf(cards: readonly Pick<Card, 'isHalf' | 'parts' | 'accounts'>[]): string {
    const rows = cards.filter((card, place) => !(card.isHalf && cards[place - 1]?.isHalf));
    const listing = rows.findIndex(({ parts, accounts }) => parts ?? accounts);
    return rows.map((_, place) => (place === (listing < 0 ? rows.length - 1 : listing) ? '1fr' : 'auto')).join(' ');
  }

  protected has = (address: string): boolean => hasScreen(this.router.config, address);

  protected refresh(): void {
    this.asked.tryAgain();
    this.earnAgain();
  }

  protected earnAgain(): void {
    this.earned.set(null);
    this.tries.update((count) => count + 1);
  }

  protected text({ amount, count }: Partial<Line>): string {
    return count === undefined ? this.money(amount, this.settings().dashBoardRoundOff) : String(count);
  }

  protected exactly = (amount: number): string => this.money(amount, this.settings().amountRoundOff);

  private money(amount: number | undefined, places: number): string {
    if (amount === undefined) return '';
    const rounded = roundToEven(amount, places);
    return (rounded < 0 ? '− ' : '') + moneyText(rounded, this.settings(), false, places, false);
  }
}
