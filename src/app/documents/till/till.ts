import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  EnvironmentInjector,
  inject,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import type { Dossier } from '../../../../protocol/books.ts';
import type { Row } from '../../../../protocol/rows.ts';
import { documentKind } from '../../../../books/records/documents/document-kinds.ts';
import type { Product } from '../../../../books/records/record-types.ts';
import { Books } from '../../core/books/books.ts';
import { doubleClick, isLetter, isTypingIn, pressedKeys } from '../../core/pressed-keys.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { EventHub } from '../../core/services/events.ts';
import { Notices } from '../../core/services/notices.ts';
import { PageTitle } from '../../core/services/page-title.ts';
import { paymentsBehind, stockBehind } from '../../forms/payments-behind.ts';
import { TillMode } from '../../forms/services/till-mode.ts';
import { PaperService } from '../../output/paper-service.ts';
import { placeOf } from '../document-screen.ts';
import { AboveKeyboard } from './above-keyboard.ts';
import { Counter } from './counter.ts';
import { FIRST_DOSSIER } from '../editor/first-dossier.ts';
import { ProductImages } from './goods/product-images.ts';
import { TillGoods } from './goods/till-goods.ts';
import { LastSale } from './last-sale.ts';
import { Scanner } from './scanner.ts';
import { TillPanel } from './till-panel.ts';
import { tillScreen } from './till-screen.ts';

const nothing: ReadonlyMap<string, number> = new Map();

/** Sells over the counter: what there is on the left, the customer's sale on the right, one after the other. */
@Component({
  selector: 'app-till',
  providers: [ProductImages, { provide: FIRST_DOSSIER, useFactory: () => inject(Till).dossier }],
  imports: [LastSale, TillGoods, TillPanel],
  template: `
    <app-till-goods
      [class.rests]="rests()"
      [inert]="rests()"
      [counts]="panel()?.sale?.counts() ?? nothing"
      (chosen)="take($event)"
    />
    @for (customer of [dossier()]; track customer) {
      <app-till-panel (sold)="goOn($event)"><app-last-sale /></app-till-panel>
    }
  `,
  styleUrl: './till.css',
  host: { '(document:keydown)': 'press($event)' },
  hostDirectives: [AboveKeyboard],
})
export class Till {
  private readonly books = inject(Books);
  private readonly counter = inject(Counter);
  private readonly dialogs = inject(Dialogs);
  private readonly injector = inject(EnvironmentInjector);
  private readonly notices = inject(Notices);
  private readonly paper = inject(PaperService);
  private readonly router = inject(Router);
  private readonly tillMode = inject(TillMode);
  private readonly route = inject(ActivatedRoute).snapshot;
  private readonly screen = inject(DestroyRef);
  protected readonly goods = viewChild.required(TillGoods);
  protected readonly panel = viewChild(TillPanel);
  protected readonly nothing = nothing;
  /** Nobody takes goods while somebody pays; once that is done, what is typed and tapped is for the next customer. */
  protected readonly rests = computed(() => !!this.panel()?.isPaying() && !this.panel()!.isStoring());
  /** What is known of a customer's sale before it opens. */
  readonly dossier = signal<Dossier>(this.route.data['dossier']);
  /** What came while a sale was being stored: the next customer's, also where that one has to be stored again. */
  private waiting: readonly Product[] = [];
  /** When the sale was asked to go on by keys. */
  private wentOnAt = -Infinity;

  constructor() {
    inject(PageTitle).set('Till - Quirewell', [{ name: 'description', content: 'Till' }]);
    inject(EventHub).emit('hideSidebar', true);
    afterNextRender(() => this.goods().focus());
    const scanner = new Scanner(
      (event) => this.lead(event),
      (text) => this.goods().isCode(text),
      (code) => this.scan(code),
    );
    effect(() => {
      const next = this.panel();
      if (next) untracked(() => this.serve(next));
    });
    // Whoever clicks twice means one click, but where each is a piece.
    const press = (event: MouseEvent) => {
      const button = (event.target as Element).closest('button');
      if (event.detail > 1 && button && !button.closest('[data-pieces]')) event.stopPropagation();
    };
    inject<ElementRef<HTMLElement>>(ElementRef).nativeElement.addEventListener('click', press, { capture: true });
    // Dialogs lie outside of it, and are tapped like the rest.
    document.body.classList.add('till');
    this.screen.onDestroy(() => {
      scanner.stop();
      const names = this.waiting.map(({ productName }) => productName);
      if (names.length) this.notices.warn('SCAN_AGAIN', true, { names: names.join(', ') });
      document.body.classList.remove('till');
    });
  }

  /** Whatever is typed outside a field is looked for; the browser writes the letter where the focus went. */
  private lead(event: KeyboardEvent): void {
    if (isTypingIn(event.target)) return;
    // A key that is held presses one button, not those that come to its place.
    if (event.repeat && event.key === 'Enter') event.preventDefault();
    if (!isLetter(event)) return;
    // Capitals open other screens, and a code may begin with one.
    event.stopPropagation();
    if (this.areGoodsInSight()) this.goods().focus();
    else if (/\d/.test(event.key) && !this.dialogs.isCovered()) this.panel()?.leadToAmount();
  }

  private areGoodsInSight = (): boolean => !this.rests() && !this.dialogs.isCovered();

  /** Whoever scans looks at the goods: it counts whatever stands open, and where the cart is out of sight that is said. */
  private scan(code: string): void {
    const product = this.goods().scanned(code);
    const isInSight = this.areGoodsInSight();
    if (product) this.take(product);
    if (product && !isInSight && !this.panel()?.sale.isLocked()) {
      this.notices.success('ADDED_TO_SALE', true, { name: product.productName });
    }
    // Who is looking for a customer has not chosen one by that.
    if (isInSight && !document.activeElement?.matches('[role=combobox]')) this.goods().focus();
  }

  protected take(product: Product): void {
    const panel = this.panel();
    if (panel?.isStoring() === false) panel.sale.add(product);
    else this.waiting = [...this.waiting, product];
  }

  private serve({ sale }: TillPanel): void {
    const products = this.waiting;
    this.waiting = [];
    for (const product of products) sale.add(product);
  }

  /** The receipt comes while the next customer is served. */
  protected async goOn(sale: Row): Promise<void> {
    this.counter.note(sale['uniqueKeySales'], this.panel()!.sale.givesBack());
    const width = this.paper.receiptWidth();
    if (width) void this.paper.printReceipt({ exportType: 'INVOICE', key: sale['uniqueKeySales'] }, width);
    if (this.router.currentNavigation()) return;
    if (this.route.data['origin'] !== 'new') return void this.router.navigateByUrl(this.placeAfter(sale));
    const { series } = documentKind(tillScreen.name);
    const known = { ...this.dossier(), rows: {}, numbers: {} };
    const next = this.books.dossier({ records: [], numbers: { [series]: 1 } });
    // The sale is stored, and nobody waits for the number of the next one.
    const dossier = await next.catch(() => known);
    await this.panel()!.sale.whenMade;
    if (this.screen.destroyed) return;
    // Who is looked for by now, or was found, is the next customer.
    const party = this.panel()!.sale.nextBuyer();
    const name = this.panel()!.customerTyped();
    this.dossier.set(dossier);
    this.whenDrawn(() => {
      if (!isTypingIn(document.activeElement)) this.goods().searchAnew();
      if (party) this.panel()!.sale.change({ party });
      if (name !== undefined) this.panel()!.chooseCustomer(name);
    });
  }

  /** Where the user came from; on a device that is a till, the next customer waits. */
  private placeAfter(sale: Row): string {
    const { new: till, view } = tillScreen.places;
    const after = this.tillMode.isPosModeEnabled() ? till : placeOf(view, sale['uniqueKeySales']);
    return paymentsBehind(this.route) ?? stockBehind(this.route) ?? after;
  }

  protected press(event: KeyboardEvent): void {
    const panel = this.panel();
    const keys = pressedKeys(event);
    if (event.defaultPrevented || !panel) return;
    // The browser must never save the page.
    if (keys === 'Ctrl+S') event.preventDefault();
    if (this.dialogs.isCovered()) return;
    if (keys === 'Ctrl+S') this.goOnOnce(panel, event);
    else if (keys === 'F2' || (keys === 'Escape' && panel.isPaying())) this.search();
    else if (keys === 'F4') panel.chooseCustomer();
    else return;
    event.preventDefault();
  }

  /** Pressed twice it means one step, like a button. */
  private goOnOnce(panel: TillPanel, { timeStamp, repeat }: KeyboardEvent): void {
    const isTwice = repeat || timeStamp - this.wentOnAt < doubleClick;
    this.wentOnAt = timeStamp;
    if (!isTwice) panel.goOn();
  }

  private search(): void {
    this.panel()!.backToCart();
    this.whenDrawn(() => this.goods().focus());
  }

  /** What rests while somebody pays takes no focus yet. */
  private whenDrawn = (act: () => void) => afterNextRender(act, { injector: this.injector });
}
