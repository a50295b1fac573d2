import { Component, computed, inject } from '@angular/core';
import { MatMenuModule } from '@angular/material/menu';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import type { DeviceSettings } from '../../../books/core/settings/settings.ts';
import { Books } from '../core/books/books.ts';
import { Icon } from '../core/look/icon.ts';
import { AskedSlice } from '../lists/asked-slice.ts';
import { handOverAll } from '../lists/list-filter.ts';
import type { Questions } from '../lists/questions.ts';
import { Navigation } from './navigation.ts';
import { reasons } from './notifications.ts';

/** Tells what waits for the user, and leads there. What is settled goes by itself. */
@Component({
  selector: 'app-notification-bell',
  imports: [Icon, MatMenuModule, RouterLink, TranslocoPipe],
  template: `
    <button
      type="button"
      class="btn bare"
      [attr.aria-label]="('NOTIFICATIONS' | transloco) + (waiting().length ? ' ' + waiting().length : '')"
      [title]="'NOTIFICATIONS' | transloco"
      [matMenuTriggerFor]="panel"
    >
      <app-icon name="notifications" />
      @if (waiting().length) {
        <span class="count" aria-hidden="true">{{ waiting().length }}</span>
      }
    </button>
    <mat-menu #panel xPosition="before" class="wide">
      <p class="title" role="presentation">{{ 'NOTIFICATIONS' | transloco }}</p>
      @for (one of waiting(); track one.titleKey) {
        <a mat-menu-item [routerLink]="one.address" (click)="one.isOfAllTime && handOverAll(books)">
          <span class="one">
            <app-icon [name]="one.icon" />
            <span>
              <b>{{ one.titleKey | transloco }}</b>
              {{ one.textKey | transloco: one.of }}
            </span>
          </span>
        </a>
      } @empty {
        <p class="soft" role="presentation">{{ (asked.slice() ? 'NOTHING_WAITS' : 'PREPARING_DATA') | transloco }}</p>
      }
    </mat-menu>
  `,
  styles: `
    .btn {
      position: relative;
      width: var(--control);
      padding: 0;
    }
    .count {
      position: absolute;
      top: 2px;
      right: 0;
      min-width: 16px;
      padding: 0 4px;
      border-radius: 8px;
      background: var(--bad);
      color: var(--sheet);
      font-size: 11px;
      font-weight: 600;
      line-height: 16px;
    }
    .one {
      display: flex;
      gap: var(--s3);
      padding: var(--s2) 0;
      white-space: normal;
      text-wrap: pretty;
    }
    b {
      display: block;
      font-weight: 600;
    }
    p {
      padding: var(--s2) var(--s3);
    }
    .title {
      padding-bottom: 0;
      color: var(--ink-faint);
      font-size: var(--text-s);
    }
  `,
})
export class NotificationBell {
  private readonly navigation = inject(Navigation);
  protected readonly books = inject(Books);
  protected readonly handOverAll = handOverAll;

  protected readonly asked = new AskedSlice(
    () => this.navigation.settings(),
    (questions, settings) => this.find(questions, settings),
  );
  protected readonly waiting = computed(() => this.asked.slice() ?? []);

  /** One after the other, so that whoever opens a list meanwhile does not wait for all of them. */
  private async find(questions: Questions, settings: DeviceSettings) {
    const found = [];
    for (const { isFor = () => true, find, ...reason } of reasons) {
      const told = isFor(settings) ? await find(questions) : null;
      if (told) found.push({ ...reason, of: {}, ...told });
    }
    return found;
  }
}
