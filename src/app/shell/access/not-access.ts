import { Component, DestroyRef, inject } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { EventHub } from '../../core/services/events.ts';
import { Installation } from '../../core/services/installation.ts';
import { SessionService } from '../../core/books/session.ts';

const stepKeys = [
  'SYNC_PHONE_STEP_1',
  'SYNC_PHONE_STEP_2',
  'SYNC_PHONE_STEP_3',
  'SYNC_PHONE_STEP_4',
  'SYNC_PHONE_STEP_5',
];

/** For an account whose books begin on a phone, which has to send them once before they can open here. */
@Component({
  selector: 'app-not-access',
  imports: [TranslocoPipe],
  template: `
    <h1>{{ 'SYNC_PHONE_FIRST' | transloco }}</h1>
    <p>{{ 'SYNC_PHONE_FIRST_WHY' | transloco: names }}</p>
    <h2>{{ 'SYNC_PHONE_STEPS' | transloco }}</h2>
    <ol>
      @for (key of stepKeys; track key) {
        <li>{{ key | transloco: names }}</li>
      }
    </ol>
    <p class="note">{{ 'SYNC_PHONE_NOTE' | transloco }}</p>
    <button type="button" class="btn danger" (click)="session.logoutUser()">{{ 'LOGOUT' | transloco }}</button>
  `,
  styleUrl: './access.css',
})
export class NotAccessComponent {
  protected readonly session = inject(SessionService);
  protected readonly stepKeys = stepKeys;
  protected readonly names = {
    email: this.session.login()?.registered_email ?? '',
    support: inject(Installation).settings.supportEmail,
  };

  constructor() {
    const router = inject(Router);
    // The phone has sent the books meanwhile.
    const stop = inject(EventHub).on('syncProcessComplete', (isComplete) => {
      if (isComplete) void router.navigateByUrl('/dashboard');
    });
    inject(DestroyRef).onDestroy(stop);
  }
}
