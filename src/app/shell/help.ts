import { inject, Injectable } from '@angular/core';
import { CommonService } from '../core/services/common.ts';
import { FEEDBACK_DESK, type FeedbackDesk } from '../core/services/feedback-desk.ts';
import { AuthService } from '../core/books/auth.ts';
import { Server } from '../core/books/server.ts';

/** What people turn to when they do not get on. */
@Injectable({ providedIn: 'root' })
export class Help {
  private readonly common = inject(CommonService);

  readonly showFeedback = async (): Promise<void> => {
    const { FeedbackComponent } = await import('../core/look/feedback.ts');
    this.common.showDialog(FeedbackComponent, {}, { width: '480px' });
  };

  readonly offers = [
    {
      titleKey: 'SHORTCUT_KEYS',
      keys: '?',
      open: async (): Promise<void> => {
        const { ShortcutKeysListComponent } = await import('./shortcut-list.ts');
        this.common.showDialog(ShortcutKeysListComponent, {}, { width: '880px' });
      },
    },
    { titleKey: 'FEEDBACK', keys: 'Shift+F', open: this.showFeedback },
  ];
}

export const provideFeedbackDesk = () => ({
  provide: FEEDBACK_DESK,
  useFactory: (auth = inject(AuthService), server = inject(Server)): FeedbackDesk => ({
    user: () => auth.login()?.user ?? null,
    post: (path, body) => server.request('POST', path, { body }),
  }),
});
