import { Injectable } from '@angular/core';
import { type AppConfig, configPath } from '../../../../protocol/shell.ts';
import { runKey } from '../own-socket.ts';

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
    choices: {},
  };

  /** The shell does not know this browser. */
  isClosed = false;

  async load(): Promise<void> {
    const reply = await fetch(configPath, { headers: { Authorization: runKey() } });
    this.isClosed = reply.status === 403;
    if (reply.headers.get('content-type')?.includes('json')) this.settings = await reply.json();
  }
}
