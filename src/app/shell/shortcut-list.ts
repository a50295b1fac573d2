import { Component, inject } from '@angular/core';
import { MAT_DIALOG_DATA } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { DialogFrame } from '../core/look/dialog-frame.ts';
import { keysText } from '../core/keys-text.ts';
import { placeGroups, placesOf, type Place } from '../core/places.ts';
import { Navigation } from './navigation.ts';

const inLists = [
  { titleKey: 'FROM_ROW_TO_ROW', keys: '↑+↓' },
  { titleKey: 'OPEN_THE_ROW', keys: 'Enter' },
];

/** All keys that open something for this organisation, in the order of the menu. */
@Component({
  selector: 'app-shortcut-keys-list',
  imports: [DialogFrame, TranslocoPipe],
  template: `
    <app-dialog [heading]="'SHORTCUT_KEYS' | transloco">
      <div class="columns">
        @for (rows of groups; track $index) {
          <dl>
            @for (row of rows; track row.keys) {
              <div>
                <dt>{{ row.titleKey | transloco }}</dt>
                <dd>
                  @for (key of keysText(row.keys).split(' '); track key) {
                    <kbd>{{ key }}</kbd>
                  }
                </dd>
              </div>
            }
          </dl>
        }
      </div>
    </app-dialog>
  `,
  styles: `
    .columns {
      columns: 3 240px;
      column-gap: var(--s6);
    }
    dl {
      margin: 0 0 var(--s4);
      break-inside: avoid;
    }
    dl > div {
      display: flex;
      justify-content: space-between;
      gap: var(--s2);
      padding: 4px 0;
    }
    dd {
      display: flex;
      gap: 3px;
      margin: 0;
    }
  `,
})
export class ShortcutKeysListComponent {
  private readonly navigation = inject(Navigation);
  protected readonly keysText = keysText;
  protected readonly groups = [
    inLists,
    ...placeGroups.map((group) => placesOf(group).filter((place) => place.keys && this.navigation.isOpen(place))),
    inject<readonly Pick<Place, 'titleKey' | 'keys'>[]>(MAT_DIALOG_DATA),
  ].filter((rows) => rows.length);
}
