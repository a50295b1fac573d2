import { Component, effect, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../../core/look/icon.ts';
import { CommonService } from '../../core/services/common.ts';
import { Evnservice } from './email-verification.ts';

/** Stands below the header while an address has to be verified, and asks for it once by itself. */
@Component({
  selector: 'app-verify-email-notice',
  imports: [Icon, TranslocoPipe],
  template: `
    @if (verification.isDue()) {
      <button type="button" (click)="verifyMail()">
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
export class VerifyEmailNotice {
  protected readonly verification = inject(Evnservice);
  private readonly common = inject(CommonService);

  constructor() {
    effect(() => {
      if (this.verification.isDue()) void this.verifyMail();
    });
  }

  protected async verifyMail(): Promise<void> {
    const { ResendVerificationEmailDialogComponent } = await import('../../onboarding/sign-in/verify-email-dialog.ts');
    this.common.showDialog(ResendVerificationEmailDialogComponent, {}, { width: '560px', disableClose: true });
  }
}
