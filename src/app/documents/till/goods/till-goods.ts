import {
  afterNextRender,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  Injector,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { numberText } from '../../../../../books/core/money/money-text.ts';
import type { Product, ProductCategory } from '../../../../../books/records/record-types.ts';
import { Books } from '../../../core/books/books.ts';
import { initialsOf } from '../../../core/initials.ts';
import { Icon } from '../../../core/look/icon.ts';
import { markedRow } from '../../../core/look/marked-row.ts';
import { SearchField } from '../../../core/look/search-field.ts';
import { DISPLAY_SETTINGS } from '../../../core/services/display-settings.ts';
import { Notices } from '../../../core/services/notices.ts';
import { QuickCreate } from '../../../forms/quick-create.ts';
import { Counter } from '../counter.ts';
import { tillScreen } from '../till-screen.ts';
import { ProductImages } from './product-images.ts';
import { coded, meant, type ProductTab, tabFinder, tabsOf } from './product-tabs.ts';

/** In pixels, as till-goods.css has them. */
const gap = 12;
const tileWidth = 150;
const rowHeight = 164 + gap;
/** Rows that are drawn above and below what can be seen. */
const spare = 2;

/** What there is to sell, in its categories, and the field that finds it. Only the tiles in sight are drawn. */
@Component({
  selector: 'app-till-goods',
  imports: [Icon, RouterLink, SearchField, TranslocoPipe],
  templateUrl: './till-goods.html',
  styleUrl: './till-goods.css',
})
export class TillGoods {
  /** How many of each product are in the cart. */
  readonly counts = input.required<ReadonlyMap<string, number>>();
  readonly chosen = output<Product>();

  private readonly books = inject(Books);
  private readonly notices = inject(Notices);
  private readonly injector = inject(Injector);
  protected readonly images = inject(ProductImages);
  protected readonly settings = inject(DISPLAY_SETTINGS);
  protected readonly numberText = numberText;
  private readonly quickCreate = inject(QuickCreate);
  private readonly search = viewChild.required(SearchField);
  private readonly scroller = viewChild.required<ElementRef<HTMLElement>>('area');

  protected readonly newProduct = { posUrl: tillScreen.places.new };
  protected readonly term = signal('');
  private readonly open = inject(Counter).tab;
  private readonly tabs = computed(() =>
    tabsOf(
      this.books.rows('product') as readonly unknown[] as readonly Product[],
      this.books.rows('productCategory') as readonly unknown[] as readonly ProductCategory[],
    ),
  );
  private readonly finder = computed(() => tabFinder(this.tabs()));
  protected readonly found = computed(() => this.finder()(this.term()));
  protected readonly shown = computed(() => this.openOf(this.found()));
  protected readonly products = computed(() => this.shown()?.products ?? []);
  protected readonly isEmpty = computed(() => !this.tabs().length);

  private readonly size = signal({ width: 0, height: 0 });
  protected readonly scrolled = signal(0);
  /** The tile that the keys are at; Tab leads to it, and past all others. */
  protected readonly marked = markedRow(this.products, ({ uniqueKeyProduct }) => uniqueKeyProduct);
  protected readonly columns = computed(() => Math.max(2, Math.floor((this.size().width + gap) / (tileWidth + gap))));
  /** The last tile makes a new product. */
  protected readonly height = computed(() => Math.ceil((this.products().length + 1) / this.columns()) * rowHeight);
  private readonly firstRow = computed(() => Math.max(0, Math.floor(this.scrolled() / rowHeight) - spare));
  protected readonly above = computed(() => this.firstRow() * rowHeight);
  private readonly first = computed(() => this.firstRow() * this.columns());
  private readonly end = computed(
    () => this.first() + (Math.ceil(this.size().height / rowHeight) + 1 + 2 * spare) * this.columns(),
  );
  protected readonly tiles = computed(() =>
    this.products()
      .slice(this.first(), this.end())
      .map((product, place) => ({ product, place: this.first() + place, initials: initialsOf(product.productName) })),
  );
  protected readonly showsNew = computed(() => this.end() > this.products().length);

  constructor() {
    const observer = new ResizeObserver(([{ contentRect }]) =>
      this.size.set({ width: contentRect.width, height: contentRect.height }),
    );
    inject(DestroyRef).onDestroy(() => observer.disconnect());
    afterNextRender(() => observer.observe(this.scroller().nativeElement));
  }

  focus(): void {
    this.search().focus();
  }

  searchAnew(): void {
    this.search().clear();
  }

  protected async make(): Promise<void> {
    const product = await this.quickCreate.product({ name: this.term().trim() });
    if (product) this.chosen.emit(product);
  }

  protected type(term: string): void {
    this.term.set(term);
    this.backToTop();
  }

  protected openTab(key: string): void {
    this.open.set(key);
    this.backToTop();
  }

  coded = (code: string): Product | undefined => coded(this.finder()(code), code);

  private openOf(found: readonly ProductTab[]): ProductTab | undefined {
    return found.find(({ key }) => key === this.open()) ?? found[0];
  }

  protected take(event: Event): void {
    event.preventDefault();
    if (!this.term().trim()) return;
    const product = meant(this.found(), this.products(), this.term());
    if (product) this.chosen.emit(product);
    else this.notices.warn('NO_SUCH_PRODUCT', true, { code: this.term().trim() });
    this.search().clear();
  }

  /** The arrows lead from tile to tile, and from the search into them. */
  protected press(event: KeyboardEvent, place = this.marked()): void {
    const steps: Record<string, number> = {
      ArrowLeft: -1,
      ArrowRight: 1,
      ArrowUp: -this.columns(),
      ArrowDown: this.columns(),
    };
    const step = steps[event.key];
    if (!step) return;
    event.preventDefault();
    if (place + step < 0) this.focus();
    else this.mark(Math.min(place + step, this.products().length - 1));
  }

  protected mark(place: number): void {
    if (!this.products().length) return;
    this.marked.set(place);
    const area = this.scroller().nativeElement;
    const top = Math.floor(place / this.columns()) * rowHeight;
    const least = top + rowHeight - area.clientHeight;
    if (area.scrollTop > top) area.scrollTop = top;
    else if (area.scrollTop < least) area.scrollTop = least;
    this.scrolled.set(area.scrollTop);
    const focus = () => area.querySelector<HTMLElement>(`[data-place="${place}"]`)?.focus({ preventScroll: true });
    afterNextRender(focus, { injector: this.injector });
  }

  /** Other goods: what was gone to is not among them. */
  private backToTop(): void {
    this.scroller().nativeElement.scrollTop = 0;
    this.scrolled.set(0);
    this.marked.set(0);
  }
}
