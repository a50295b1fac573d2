import { Injectable } from '@angular/core';
import { type AppConfig, configPath } from '../../../../protocol/shell.ts';

/** The settings of this installation, read before the first screen shows. */
@Injectable({ providedIn: 'root' })
export class Installation {
  /** These hold where no shell answers. */
  settings: AppConfig = {
    buildType: 'WEB',
    googleOauthUrl: '',
    supportEmail: 'support@quirewell.example',
    version: '',
    choosesPasswords: false,
  };

  async load(): Promise<void> {
    const reply = await fetch(configPath);
    if (reply.headers.get('content-type')?.includes('json')) this.settings = await reply.json();
  }
}
