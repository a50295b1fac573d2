import { Component, input, output } from '@angular/core';
import { MatMenuModule } from '@angular/material/menu';
import { TranslocoPipe } from '@jsverse/transloco';
import { keysText } from '../keys-text.ts';
import { Icon } from './icon.ts';
import type { IconName } from './icons.ts';

/** Something that can be done with the record that is open. */
export interface Way {
  titleKey: string;
  icon: IconName;
  /** Such as "Ctrl+M", where the record is open. */
  keys?: string;
  /** What is mostly done next, such as paying a bill: it has a button of its own. */
  isNext?: boolean;
  run: () => void;
}

/** What is done less often with a record, behind one button. */
@Component({
  selector: 'app-more-menu',
  imports: [Icon, MatMenuModule, TranslocoPipe],
  template: `
    <button
      type="button"
      class="btn bare"
      [attr.aria-label]="'ACTION' | transloco"
      [title]="'ACTION' | transloco"
      [matMenuTriggerFor]="menu"
    >
      <app-icon name="more_horiz" />
    </button>
    <mat-menu #menu xPosition="before">
      @for (way of ways(); track way.titleKey) {
        <button mat-menu-item (click)="chosen.emit(way)">
          <span class="with-key">
            <app-icon [name]="way.icon" /> <span class="grow">{{ way.titleKey | transloco }}</span>
            @if (way.keys) {
              <kbd>{{ keysText(way.keys) }}</kbd>
            }
          </span>
        </button>
      }
    </mat-menu>
  `,
  styles: `
    .with-key {
      display: flex;
      align-items: center;
      gap: var(--s3);
    }
  `,
})
export class MoreMenu {
  readonly ways = input.required<readonly Way[]>();
  readonly chosen = output<Way>();
  protected readonly keysText = keysText;
}
