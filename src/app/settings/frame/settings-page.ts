import { NgComponentOutlet } from '@angular/common';
import {
  afterNextRender,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  input,
  linkedSignal,
  runInInjectionContext,
} from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import { TranslocoPipe } from '@jsverse/transloco';
import { Notices } from '../../core/services/notices.ts';
import { FormPage } from '../../forms/form-page.ts';
import { UnsavedEntries } from '../../forms/unsaved-entries.ts';
import { SamplePaper } from '../../output/sample-paper.ts';
import { Draft } from './draft.ts';
import { FoundSetting } from './found-setting.ts';
import type { SettingField, SettingsScreen } from './screen.ts';
import { SettingFieldComponent } from './setting-field.ts';

/** The page of every group of settings. It stores what was changed on it, and nothing else. */
@Component({
  selector: 'app-settings-page',
  imports: [FormPage, NgComponentOutlet, SamplePaper, SettingFieldComponent, TranslocoPipe],
  providers: [Draft],
  templateUrl: './settings-page.html',
  styleUrl: './settings-page.css',
})
export class SettingsPage {
  readonly screen = input.required<SettingsScreen>();

  private readonly notices = inject(Notices);
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  protected readonly draft = inject(Draft);
  protected readonly found = inject(FoundSetting).shownIn(this.element);

  private readonly unsaved = inject(UnsavedEntries);
  protected readonly entries = this.unsaved.watch(() => this.draft.isChanged());
  protected readonly isChecked = linkedSignal({ source: () => this.draft.isChanged(), computation: () => false });
  protected readonly parts = computed(() => {
    const chosen = this.draft.chosen();
    return this.screen()
      .parts.filter((part) => part.isShown?.(chosen) ?? true)
      .map((part) => ({ ...part, fields: part.fields.filter((field) => field.isShown?.(chosen) ?? true) }));
  });

  /** What is ticked is a sentence. */
  protected isWhole = (field: SettingField) => !('component' in field) && (field.as ?? 'tick') === 'tick';

  constructor() {
    const { queryParams } = inject(ActivatedRoute).snapshot;
    afterNextRender(() => {
      const begun = this.screen().begin?.(queryParams);
      if (begun) this.draft.change(begun);
      if (!this.found())
        this.element.querySelector<HTMLElement>('.fields :is(button, input, select, textarea):not(:disabled)')?.focus();
    });
  }

  /** Escape is easily pressed: what was changed goes only after a question. */
  protected async giveUp(): Promise<void> {
    if (await this.unsaved.mayLeave()) this.draft.reset();
  }

  protected readonly store = async (): Promise<void> => {
    if (!(await this.draft.isAgreed())) return;
    const [now, before] = [this.draft.chosen(), this.draft.stored()];
    const wrong = this.parts()
      .flatMap(({ fields }) => fields)
      .find((field) => 'problem' in field && field.problem?.(now));
    this.isChecked.set(true);
    if (wrong) return this.element.querySelector<HTMLElement>(`[id="${wrong.name}"] :is(input, select)`)?.focus();
    if (!(await runInInjectionContext(this.injector, () => this.screen().agree?.(now, before) ?? true))) return;
    const isSaved = await this.draft.store();
    if (isSaved) {
      this.notices.outcome({ status: 200 }, { key: 'SETTINGS_SAVED' });
      runInInjectionContext(this.injector, () => this.screen().next?.(now, before));
    } else this.notices.outcome({ status: 0, refusal: 'SOMETHING_WENT_WRONG_IN_SETTING_API' });
  };
}
