import { Component, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { Help } from '../help.ts';
import { SessionService } from '../../core/books/session.ts';

/** Where a start ends when the books cannot be opened, with a full or a broken disk. */
@Component({
  selector: 'app-browser-not-support',
  imports: [TranslocoPipe],
  template: `
    <h1>{{ 'OOPS' | transloco }}</h1>
    <p class="soft">{{ obstacle() ?? 'BOOKS_UNREADABLE' | transloco }}</p>
    <a class="btn main" href="/">{{ 'TRY_AGAIN' | transloco }}</a>
    @if (obstacle() !== 'BROWSER_NOT_LET_IN') {
      <button type="button" class="btn" (click)="help.showFeedback()">{{ 'CONTACT_US' | transloco }}</button>
    }
  `,
  styleUrl: './access.css',
})
export class BrowserNotSupportComponent {
  protected readonly help = inject(Help);
  protected readonly obstacle = inject(SessionService).obstacle;
}
