import { Component, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../core/look/icon.ts';

/** Read anew each time: there may be an installer by now, or a newer one. */
async function installerAddress(): Promise<string> {
  const reply = await fetch(`assets/desktop-app-confg.json?t=${Date.now()}`);
  const address = URL.parse((await reply.json())['downloadURL']);
  return address?.protocol === 'https:' ? address.href : '';
}

/** Where the program for the desktop comes from. */
@Component({
  selector: 'app-download-app',
  imports: [Icon, RouterLink, TranslocoPipe],
  template: `
    <h1>{{ 'DOWNLOAD_DESKTOP' | transloco }}</h1>
    <h2>Windows</h2>
    <p>{{ 'DOWNLOAD_DESKTOP_TXT' | transloco }}</p>
    @if (isMissing()) {
      <p role="alert">{{ 'NO_INSTALLER_YET' | transloco }}</p>
    }
    <button type="button" class="btn main" (click)="download()">
      <app-icon name="download" /> {{ 'DOWNLOAD' | transloco }}
    </button>
    <a class="btn bare" routerLink="/">{{ 'GO_BACK' | transloco }}</a>
  `,
  styleUrl: './text-page.css',
})
export class DownloadAppComponent {
  protected readonly isMissing = signal(false);

  protected async download(): Promise<void> {
    const address = await installerAddress().catch(() => '');
    this.isMissing.set(!address);
    if (address) window.open(address, '_blank', 'noopener');
  }
}
