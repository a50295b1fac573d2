import { Component, computed, inject, input, output } from '@angular/core';
import { MatMenuModule } from '@angular/material/menu';
import { Router, RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { initialsOf } from '../core/initials.ts';
import { keysText } from '../core/keys-text.ts';
import { Icon } from '../core/look/icon.ts';
import { IconButton } from '../core/look/icon-button.ts';
import { isWanted } from '../core/places.ts';
import { EventHub } from '../core/services/events.ts';
import { Books } from '../core/books/books.ts';
import { SessionService } from '../core/books/session.ts';
import { Help } from './help.ts';
import { Language } from './language.ts';
import { Navigation } from './navigation.ts';
import { NotificationBell } from './notification-bell.ts';
import { SyncState } from '../core/sync/sync-state.ts';
import { Evnservice } from './sign-in/email-verification.ts';

/**
 * The kinds of account that can be made from anywhere: first whom and what everybody knows, then those that only
 * bookkeepers ask for.
 */
const accountKinds = [
  [
    { id: 12, titleKey: 'CUSTOMER' },
    { id: 13, titleKey: 'SUPPLIER' },
    { id: 7, titleKey: 'BANK' },
    { id: 11, titleKey: 'CASH' },
  ],
  [
    { id: 1, titleKey: 'SALES_ACCOUNT' },
    { id: 3, titleKey: 'PURCHASES_ACCOUNT', needs: 102 },
    { id: 5, titleKey: 'EXPENSE_ACCOUNT' },
    { id: 9, titleKey: 'INDIRECT_EXPENSE_ACCOUNT' },
    { id: 6, titleKey: 'INCOME_ACCOUNT' },
    { id: 8, titleKey: 'TAX_ACCOUNT' },
    { id: 15, titleKey: 'EQUITY_ACCOUNT' },
    { id: 17, titleKey: 'LOAN_ACCOUNT' },
    { id: 18, titleKey: 'DEPOSIT_ACCOUNT' },
    { id: 16, titleKey: 'FIXED_ASSET_ACCOUNT' },
    { id: 19, titleKey: 'CURRENT_ASSET_ACCOUNT' },
  ],
];

@Component({
  selector: 'app-header',
  imports: [Icon, IconButton, MatMenuModule, NotificationBell, RouterLink, SyncState, TranslocoPipe],
  templateUrl: './header.html',
  styleUrl: './header.css',
})
export class HeaderComponent {
  readonly isMenuShown = input.required<boolean>();
  readonly toggleMenu = output<void>();

  protected readonly navigation = inject(Navigation);
  protected readonly help = inject(Help);
  protected readonly keysText = keysText;
  protected readonly language = inject(Language);
  protected readonly session = inject(SessionService);
  protected readonly verification = inject(Evnservice);
  private readonly books = inject(Books);
  private readonly events = inject(EventHub);
  private readonly router = inject(Router);

  protected readonly email = computed(() => this.session.login()?.registered_email ?? '');
  protected readonly name = computed(() => String(this.books.singleton('organization')?.['org_name'] ?? ''));
  protected readonly initials = computed(() => initialsOf(this.name() || this.email()));
  protected readonly accountKinds = computed(() =>
    accountKinds.map((group) => group.filter((kind) => isWanted(kind, this.navigation.settings()))),
  );

  protected newAccount(kind: number): void {
    this.events.emit('accountType', kind);
    // Whoever is making one already goes on with what was typed.
    if (!this.router.url.startsWith('/accounts/add')) void this.router.navigateByUrl('/accounts/add');
  }
}
