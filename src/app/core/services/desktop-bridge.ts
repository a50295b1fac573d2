import { inject, Injectable, type Injector, signal } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import type { Answered, Asked, Sent } from '../../../../protocol/line.ts';
import {
  configPath,
  socketPath,
  type ServerTrouble,
  type ShellChannel,
  type ShellMessages,
  type ShellRequests,
} from '../../../../protocol/shell.ts';
import { LocalCache, SessionCache } from '../caches.ts';
import { Line } from '../line.ts';
import { ownSocket, runKey } from '../own-socket.ts';
import { Installation } from './installation.ts';

/** The way to the desktop shell. In a browser build there is none: nothing is sent and nothing heard. */
@Injectable({ providedIn: 'root' })
export class DesktopBridgeService {
  private readonly settings = inject(Installation).settings;
  private readonly inDesktop = this.settings.buildType === 'DESKTOP';
  private readonly line = new Line<ShellRequests, ShellMessages>(
    () => ownSocket(socketPath),
    () => this.hasEnded(),
  );
  private readonly texts = inject(TranslocoService);

  readonly onShellMessage = this.line.on.bind(this.line) as Line<ShellRequests, ShellMessages>['on'];

  /** Why the server on this machine does not serve, while it does not. */
  readonly serverTrouble = signal<ServerTrouble | null>(null);

  constructor() {
    this.onShellMessage('server-trouble', (trouble) => this.serverTrouble.set(trouble));
    if (!this.inDesktop) return;
    this.line.connect();
    const choices = new Map(Object.entries(this.settings.choices));
    this.onShellMessage('choice-kept', ({ name, text }) => {
      if (text === null) choices.delete(name);
      else choices.set(name, text);
    });
    LocalCache.keepWith(choices, (name, text) => {
      this.sendMessage('keep-choice', { name, text }).catch(console.error);
    });
  }

  /** Some browsers end the lines of a page that is left or loaded anew: it never gets past this pause. */
  private async hasEnded(): Promise<boolean> {
    await new Promise((resolve) => setTimeout(resolve, 200));
    const isThere = await fetch(configPath, { headers: { Authorization: runKey() } }).then(
      ({ ok }) => ok,
      () => false,
    );
    if (!isThere) this.leave();
    return !isThere;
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
export async function meetShell(injector: Injector): Promise<void> {
  await injector.get(Installation).load();
  injector.get(DesktopBridgeService);
}
