import { afterNextRender, Component, computed, effect, ElementRef, inject } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router, RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { Dialogs } from '../services/dialogs.ts';
import { Notices, type Toast } from '../services/notices.ts';
import { Icon } from './icon.ts';
import type { IconName } from './icons.ts';

const icons: Record<Exclude<Toast['kind'], 'busy'>, IconName> = {
  success: 'check_circle',
  error: 'error',
  info: 'info',
  warning: 'warning',
};

/** How long a message has been there; some have no end of their own. */
const stayOf = (toast: Element): Animation | undefined => toast.getAnimations()[0];

/** The messages of `Notices`; each leaves by itself, but not while the mouse rests on it. */
@Component({
  selector: 'app-toasts',
  imports: [Icon, RouterLink, TranslocoPipe],
  host: { popover: 'manual', 'aria-live': 'polite' },
  template: `
    @for (toast of notices.toasts(); track toast) {
      <div [class]="toast.kind" [class.stays]="toast.stays" (animationend)="notices.close(toast)">
        @if (toast.kind === 'busy') {
          <span class="spinner" aria-hidden="true"></span>
        } @else {
          <app-icon [name]="icons[toast.kind]" />
        }
        <p>
          @if (toast.title && toast.kind !== 'success') {
            <strong>{{ toast.title }}</strong>
          }
          {{ toast.message }}
          @for (way of toast.ways; track way) {
            <a class="way" [routerLink]="way.address" [state]="way.state" (click)="leave(toast)">{{ way.title }}</a>
          }
        </p>
        <button type="button" class="btn bare" [attr.aria-label]="'CLOSE' | transloco" (click)="notices.close(toast)">
          <app-icon name="close" />
        </button>
      </div>
    }
  `,
  styleUrl: './toasts.css',
})
export class Toasts {
  private readonly dialogs = inject(Dialogs);
  protected readonly notices = inject(Notices);
  protected readonly icons = icons;

  constructor() {
    const host: HTMLElement = inject(ElementRef).nativeElement;
    // Beside the application, which is silent for screen readers while a dialog is open.
    afterNextRender(() => document.body.append(host));
    // Runs before the new message is drawn: a live region must be there first. Shown anew, it lies above every dialog.
    const newest = computed(() => this.notices.toasts().at(-1));
    effect(() => {
      const isWanted = !!newest();
      if (!host.isConnected) return;
      const stayed = [...host.children].map((toast) => ({ toast, time: stayOf(toast)?.currentTime }));
      host.hidePopover();
      if (!isWanted) return;
      host.showPopover();
      // What has been read for a while is not new again.
      for (const { toast, time } of stayed) {
        const stay = stayOf(toast);
        if (stay && time) stay.currentTime = time;
      }
    });
    inject(Router)
      .events.pipe(takeUntilDestroyed())
      .subscribe((event) => event instanceof NavigationEnd && this.notices.arrive(event.urlAfterRedirects));
  }

  /** The newest message can lie above a dialog, which belongs to the screen that is left. */
  protected leave(toast: Toast): void {
    this.notices.close(toast);
    this.dialogs.leaveScreen();
  }
}
