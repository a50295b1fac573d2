import { inject, Injectable } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import { status } from '../../../protocol/wire.ts';
import { refusalOf } from '../core/account-replies.ts';
import { LoginService } from '../core/books/login.ts';
import { SessionService } from '../core/books/session.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';

/** Whoever is signed in and has forgotten the password has a link for a new one sent to the address of the account. */
@Injectable({ providedIn: 'root' })
export class PasswordMail {
  private readonly dialogs = inject(Dialogs);
  private readonly login = inject(LoginService);
  private readonly notices = inject(Notices);
  private readonly session = inject(SessionService);
  private readonly texts = inject(TranslocoService);

  async offer(): Promise<void> {
    const email = this.session.login()?.registered_email ?? '';
    const isWanted = await this.dialogs.confirm({
      title: this.texts.translate('FORGOT_PASSWORD'),
      text: [this.texts.translate<string>('FORGOT_PASSWORD_INTRO'), { strong: email }],
      confirmButtonText: this.texts.translate('SEND_LINK'),
    });
    if (!isWanted) return;
    if (!navigator.onLine) return this.notices.warn('NO_INTERNET', true);
    const reply = await this.login.forgotPassword({ email });
    if (reply.status === status.done && reply.mailSent === false) this.notices.warn('MAIL_HAS_NOT_LEFT', true);
    else if (reply.status === status.done) this.notices.success('PASSWORD_MAIL_SENT', true, { email });
    else if (reply.status === status.noMail) this.notices.error('NO_MAIL_FOR_PASSWORD', true);
    else this.notices.error(refusalOf(reply) ?? 'SOMETHING_WENT_WRONG', true);
  }
}
