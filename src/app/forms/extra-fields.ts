import {
  afterNextRender,
  Component,
  type ElementRef,
  inject,
  Injectable,
  Injector,
  signal,
  viewChildren,
} from '@angular/core';
import { MAT_DIALOG_DATA, MatDialogRef } from '@angular/material/dialog';
import { TranslocoPipe } from '@jsverse/transloco';
import { FormDialog } from '../core/look/form-dialog.ts';
import { Icon } from '../core/look/icon.ts';
import { IconButton } from '../core/look/icon-button.ts';
import { Dialogs } from '../core/services/dialogs.ts';
import { sameName } from '../../../books/records/people/names.ts';
import { Records } from './services/records.ts';
import { SettingService } from './services/setting.ts';

const kinds = {
  DOCUMENT: {
    setting: 'userCustomFields',
    titleKey: 'INVOICES_CUSTOM_FIELD_NAME',
    noteKey: 'CREATE_NEW_FIELDS_FOR_YOUR_INVOICE',
  },
  LIST_ITEM: {
    setting: 'listItemCustomField',
    titleKey: 'LIST_ITEM_CUSTOM_FIELD_NAME',
    noteKey: 'CREATE_NEW_FIELDS_FOR_YOUR_LIST_ITEM',
  },
} as const;
type ExtraFieldKind = keyof typeof kinds;

const most = 5;

/** What is wrong with the names of extra fields, as the key of a text. Values are kept by name: no two may be alike. */
export function extraFieldProblem(names: readonly string[]): string | null {
  if (names.some((name) => !name.trim())) return 'FIELD_NAME_CANNOT_BE_EMPTY';
  const isRepeated = names.some((name, place) => names.slice(0, place).some((other) => sameName(other, name)));
  return isRepeated ? 'FIELD_ALREADY_EXISTS' : null;
}

/** Names the fields that documents or their lines have beside the usual ones. */
@Component({
  selector: 'app-add-custom-field',
  imports: [FormDialog, Icon, IconButton, TranslocoPipe],
  template: `
    <app-form-dialog
      [heading]="kind.titleKey | transloco"
      [saveText]="'DONE' | transloco"
      [leaveText]="'CLOSE' | transloco"
      [isSaving]="isSaving()"
      (save)="submit()"
    >
      <p class="soft">{{ kind.noteKey | transloco }} {{ 'MAXIMUM_LIMIT' | transloco: { count: most } }}</p>
      @for (name of names(); track $index) {
        <div class="row">
          <input
            #field
            class="input grow"
            [attr.aria-label]="'ENTER_CUSTOM_FIELD_NAME' | transloco"
            [placeholder]="'ENTER_CUSTOM_FIELD_NAME' | transloco"
            [value]="name"
            (input)="rename($index, field.value)"
          />
          <button icon="delete" [label]="'REMOVE_NAMED' | transloco: { name }" (click)="remove($index)"></button>
        </div>
      }
      @if (problem(); as key) {
        <p class="error" role="alert">{{ key | transloco }}</p>
      }
      @if (names().length < most) {
        <button type="button" class="btn" (click)="add()"><app-icon name="add" /> {{ 'ADD' | transloco }}</button>
      }
    </app-form-dialog>
  `,
  styles: `
    .row,
    .error {
      margin: var(--s2) 0;
    }
  `,
})
export class AddCustomFieldComponent {
  protected readonly kind = kinds[inject<{ formType: ExtraFieldKind }>(MAT_DIALOG_DATA).formType];
  protected readonly dialog = inject<MatDialogRef<unknown, readonly string[]>>(MatDialogRef);
  private readonly injector = inject(Injector);
  private readonly fields = viewChildren<ElementRef<HTMLInputElement>>('field');
  private readonly settings = inject(SettingService);
  private readonly stored = inject(Records).office().settings[this.kind.setting];

  protected readonly most = most;
  protected readonly names = signal<readonly string[]>(this.stored.length ? this.stored : ['']);
  protected readonly problem = signal<string | null>(null);
  protected readonly isSaving = signal(false);

  protected add(): void {
    this.names.update((names) => [...names, '']);
    afterNextRender(() => this.fields().at(-1)!.nativeElement.focus(), { injector: this.injector });
  }

  protected rename(place: number, name: string): void {
    this.names.update((names) => names.with(place, name));
    this.problem.set(null);
  }

  protected remove(place: number): void {
    this.names.update((names) => names.toSpliced(place, 1));
    this.problem.set(null);
  }

  protected async submit(): Promise<void> {
    const names = this.names().map((name) => name.trim());
    this.problem.set(extraFieldProblem(names));
    if (this.problem()) return;
    this.isSaving.set(true);
    const { setting } = this.kind;
    const isSaved = await this.settings.changeSettings({ [setting]: names }, { [setting]: this.stored });
    this.isSaving.set(false);
    if (isSaved) this.dialog.close(names);
    else this.problem.set('SOMETHING_WENT_WRONG_IN_SETTING_API');
  }
}

@Injectable({ providedIn: 'root' })
export class ExtraFields {
  private readonly dialogs = inject(Dialogs);

  /** Answers the names as they are now; nothing when the user left. */
  edit(formType: ExtraFieldKind): Promise<readonly string[] | undefined> {
    return this.dialogs.open<readonly string[]>(AddCustomFieldComponent, { formType }, { width: '480px' }).result;
  }
}
