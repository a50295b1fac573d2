import { inject, Injectable } from '@angular/core';
import { Dialogs, type OpenDialog } from '../core/services/dialogs.ts';
import { FEEDBACK_POST, type FeedbackPost } from '../core/services/feedback-post.ts';
import { AuthService } from '../core/books/auth.ts';
import { Server } from '../core/books/server.ts';

interface Offer {
  titleKey: string;
  keys: string;
  open: () => void | Promise<void>;
}

/** What people turn to when they do not get on. */
@Injectable({ providedIn: 'root' })
export class Help {
  private readonly dialogs = inject(Dialogs);
  /** All keys, as long as somebody looks at them. */
  private list: OpenDialog<unknown> | undefined;

  readonly showFeedback = (): void => {
    const dialog = import('../core/look/feedback.ts').then((file) => file.FeedbackComponent);
    this.dialogs.open(dialog, {}, { width: '480px' });
  };

  readonly showNews = (): void => {
    const dialog = import('./whats-new.ts').then((file) => file.WhatsNewComponent);
    this.dialogs.open(dialog, {}, { width: '600px' });
  };

  readonly shortcuts: Offer = {
    titleKey: 'SHORTCUT_KEYS',
    keys: '?',
    open: async (): Promise<void> => {
      if (this.list) return this.list.close();
      const dialog = import('./shortcut-list.ts').then((file) => file.ShortcutKeysListComponent);
      this.list = this.dialogs.open(dialog, this.offers, { width: '880px', onlyShows: true });
      await this.list.result;
      this.list = undefined;
    },
  };

  readonly offers: readonly Offer[] = [
    this.shortcuts,
    { titleKey: 'FEEDBACK', keys: 'Shift+F', open: this.showFeedback },
  ];
}

export const provideFeedbackDesk = () => ({
  provide: FEEDBACK_POST,
  useFactory: (auth = inject(AuthService), server = inject(Server)): FeedbackPost => ({
    user: () => auth.login()?.user ?? null,
    post: (path, body) => server.request('POST', path, { body }),
  }),
});
