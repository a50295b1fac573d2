import { Component, inject, signal } from '@angular/core';
import { MAT_DIALOG_DATA } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import type { Owner } from '../../../../protocol/books.ts';
import { status } from '../../../../protocol/wire.ts';
import { SessionService } from '../../core/books/session.ts';
import { DialogFrame } from '../../core/look/dialog-frame.ts';
import { LoadingBtn } from '../../core/look/loading-btn.ts';
import { AccountEntry } from '../entry/account-entry.ts';
import { EntryField, type Problem } from '../entry/entry-field.ts';
import { FormProblem } from '../entry/form-problem.ts';

/** Opens the account anew on a server that has lost it, and sends it the books that are here. */
@Component({
  selector: 'app-open-anew-dialog',
  imports: [DialogFrame, EntryField, FormProblem, LoadingBtn, TranslocoPipe],
  template: `
    <form novalidate (submit)="$event.preventDefault(); send()">
      <app-dialog [heading]="'SEND_BOOKS_TO_SERVER' | transloco">
        <div class="parts">
          <p>{{ 'SEND_BOOKS_TO_SERVER_TEXT' | transloco: owner }}</p>
          <app-entry-field
            first
            type="password"
            autocomplete="new-password"
            [(value)]="password"
            [(problem)]="problem"
          />
          <app-form-problem [problem]="problem()" />
        </div>
        <ng-container foot>
          <button type="submit" class="btn main" [loadingBtn]="isLoading()">{{ 'SEND_BOOKS' | transloco }}</button>
        </ng-container>
      </app-dialog>
    </form>
  `,
  styleUrl: './verify-email-dialog.css',
})
export class OpenAnewDialog {
  protected readonly owner = inject<Owner>(MAT_DIALOG_DATA);
  private readonly entry = inject(AccountEntry);
  private readonly session = inject(SessionService);
  protected readonly password = signal('');
  protected readonly problem = signal<Problem | null>(null);
  protected readonly isLoading = signal(false);

  protected async send(): Promise<void> {
    const password = this.password();
    this.problem.set(this.entry.missing({ password }) ?? this.entry.tooShort(password));
    if (this.problem() || this.isLoading()) return;
    this.isLoading.set(true);
    const reply = await this.session.openAnew(this.owner.orgId, password);
    this.isLoading.set(false);
    if (reply.status === status.wrongLogin) this.problem.set(this.entry.problem('INCORRECT_CREDENTIALS', 'password'));
    else if (reply.status !== status.done) this.problem.set(this.entry.refusal(reply, 'password'));
  }
}
