import { Component, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { Help } from '../help.ts';
import { OpenedBooks } from '../start-up.ts';

/** Where a start ends when the books cannot be opened: in a private window, with a full or a broken disk. */
@Component({
  selector: 'app-browser-not-support',
  imports: [TranslocoPipe],
  template: `
    <h1>{{ 'OOPS' | transloco }}</h1>
    @if (obstacle() === 'BROWSER_NOT_SUPPORTED') {
      <p>
        <strong>{{ 'BROWSER_WENT_WRONG' | transloco }}</strong>
      </p>
    }
    <p class="soft">{{ obstacle() | transloco }}</p>
    <a class="btn main" href="/">{{ 'TRY_AGAIN' | transloco }}</a>
    <button type="button" class="btn" (click)="help.showFeedback()">{{ 'CONTACT_US' | transloco }}</button>
  `,
  styleUrl: './access.css',
})
export class BrowserNotSupportComponent {
  protected readonly help = inject(Help);
  protected readonly obstacle = inject(OpenedBooks).obstacle;
}
