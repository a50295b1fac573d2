/*
 * Builds the registration details, with the visitor's country among them, and sends them through
 * the login service's post, which adds the device facts. The country is awaited first, so no
 * registration leaves before the lookup has ended.
 */
import { inject, Injectable } from '@angular/core';
import { paths } from '../../../../protocol/wire.ts';
import { Installation } from '../../core/services/installation.ts';
import {
  getRegistrationDetails,
  getSocialLoginDetails,
  type GoogleUser,
  type SignUpForm,
} from '../account-requests.ts';
import { DataStoreService } from './data-store.ts';
import { LoginService, type AccountAnswer } from './login.ts';

/** Opens accounts for new organisations. */
@Injectable({ providedIn: 'root' })
export class RegisterService {
  private readonly client = inject(DataStoreService);
  private readonly installation = inject(Installation).settings;
  private readonly login = inject(LoginService);

  async register(form: SignUpForm): AccountAnswer {
    return this.login.post(paths.register, {}, getRegistrationDetails(form, await this.country()));
  }

  async registerWithGoogle(user: GoogleUser, organisation: string): AccountAnswer {
    return this.login.post(paths.socialRegister, {}, getSocialLoginDetails(user, organisation, await this.country()));
  }

  /** The code of the country that the visitor seems to be in. */
  private async country(): Promise<string> {
    // Without a configured lookup address no request is made and the country is 'US'. An answer
    // whose code is empty or absent gives 'US' too; a lookup that rejects is not caught here and
    // ends the registration.
    const { geolocationUrl } = this.installation;
    if (!geolocationUrl) return 'US';
    const place = await this.client.direct<{ country_code2: string }>('GET', geolocationUrl, { timeout: 3000 });
    return place.country_code2 || 'US';
  }
}
