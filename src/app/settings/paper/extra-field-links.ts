import { Component, inject } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { Icon } from '../../core/look/icon.ts';
import { ExtraFields } from '../../forms/extra-fields.ts';
import { Draft } from '../frame/draft.ts';

/** The fields that documents and their lines have beside the usual ones. Their dialog stores them at once. */
@Component({
  selector: 'app-extra-field-links',
  imports: [Icon, TranslocoPipe],
  template: `
    @for (kind of kinds; track kind.type) {
      <div>
        <button type="button" class="btn" (click)="fields.edit(kind.type)">
          <app-icon name="edit" /> {{ kind.titleKey | transloco }}
        </button>
        <span class="soft">{{ draft.stored().settings[kind.setting].join(', ') }}</span>
      </div>
    }
  `,
  styles: `
    div {
      display: flex;
      align-items: center;
      gap: var(--s3);
    }
    div + div {
      margin-top: var(--s2);
    }
  `,
})
export class ExtraFieldLinks {
  protected readonly draft = inject(Draft);
  protected readonly fields = inject(ExtraFields);
  protected readonly kinds = [
    { type: 'DOCUMENT', titleKey: 'INVOICES_CUSTOM_FIELD_NAME', setting: 'userCustomFields' },
    { type: 'LIST_ITEM', titleKey: 'LIST_ITEM_CUSTOM_FIELD_NAME', setting: 'listItemCustomField' },
  ] as const;
}
