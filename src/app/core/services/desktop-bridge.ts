import { inject, Injectable, Injector, provideAppInitializer } from '@angular/core';
import type { Answered, Asked, Sent } from '../../../../protocol/line.ts';
import { socketPath, type ShellChannel, type ShellMessages, type ShellRequests } from '../../../../protocol/shell.ts';
import { Line } from '../line.ts';
import { Installation } from './installation.ts';

/** The way to the desktop shell. In a browser build there is none: nothing is sent and nothing heard. */
@Injectable({ providedIn: 'root' })
export class DesktopBridgeService {
  private readonly inDesktop = inject(Installation).settings.buildType === 'DESKTOP';
  private readonly line = new Line<ShellRequests, ShellMessages>(
    () => new WebSocket(`ws://${location.host}${socketPath}`),
  );

  readonly onShellMessage = this.line.on.bind(this.line) as Line<ShellRequests, ShellMessages>['on'];

  constructor() {
    if (this.inDesktop) this.line.connect();
  }

  async sendMessage<C extends ShellChannel>(
    channel: C,
    payload: Asked<ShellRequests, C>,
  ): Promise<Answered<ShellRequests, C> | undefined> {
    return this.inDesktop ? this.line.ask(channel, ...([payload] as Sent<typeof payload>)) : undefined;
  }
}

/** Reads the settings, then meets the shell: both belong to the start of the window. */
export const provideInstallation = () =>
  provideAppInitializer(async () => {
    const injector = inject(Injector);
    await injector.get(Installation).load();
    injector.get(DesktopBridgeService);
  });
