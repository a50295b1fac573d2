import { inject, Injectable, Injector, provideAppInitializer, signal } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import type { Answered, Asked, Sent } from '../../../../protocol/line.ts';
import {
  socketPath,
  type ServerTrouble,
  type ShellChannel,
  type ShellMessages,
  type ShellRequests,
} from '../../../../protocol/shell.ts';
import { SessionCache } from '../caches.ts';
import { Line } from '../line.ts';
import { ownSocket } from '../own-socket.ts';
import { Installation } from './installation.ts';

/** The way to the desktop shell. In a browser build there is none: nothing is sent and nothing heard. */
@Injectable({ providedIn: 'root' })
export class DesktopBridgeService {
  private readonly inDesktop = inject(Installation).settings.buildType === 'DESKTOP';
  private readonly line = new Line<ShellRequests, ShellMessages>(
    () => ownSocket(socketPath),
    () => this.leave(),
  );
  private readonly texts = inject(TranslocoService);

  readonly onShellMessage = this.line.on.bind(this.line) as Line<ShellRequests, ShellMessages>['on'];

  /** Why the server on this machine does not serve, while it does not. */
  readonly serverTrouble = signal<ServerTrouble | null>(null);

  constructor() {
    this.onShellMessage('server-trouble', (trouble) => this.serverTrouble.set(trouble));
    if (this.inDesktop) this.line.connect();
  }

  /**
   * The program has ended, and whoever serves this address next is somebody else: nothing that is worth reading stays
   * behind, neither in the page nor in what the browser keeps for it.
   */
  private leave(): void {
    SessionCache.destroyAllCache();
    const farewell = new Blob([this.texts.translate('PROGRAM_HAS_ENDED')], { type: 'text/plain;charset=utf-8' });
    location.replace(URL.createObjectURL(farewell));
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
