import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { cellText } from '../../../../books/core/tables/table.ts';
import { moneyText } from '../../../../books/core/money/money-text.ts';
import { namesakes } from '../../../../books/records/people/names.ts';
import type { Sums } from '../../../../books/records/source.ts';
import { Empty } from '../../core/look/empty.ts';
import { Dialogs } from '../../core/services/dialogs.ts';
import { Notices } from '../../core/services/notices.ts';
import { Records } from '../../forms/services/records.ts';
import { AskedSlice } from '../../lists/asked-slice.ts';
import { Questions } from '../../lists/questions.ts';
import { namedKinds, type Fact, type NamedKind } from './kinds.ts';
import { RenameDialog, type RenameDialogData } from './rename-dialog.ts';

interface Namesake {
  key: string;
  name: string;
  facts: readonly { titleKey: string; text: string }[];
  row: never;
}

/** Accounts, products and categories that were entered twice, to be told apart or made one. */
@Component({
  selector: 'app-merge-duplicate-account-name',
  imports: [Empty, RouterLink, TranslocoPipe],
  templateUrl: './duplicate-names.html',
  styleUrl: './duplicate-names.css',
})
export class DuplicateNames {
  /** Accounts (1), products (2) or categories (3). */
  readonly type = input<string>();

  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly questions = inject(Questions);
  private readonly records = inject(Records);
  private readonly texts = inject(TranslocoService);

  protected readonly kinds = Object.entries(namedKinds).map(([type, { titleKey }]) => ({ type, titleKey }));
  protected readonly chosen = computed(() => (this.type()! in namedKinds ? this.type()! : '1'));
  protected readonly kind = computed<NamedKind>(() => namedKinds[this.chosen()]);

  private readonly found = computed(() => {
    const { rows, nameOf } = this.kind();
    return namesakes(rows(this.records.office()), nameOf);
  });
  private readonly accounts = computed(() =>
    this.chosen() === '1' ? this.found().flatMap((group) => group.slice(0, 2).map(this.kind().keyOf)) : [],
  );
  private readonly moved = new AskedSlice(
    () => this.accounts(),
    async (questions, accounts) => {
      const sums = accounts.length ? await questions.ask('moved', { accounts }) : [];
      return new Map(accounts.map((key, place) => [key, sums[place]]));
    },
  );

  /** Of each group the first two: the others come up when these are settled. */
  protected readonly groups = computed(() => {
    const { keyOf, nameOf, facts, pair } = this.kind();
    const moved: ReadonlyMap<string, Sums> | null | undefined = this.moved.slice();
    return this.found().map((group) => {
      const shown = group.slice(0, 2).map((row): Namesake => {
        const key = keyOf(row);
        const about = facts(row, moved?.get(key));
        return { key, row, name: nameOf(row), facts: about.map((fact) => this.said(fact)) };
      });
      return { shown, count: group.length, pair: pair(group[0], group[1])?.map(keyOf) };
    });
  });

  private said({ titleKey, amount, told, price, text = '', textKey }: Fact): { titleKey: string; text: string } {
    const wording = this.questions.wording();
    const say = (key: string) => this.texts.translate<string>(key, {}, wording.language);
    if (textKey) return { titleKey, text: say(textKey) };
    if (price !== undefined) return { titleKey, text: moneyText(price, wording) };
    if (amount === undefined) return { titleKey, text: text || '–' };
    return { titleKey, text: cellText({ amount, told }, { field: 'amount', titleKey, kind: 'told' }, wording, say) };
  }

  protected rename(row: never): void {
    const data: RenameDialogData = { kind: this.kind(), row };
    this.dialogs.open(RenameDialog, data, { width: '440px' });
  }

  /** Categories need no form: what stays is as it was. */
  protected async mergeCategories([kept, duplicate]: readonly string[], name: string): Promise<void> {
    const say = (key: string) => this.texts.translate<string>(key);
    const question = { title: say('MERGE_PRODUCT_CATEGORIES'), text: say('MERGE_PRODUCT_CATEGORIES_MSG') };
    if (!(await this.dialogs.confirm(question))) return;
    const saved = await this.records.save('mergedProductCategories', { kept, duplicate });
    this.notices.outcome(saved, { key: 'MERGED_NAMED', of: { name } });
  }
}
