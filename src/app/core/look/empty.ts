import { Component, computed, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { shortcutTo, type Place } from '../places.ts';
import { keysText } from '../keys-text.ts';
import { Icon } from './icon.ts';
import type { IconName } from './icons.ts';

/** Where nothing stands yet: what belongs here, and one button to begin with. */
@Component({
  selector: 'app-empty',
  imports: [Icon, RouterLink, TranslocoPipe],
  host: { class: 'sheet empty' },
  template: `
    <app-icon [name]="icon()" />
    <h2>{{ titleKey() | transloco }}</h2>
    @if (textKey(); as key) {
      <p>{{ key | transloco }}</p>
    }
    @if (begin(); as place) {
      <a class="btn main" [routerLink]="place.address">
        {{ place.titleKey | transloco }}
        @if (keys()) {
          <kbd>{{ keys() }}</kbd>
        }
      </a>
    }
    <ng-content />
  `,
  styles: `
    :host {
      flex: none;
      margin-top: var(--s4);
    }
  `,
})
export class Empty {
  readonly icon = input<IconName>('receipt_long');
  readonly titleKey = input.required<string>();
  readonly textKey = input('');
  readonly begin = input<Pick<Place, 'address' | 'titleKey'>>();
  protected readonly keys = computed(() => keysText(shortcutTo(this.begin()?.address ?? '')));
}
