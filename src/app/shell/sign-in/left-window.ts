import { inject, Injectable } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import { BooksLine } from '../../core/books/books-line.ts';
import { SessionService } from '../../core/books/session.ts';
import { Dialogs, type OpenDialog } from '../../core/services/dialogs.ts';
import { UnsavedEntries } from '../../forms/unsaved-entries.ts';

/**
 * A window whose account is gone follows it. Where something was entered it waits instead, out of sight, until the same
 * account has signed in again, in whichever window.
 */
@Injectable({ providedIn: 'root' })
export class LeftWindow {
  private readonly dialogs = inject(Dialogs);
  private readonly entries = inject(UnsavedEntries);
  private readonly session = inject(SessionService);
  private readonly texts = inject(TranslocoService);
  private curtain: OpenDialog<void> | null = null;

  constructor() {
    // The session has heard of it first.
    inject(BooksLine).on('opened', () => void this.look());
  }

  private async look(): Promise<void> {
    if (!this.session.isLeft()) return this.uncover();
    if (this.curtain) return;
    if (!this.entries.isInDanger()) return this.session.follow();
    const { SignInAgain } = await import('../../onboarding/sign-in/sign-in-again.ts');
    if (!this.session.isLeft()) return;
    const options = {
      width: '440px',
      panelClass: 'curtain',
      ariaLabel: this.texts.translate('SIGN_IN_TO_GO_ON'),
      autoFocus: 'input[type=password]',
      disableClose: true,
      closeOnNavigation: false,
    };
    this.curtain ??= this.dialogs.open<void>(SignInAgain, {}, options);
    document.body.classList.add('left');
    await this.curtain.result;
    this.uncover();
  }

  /** Typing goes on in the field where it was, which has to be seen for that. */
  private uncover(): void {
    document.body.classList.remove('left');
    this.curtain?.close();
    this.curtain = null;
  }
}
