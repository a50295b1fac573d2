import { inject, Injectable, Injector, provideAppInitializer } from '@angular/core';
import { type ShellAnswer, type ShellChannel, type ShellPayload, socketPath } from '../../../../protocol/shell.ts';
import { LocalCache } from '../caches.ts';
import { ShellLink } from '../shell-link.ts';
import { Installation } from './installation.ts';

/** The way to the desktop shell. In a browser build there is none: nothing is sent and nothing heard. */
@Injectable({ providedIn: 'root' })
export class DesktopBridgeService {
  private readonly inDesktop = inject(Installation).settings.buildType === 'DESKTOP';
  private readonly link = new ShellLink(() => new WebSocket(`ws://${location.host}${socketPath}`));

  readonly onShellMessage = this.link.onShellMessage.bind(this.link);

  constructor() {
    if (!this.inDesktop) return;
    this.onShellMessage('device-facts', (_, facts) => {
      LocalCache.setLocalCache('osDetails', JSON.stringify(facts));
      // The shell has told the browser to agree: the books are not to be cleared away when the disk runs full.
      void navigator.storage.persist();
    });
    this.link.connect();
  }

  async sendMessage<C extends ShellChannel>(channel: C, payload: ShellPayload<C>): Promise<ShellAnswer<C> | undefined> {
    return this.inDesktop ? this.link.invokeShell(channel, payload) : undefined;
  }
}

/** Reads the settings, then meets the shell: both belong to the start of the window. */
export const provideInstallation = () =>
  provideAppInitializer(async () => {
    const injector = inject(Injector);
    await injector.get(Installation).load();
    injector.get(DesktopBridgeService);
  });
