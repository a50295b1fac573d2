import { type CdkDragDrop, DragDropModule } from '@angular/cdk/drag-drop';
import { Component, computed, inject, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import {
  arrangementOf,
  balanceSheetSections,
  groupTitles,
  type ArrangedCategory,
  type Arrangement,
} from '../../../../books/core/accounts/balance-sheet-categories.ts';
import { generateUUID } from '../../../../books/core/keys.ts';
import { same } from '../../../../books/core/json-text.ts';
import { translateTitle } from '../../../../books/core/tables/translate-title.ts';
import { Icon } from '../../core/look/icon.ts';
import { IconButton } from '../../core/look/icon-button.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { FormPage } from '../../forms/form-page.ts';
import { Records } from '../../forms/services/records.ts';
import { UnsavedEntries } from '../../forms/unsaved-entries.ts';
import { MoveHandle } from '../frame/move-handle.ts';
import { moveCategory, putGroup, stepGroup, withoutCategory, type Categories } from './arranging.ts';
import { HeadingDialog, type HeadingQuestion } from './heading-dialog.ts';

type Side = keyof Arrangement;

/** The headings of the balance sheet, and what stands below each. */
@Component({
  selector: 'app-balance-sheet-page',
  imports: [DragDropModule, FormPage, Icon, IconButton, MoveHandle, TranslocoPipe],
  templateUrl: './balance-sheet-page.html',
  styleUrls: ['../frame/dragged.css', './balance-sheet-page.css'],
})
export class BalanceSheetPage {
  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly records = inject(Records);
  private readonly texts = inject(TranslocoService);
  private readonly unsaved = inject(UnsavedEntries);
  private readonly language = toSignal(this.texts.langChanges$, { requireSync: true });

  private readonly stored = computed(() => {
    const office = this.records.office();
    const stores = [office.rows('balanceSheetCategory'), office.rows('balanceSheetChildCategory')] as const;
    return arrangementOf(balanceSheetSections(office.orgId, ...stores));
  });
  private readonly builtIn = arrangementOf(balanceSheetSections(this.records.office().orgId, [], []));
  private readonly edit = signal<{ opened: Arrangement; now: Arrangement } | null>(null);
  private readonly now = computed(() => this.edit()?.now ?? this.stored());
  protected readonly entries = this.unsaved.watch(() => !!this.edit() && !same(this.now(), this.edit()!.opened));

  protected readonly sides = computed(() => {
    const { liabilities, assets } = this.now();
    return [
      { side: 'liabilities', titleKey: 'LIABILITIES', addKey: 'NEW_LIABILITY', categories: liabilities },
      { side: 'assets', titleKey: 'ASSETS', addKey: 'NEW_ASSET', categories: assets },
    ] as const;
  });

  /** Below any heading of a side there is room for what stands on it. */
  protected listOf = ({ key }: ArrangedCategory): string => `below ${key}`;

  protected nameOf({ name, isOwn }: ArrangedCategory): string {
    return isOwn ? name : this.said(name);
  }
  protected titleOf = (group: string): string => this.said(groupTitles.get(group)!);

  private said(title: string): string {
    this.language();
    return translateTitle(title, (key) => this.texts.translate(key));
  }

  private change(side: Side, change: (categories: Categories) => Categories): void {
    const now = this.now();
    this.edit.update((edit) => ({ opened: edit?.opened ?? now, now: { ...now, [side]: change(now[side]) } }));
  }

  protected dropCategory(side: Side, { previousIndex, currentIndex, item }: CdkDragDrop<unknown>): void {
    this.change(side, (categories) => moveCategory(categories, item.data.key, currentIndex - previousIndex));
  }

  protected dropGroup(side: Side, { container, currentIndex, item }: CdkDragDrop<ArrangedCategory>): void {
    this.change(side, (categories) => putGroup(categories, item.data, container.data.key, currentIndex));
  }

  /** The same with the arrows, for whoever has the handle. */
  protected step(side: Side, moved: ArrangedCategory | string, step: 1 | -1): void {
    const [key, move] = typeof moved === 'string' ? [moved, stepGroup] : [moved.key, moveCategory];
    this.change(side, (categories) => move(categories, key, step));
  }

  /** A new heading, or another name for one. */
  protected async name(side: Side, category?: ArrangedCategory): Promise<void> {
    const others = Object.values(this.now()).flatMap((categories) =>
      categories.filter((other) => other !== category).flatMap((other) => [other.name, this.nameOf(other)]),
    );
    const question: HeadingQuestion = { name: category?.name ?? '', others };
    const name = await this.dialogs.open<string>(HeadingDialog, question, { width: '440px' }).result;
    if (!name) return;
    const key = generateUUID('BalanceSheetCategoryEntity');
    this.change(side, (categories) =>
      category
        ? categories.map((other) => (other.key === category.key ? { ...other, name } : other))
        : [...categories, { key, name, isOwn: true, groups: [] }],
    );
  }

  protected async delete(side: Side, { key, name }: ArrangedCategory): Promise<void> {
    const isAgreed = await this.dialogs.confirm({
      title: this.texts.translate('DELETE_ONE', { name }),
      text: this.texts.translate('DO_YOU_WANT_TO_DELETE_THIS_CATEGORY'),
      confirmButtonText: this.texts.translate('YES_DELETE_IT'),
      danger: true,
    });
    if (!isAgreed) return;
    const homeOf = (group: string) => this.builtIn[side].find(({ groups }) => groups.includes(group))!.key;
    this.change(side, (categories) => withoutCategory(categories, key, homeOf));
    await this.entries.save(this.store);
  }

  protected async reset(): Promise<void> {
    const isAgreed = await this.dialogs.confirm({
      title: this.texts.translate('RESET_BALANCESHEET_SETTINGS'),
      text: this.texts.translate('RESET_BALANCESHEET_SETTINGS_TXT_1'),
      confirmButtonText: this.texts.translate('PUT_BACK'),
    });
    if (isAgreed) this.edit.set({ opened: this.edit()?.opened ?? this.stored(), now: this.builtIn });
  }

  protected async giveUp(): Promise<void> {
    if (await this.unsaved.mayLeave()) this.edit.set(null);
  }

  protected readonly store = async (): Promise<void> => {
    const edit = this.edit();
    const saved = edit ? await this.records.save('balanceSheet', edit) : { status: 200 };
    if (saved.status === 200) this.edit.set(null);
    this.notices.outcome(
      { refusal: 'SOMETHING_WENT_WRONG_IN_SETTING_API', status: saved.status },
      { key: 'SETTINGS_SAVED' },
    );
  };
}
