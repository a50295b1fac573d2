import { inject, Injectable } from '@angular/core';
import { paths } from '../../../../protocol/wire.ts';
import { getRegistrationDetails, getSocialLoginDetails, type GoogleUser, type SignUpForm } from './account-requests.ts';
import { LoginService, type AccountAnswer } from './login.ts';
import { Server } from './server.ts';

/** Opens accounts for new organisations. */
@Injectable({ providedIn: 'root' })
export class RegisterService {
  private readonly server = inject(Server);
  private readonly login = inject(LoginService);

  async register(form: SignUpForm): AccountAnswer {
    return this.login.post(paths.register, {}, getRegistrationDetails(form, await this.server.country()));
  }

  async registerWithGoogle(user: GoogleUser, organisation: string): AccountAnswer {
    const country = await this.server.country();
    return this.login.post(paths.socialRegister, {}, getSocialLoginDetails(user, organisation, country));
  }
}
