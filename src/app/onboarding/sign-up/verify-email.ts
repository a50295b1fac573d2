import { Component } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { EntryDone } from '../entry/entry-done.ts';

/** Says that the mail with the verification link is on its way. */
@Component({
  selector: 'app-verify-email',
  imports: [EntryDone, RouterLink, TranslocoPipe],
  template: `
    <app-entry-done
      [heading]="'REGISTRATION_SUCCESSFUL_TITLE' | transloco"
      [text]="'VERIFICATION_MAIL_ON_ITS_WAY' | transloco"
    >
      <a routerLink="/home/login">{{ 'BACK_TO_SIGN_IN' | transloco }}</a>
      <a routerLink="/home/register/send-verify-email">{{ 'SEND_MAIL_AGAIN' | transloco }}</a>
    </app-entry-done>
  `,
})
export class VerifyEmailComponent {}
