import { Component, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { Help } from '../help.ts';

/** Where a start ends on a device that cannot keep the books, such as in a private window. */
@Component({
  selector: 'app-browser-not-support',
  imports: [TranslocoPipe],
  template: `
    <h1>{{ 'OOPS' | transloco }}</h1>
    <p>
      <strong>{{ 'BROWSER_WENT_WRONG' | transloco }}</strong>
    </p>
    <p class="soft">{{ 'BROWSER_NOT_SUPPORTED' | transloco }}</p>
    <a class="btn main" href="/">{{ 'TRY_AGAIN' | transloco }}</a>
    <button type="button" class="btn" (click)="help.showFeedback()">{{ 'CONTACT_US' | transloco }}</button>
  `,
  styleUrl: './access.css',
})
export class BrowserNotSupportComponent {
  protected readonly help = inject(Help);
}
