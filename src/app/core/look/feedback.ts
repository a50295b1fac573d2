import { Component, DestroyRef, inject, signal } from '@angular/core';
import { MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { paths, status } from '../../../../protocol/wire.ts';
import { Dialogs } from '../services/dialogs.ts';
import { FEEDBACK_POST } from '../services/feedback-post.ts';
import { Installation } from '../services/installation.ts';
import { Notices } from '../services/notices.ts';
import { PageTitle } from '../services/page-title.ts';
import { DialogFrame } from './dialog-frame.ts';
import { LoadingBtn } from './loading-btn.ts';

/** A suggestion or a problem, sent to the people who make Quirewell. */
@Component({
  selector: 'app-feedback',
  imports: [DialogFrame, LoadingBtn, TranslocoPipe],
  template: `
    <form
      novalidate
      (input)="notices.endRemarks()"
      (submit)="$event.preventDefault(); submit(email.value.trim(), message.value.trim())"
    >
      <app-dialog [heading]="'SUPPORT' | transloco">
        <p>{{ 'PLEASE_TELL_US_ABOUT' | transloco }}:</p>
        <ul>
          <li>{{ 'FEEDBACK_TXT_ONE' | transloco }}</li>
          <li>{{ 'FEEDBACK_TXT_TWO' | transloco }}</li>
          <li>{{ 'FEEDBACK_TXT_THREE' | transloco }}</li>
        </ul>
        <p class="note">{{ 'FEEDBACK_TXT_FOUR' | transloco }}</p>
        <label class="field">
          <span>{{ 'EMAIL' | transloco }}</span>
          <input
            #email
            class="input"
            type="email"
            autocomplete="email"
            [value]="user?.email ?? ''"
            [readonly]="!!user"
            [tabIndex]="user ? -1 : 0"
          />
        </label>
        <label class="field">
          <span>{{ 'SUGGESTION' | transloco }} / {{ 'ISSUES' | transloco }}</span>
          <textarea #message class="input" rows="4" (focus)="message.select()"></textarea>
        </label>
        <ng-container foot>
          <button type="submit" class="btn main" [loadingBtn]="isLoading()" [loadingText]="'SENDING' | transloco">
            {{ 'SEND' | transloco }}
          </button>
        </ng-container>
      </app-dialog>
    </form>
  `,
  styles: `
    ul {
      margin: var(--s1) 0 var(--s2);
      padding-left: 20px;
    }
    .field {
      margin-top: var(--s3);
    }
  `,
})
export class FeedbackComponent {
  private readonly server = inject(FEEDBACK_POST);
  protected readonly notices = inject(Notices);
  private readonly installation = inject(Installation).settings;
  private readonly dialogs = inject(Dialogs);
  private readonly texts = inject(TranslocoService);
  private readonly dialog = inject<MatDialogRef<unknown, { feedback_apply_successfully: boolean }>>(MatDialogRef);
  protected readonly user = this.server.user();
  protected readonly isLoading = signal(false);

  constructor() {
    const page = inject(PageTitle);
    const { title } = document;
    page.set('Feedback - Quirewell', [{ name: 'description', content: 'Feedback' }]);
    inject(DestroyRef).onDestroy(() => page.set(title));
  }

  protected async submit(email: string, message: string): Promise<void> {
    const fault = faultOf(email, message);
    if (fault) return this.notices.remark(fault, {}, 'error');
    if (!navigator.onLine) return this.notices.warn('NO_INTERNET', true);
    this.isLoading.set(true);
    const reply = await this.server.post(paths.feedback, {
      comment: `Desktop Suggestion/Issue - ${message}`,
      deviceVersion: `${this.installation.version} (Desktop)`,
      email,
      organizationId: String(this.user?.orgId ?? ''),
      ratings: '',
    });
    this.isLoading.set(false);
    if (reply.status === status.noMail) {
      return this.dialogs.tell([this.texts.translate('FEEDBACK_BY_MAIL'), { mail: this.installation.supportEmail }]);
    }
    if (reply.status !== status.done) return this.notices.error('SOMETHING_WENT_WRONG', true);
    this.notices.success('MESSAGE_SENT', true);
    this.dialog.close({ feedback_apply_successfully: true });
  }
}

function faultOf(email: string, message: string): string | null {
  if (!email) return 'PLEASE_ENTER_YOUR_EMAIL';
  if (!/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) return 'PLEASE_ENTER_VALID_EMAIL_ID';
  return message ? null : 'PLEASE_WRITE_YOUR_SUGGESTION_ISSUES';
}
