import { Component, inject } from '@angular/core';
import { Router, RouterLink, RouterOutlet } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { hasScreen } from '../core/built-places.ts';
import { Installation } from '../core/services/installation.ts';
import { Help } from './help.ts';
import { Language } from './language.ts';

const pages = [
  { address: '/about-us', titleKey: 'ABOUT_US' },
  { address: '/privacy-policy', titleKey: 'PRIVACY_POLICY' },
  { address: '/terms-and-conditions', titleKey: 'TERMS_AND_CONDITIONS' },
];

/** What people see before they are signed in: what Quirewell is on the left, what they do on the right. */
@Component({
  selector: 'app-public-layout',
  imports: [RouterLink, RouterOutlet, TranslocoPipe],
  templateUrl: './public-layout.html',
  styleUrl: './public-layout.css',
})
export class PublicLayoutComponent {
  protected readonly help = inject(Help);
  protected readonly language = inject(Language);
  protected readonly version = inject(Installation).settings.version;
  /** As it is written in the language beside it. */
  protected figure = (amount: number): string =>
    amount.toLocaleString(this.language.active(), { minimumFractionDigits: 2, useGrouping: true });
  private readonly router = inject(Router);
  protected readonly pages = pages.filter(({ address }) => hasScreen(this.router.config, address));
}
