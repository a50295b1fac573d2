import { booleanAttribute, Component, computed, inject, input, model } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import { customFieldsOf, customFieldsText } from '../../../../../books/records/documents/document-form.ts';
import { withAllFields } from '../../../../../books/records/opened-forms.ts';
import { Icon } from '../../../core/look/icon.ts';
import { Records } from '../../../forms/services/records.ts';
import { ExtraFields } from '../../../forms/extra-fields.ts';

/** The organisation's own fields of a line, and the way to name more of them. */
@Component({
  selector: 'app-line-fields',
  imports: [Icon, TranslocoPipe],
  template: `
    @for (field of fields(); track field.key) {
      <label class="field">
        <span>{{ field.key }}</span>
        <input #text class="input" [value]="field.value" (input)="set(field.key, text.value)" />
      </label>
    }
    @if (fields().length || offersMore()) {
      <button type="button" class="btn bare" (click)="extraFields.edit('LIST_ITEM')">
        <app-icon name="add" /> {{ 'CUSTON_FIELD_SETTING' | transloco }}
      </button>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: end;
      gap: var(--s2);
    }
    .btn {
      margin-left: -9px;
    }
    .field {
      flex: 1 1 140px;
      max-width: 220px;
      margin-top: var(--s2);
    }
  `,
})
export class LineFields {
  /** The JSON text that lines keep them in. */
  readonly value = model<unknown>('');
  /** Also leads to the first field of one's own. */
  readonly offersMore = input(false, { transform: booleanAttribute });
  protected readonly extraFields = inject(ExtraFields);
  private readonly records = inject(Records);

  protected readonly fields = computed(() => {
    return withAllFields(customFieldsOf(this.value()), this.records.office().settings.listItemCustomField);
  });

  protected set(key: string, value: string): void {
    this.value.set(customFieldsText(this.fields().map((field) => (field.key === key ? { key, value } : field))));
  }
}
