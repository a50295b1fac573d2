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
import { isLetter, isTypingIn, pressedKeys } from '../../core/pressed-keys.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Scanner } from '../../core/services/scanner.ts';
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
import { TillPanel } from './till-panel.ts';
import { tillScreen } from './till-screen.ts';

const nothing: ReadonlyMap<string, number> = new Map();

/** The till: the goods on the left, the customer's sale on the right. */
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
      <app-till-panel [sold]="goOn"><app-last-sale /></app-till-panel>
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
  /** The goods can't be used during a payment. While a sale is being saved, taps are for the next customer. */
  protected readonly rests = computed(() => {
    const panel = this.panel();
    return !!panel?.isPaying() && !(panel.isStoring() && this.isNew);
  });
  /** The records that the current sale needs when it opens. */
  readonly dossier = signal<Dossier>(this.route.data['dossier']);
  private readonly isNew = this.route.data['origin'] === 'new';
  /** Products that were tapped while a sale was being saved. */
  private waiting: readonly Product[] = [];

  constructor() {
    inject(PageTitle).set('Till - Quirewell', [{ name: 'description', content: 'Till' }]);
    inject(EventHub).emit('hideSidebar', true);
    afterNextRender(() => this.goods().focus());
    inject(Scanner).use({
      isCode: (text) => !!this.goods().coded(text),
      scanned: (code) => this.scan(code),
      lead: (event) => this.lead(event),
    });
    effect(() => {
      const next = this.panel();
      if (next) untracked(() => this.serve(next));
    });
    // A double click counts as one click, except on buttons that add a piece.
    const press = (event: MouseEvent) => {
      const button = (event.target as Element).closest('button');
      if (event.detail > 1 && button && !button.closest('[data-pieces]')) event.stopPropagation();
    };
    inject<ElementRef<HTMLElement>>(ElementRef).nativeElement.addEventListener('click', press, { capture: true });
    // Makes the buttons of dialogs large enough for a finger, too.
    document.body.classList.add('till');
    this.screen.onDestroy(() => document.body.classList.remove('till'));
  }

  /** Leads letters that are typed outside a field to the search, and digits to the amount during a payment. */
  private lead(event: KeyboardEvent): void {
    if (isTypingIn(event.target) || !isLetter(event)) return;
    // Capitals open other screens, and a code may begin with one.
    event.stopPropagation();
    if (this.areGoodsInSight()) this.goods().focus();
    else if (/\d/.test(event.key) && !this.dialogs.isCovered()) this.panel()?.leadToAmount();
  }

  private areGoodsInSight = (): boolean => !this.rests() && !this.dialogs.isCovered();

  /** Adds a scanned product, whatever has the focus. Says so if the cart is out of sight. */
  private scan(code: string): void {
    const product = this.goods().coded(code);
    if (!product) return this.notices.warn('NO_SUCH_PRODUCT', true, { code });
    const isInSight = this.areGoodsInSight();
    this.take(product);
    if (!isInSight && !this.panel()?.sale.isLocked()) {
      this.notices.success('ADDED_TO_SALE', true, { name: product.productName });
    }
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

  /** Prints the receipt and makes room for the next customer. */
  protected goOn = async (sale: Row): Promise<void> => {
    this.counter.note(sale['uniqueKeySales'], this.panel()!.money.change());
    const width = this.paper.receiptWidth();
    if (width) void this.paper.printReceipt({ exportType: 'INVOICE', key: sale['uniqueKeySales'] }, width);
    if (this.router.currentNavigation()) return;
    if (!this.isNew) return void this.router.navigateByUrl(this.placeAfter(sale));
    const { series } = documentKind(tillScreen.name);
    const known = { ...this.dossier(), rows: {}, numbers: {} };
    // The sale is stored, so the next one begins even if its number is not known yet.
    this.dossier.set(await this.books.dossier({ records: [], numbers: { [series]: 1 } }).catch(() => known));
    this.whenDrawn(() => this.goods().searchAnew());
  };

  /** The screen after an edited sale: the one that the user came from, or the till if this device is one. */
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
    if (keys === 'Ctrl+S') panel.takePayment();
    else if (keys === 'F2' || (keys === 'Escape' && panel.isPaying())) this.search();
    else if (keys === 'F4') panel.chooseCustomer();
    else return;
    event.preventDefault();
  }

  private search(): void {
    this.panel()!.backToCart();
    this.whenDrawn(() => this.goods().focus());
  }

  /** The goods take the focus only after they are rendered as usable again. */
  private whenDrawn = (act: () => void) => afterNextRender(act, { injector: this.injector });
}
