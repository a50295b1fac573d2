import { Component, effect, inject } from '@angular/core';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import type { Owner } from '../../../../protocol/books.ts';
import { today } from '../../../../books/core/days/days.ts';
import { dayLabel } from '../../../../books/core/days/typed-day.ts';
import { SessionService } from '../../core/books/session.ts';
import { Icon } from '../../core/look/icon.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { SyncStatus } from '../../core/sync/sync-status.ts';
import { Evnservice } from './email-verification.ts';

/**
 * Stands below the header while the server does not know the account or its login, or its address has to be verified, for
 * which it asks once by itself.
 */
@Component({
  selector: 'app-account-notice',
  imports: [Icon, TranslocoPipe],
  template: `
    @if (status.unknownToServer()) {
      <button type="button" (click)="openAnew()">
        <app-icon name="warning" />
        {{ 'BOOKS_UNKNOWN_BANNER' | transloco }} <u>{{ 'SEND_BOOKS_TO_SERVER' | transloco }}</u>
      </button>
    } @else if (status.clockInDoubt()) {
      <button type="button" (click)="session.logoutUser()">
        <app-icon name="warning" />
        {{ 'CLOCK_IN_DOUBT_BANNER' | transloco: { day: today() } }} <u>{{ 'SIGN_IN_ANEW' | transloco }}</u>
      </button>
    } @else if (verification.isDue()) {
      <button type="button" (click)="verification.ask()">
        <app-icon name="mail" />
        {{ 'EMAIL_NOT_VERIFIED_BANNER' | transloco }} <u>{{ 'VERIFY_YOUR_EMAIL_NOW' | transloco }}</u>
      </button>
    }
  `,
  styles: `
    button {
      display: flex;
      align-items: center;
      justify-content: center;
      gap: var(--s2);
      width: 100%;
      padding: var(--s2);
      border: 0;
      background: var(--warn-wash);
      color: var(--warn);
      font: inherit;
      cursor: pointer;
    }
  `,
})
export class AccountNotice {
  protected readonly status = inject(SyncStatus);
  protected readonly verification = inject(Evnservice);
  protected readonly session = inject(SessionService);
  private readonly dialogs = inject(Dialogs);
  private readonly texts = inject(TranslocoService);

  constructor() {
    effect(() => {
      if (this.verification.isDue()) void this.verification.ask();
    });
  }

  protected today = (): string => dayLabel(today(), false, this.texts.getActiveLang());

  protected openAnew(): void {
    const dialog = import('../../onboarding/sign-in/open-anew-dialog.ts').then((file) => file.OpenAnewDialog);
    const { registered_email: email, organization_name: organisation, user } = this.session.login()!;
    const owner: Owner = { orgId: user.orgId, email, organisation };
    this.dialogs.open(dialog, owner, { width: '560px' });
  }
}
