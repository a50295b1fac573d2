import { afterNextRender, Component, ElementRef, inject, Injector, signal, viewChild } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActivationStart, NavigationEnd, NavigationSkipped, Router, RouterOutlet } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { filter } from 'rxjs';
import { Books } from '../core/books/books.ts';
import { LocalCache } from '../core/caches.ts';
import { EventHub } from '../core/services/events.ts';
import { Questions } from '../lists/questions.ts';
import { HeaderComponent } from './header.ts';
import { ShortcutService } from './shortcuts.ts';
import { SidebarComponent } from './sidebar.ts';
import { AccountNotice } from './sign-in/account-notice.ts';

const foldedKey = 'sidebar-folded';

/** What stands around every screen of a signed-in user. */
@Component({
  selector: 'app-private-layout',
  imports: [AccountNotice, HeaderComponent, RouterOutlet, SidebarComponent, TranslocoPipe],
  host: { '(document:keydown)': 'shortcuts.press($event)' },
  template: `
    <a class="skip btn" href="#content" (click)="$event.preventDefault(); content.focus()">
      {{ 'SKIP_TO_CONTENT' | transloco }}
    </a>
    <app-header role="banner" [isMenuShown]="!isFolded()" (toggleMenu)="toggleMenu()" />
    <app-account-notice />
    @if (!isFolded() && !isGivenAway()) {
      <app-sidebar />
    }
    <main #content id="content" tabindex="-1">
      @if (router.currentNavigation()) {
        <progress class="progress" [attr.aria-label]="'OPENING' | transloco"></progress>
      }
      <router-outlet />
    </main>
  `,
  styleUrl: './frame.css',
})
export class PrivateLayoutComponent {
  protected readonly router = inject(Router);
  protected readonly shortcuts = inject(ShortcutService);
  protected readonly isFolded = signal(LocalCache.getLocalCache(foldedKey) !== null);
  /** A screen that needs the width asks for it, until the next one opens. */
  protected readonly isGivenAway = signal(false);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly content = viewChild.required<ElementRef<HTMLElement>>('content');

  constructor() {
    // What the lists need is ready before somebody asks for one.
    void inject(Questions).getReady();
    const stop = inject(EventHub).on('hideSidebar', (hidden) => this.isGivenAway.set(hidden));
    this.router.events
      .pipe(
        filter((event) => event instanceof ActivationStart),
        takeUntilDestroyed(),
      )
      .subscribe({ next: () => this.turnPage(), complete: stop });
    const books = inject(Books);
    this.router.events.pipe(takeUntilDestroyed()).subscribe((event) => {
      // A link to the present screen is skipped.
      if (!(event instanceof NavigationEnd || event instanceof NavigationSkipped)) return;
      const notice = this.router.currentNavigation()?.extras.state?.['notice'];
      if (notice) void books.markRead(notice);
    });
    const injector = inject(Injector);
    this.router.events
      .pipe(
        filter((event) => event instanceof NavigationEnd),
        takeUntilDestroyed(),
      )
      .subscribe(() => afterNextRender(() => this.keepPlace(), { injector }));
  }

  /** However far the last page was scrolled, the next one begins at its top. */
  private turnPage(): void {
    this.isGivenAway.set(false);
    this.host.querySelector('main')?.scrollTo(0, 0);
  }

  /** What had the focus went with its screen: the keys go on in the next one, not at the top of the window. */
  private keepPlace(): void {
    if (document.activeElement === document.body) this.content().nativeElement.focus({ preventScroll: true });
  }

  protected toggleMenu(): void {
    const isShown = !this.isFolded() && !this.isGivenAway();
    this.isGivenAway.set(false);
    this.isFolded.set(isShown);
    if (isShown) LocalCache.setLocalCache(foldedKey, 'yes');
    else LocalCache.destroyLocalCache(foldedKey);
  }
}
