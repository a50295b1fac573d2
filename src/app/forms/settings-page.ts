import { Component, computed, inject, input, signal } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import type { DeviceSettings } from '../../../books/core/settings.ts';
import { Notices } from '../core/services/notices.ts';
import { FormPage } from './form-page.ts';
import { Records } from './services/records.ts';
import { SettingService } from './services/setting.ts';
import { UnsavedEntries } from './unsaved-entries.ts';

type Changes = Partial<DeviceSettings>;

/** One thing that the organisation chooses: a switch or, with choices, one of several. */
export interface SettingField {
  field: keyof DeviceSettings;
  labelKey: string;
  noteKey?: string;
  choices?: readonly { value: DeviceSettings[keyof DeviceSettings]; labelKey: string; noteKey?: string }[];
  /** Only there while this other one is on. */
  needs?: keyof DeviceSettings;
  /** What changes along with it. */
  brings?: (value: unknown) => Changes;
}

export interface SettingsScreen {
  titleKey: string;
  fields: readonly SettingField[];
}

/** The page of every group of settings. It stores what was changed on it, and nothing else. */
@Component({
  selector: 'app-settings-page',
  imports: [FormPage, TranslocoPipe],
  template: `
    <app-form-page
      [heading]="screen().titleKey | transloco"
      [saveText]="'SAVE' | transloco"
      [isSaving]="entries.isSaving()"
      (save)="entries.save(store)"
      (leave)="changes.set({})"
    >
      @for (field of fields(); track field.field) {
        @if (field.choices; as choices) {
          <fieldset>
            <legend>{{ field.labelKey | transloco }}</legend>
            @for (choice of choices; track choice.value) {
              <label class="ticked">
                <input
                  type="radio"
                  [name]="field.field"
                  [checked]="settings()[field.field] === choice.value"
                  (change)="change(field, choice.value)"
                />
                <span>
                  {{ choice.labelKey | transloco }}
                  @if (choice.noteKey) {
                    <span class="note">{{ choice.noteKey | transloco }}</span>
                  }
                </span>
              </label>
            }
          </fieldset>
        } @else {
          <label class="ticked">
            <input #box type="checkbox" [checked]="settings()[field.field]" (change)="change(field, box.checked)" />
            <span>
              {{ field.labelKey | transloco }}
              @if (field.noteKey) {
                <span class="note">{{ field.noteKey | transloco }}</span>
              }
            </span>
          </label>
        }
      }
    </app-form-page>
  `,
  styles: `
    :host {
      display: contents;
    }
    .ticked + .ticked,
    .ticked + fieldset,
    fieldset + .ticked {
      margin-top: var(--s4);
    }
    fieldset {
      margin: 0;
      padding: 0;
      border: 0;
    }
    legend {
      margin-bottom: var(--s2);
      font-weight: 600;
    }
  `,
})
export class SettingsPage {
  readonly screen = input.required<SettingsScreen>();

  private readonly notices = inject(Notices);
  private readonly records = inject(Records);
  private readonly service = inject(SettingService);

  protected readonly changes = signal<Changes>({});
  protected readonly entries = inject(UnsavedEntries).watch(() => Object.keys(this.changes()).length > 0);
  /** As they will be. */
  protected readonly settings = computed<DeviceSettings>(() => ({
    ...this.records.office().settings,
    ...this.changes(),
  }));
  protected readonly fields = computed(() =>
    this.screen().fields.filter(({ needs }) => !needs || this.settings()[needs]),
  );

  protected change({ field, brings }: SettingField, value: unknown): void {
    this.changes.update((changes) => ({ ...changes, ...brings?.(value), [field]: value }));
  }

  protected readonly store = async (): Promise<void> => {
    const isSaved = await this.service.changeSettings(this.changes());
    this.notices.outcome({ status: isSaved ? 200 : 0 }, { key: 'SETTINGS_SAVED' });
    if (isSaved) this.changes.set({});
  };
}
