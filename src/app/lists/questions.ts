import { computed, inject, Injectable } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslocoService } from '@jsverse/transloco';
import { moneyKinds } from '../../../books/core/money/money-kinds.ts';
import { ownNames, translateName } from '../../../books/core/tables/translate-title.ts';
import { amountPlace, rowWords, tagTones, type Wording } from '../../../books/core/tables/table.ts';
import { Office } from '../../../books/records/office.ts';
import type { Slice } from '../../../books/lists/lists.ts';
import type { ListRow } from '../../../books/lists/prepared-list.ts';
import type { AnswerTo, AskedFor, QuestionName } from '../../../books/reports/questions.ts';
import { Books } from '../core/books/books.ts';

const sentences = Object.values(moneyKinds).map(({ sentenceKey }) => sentenceKey);

/** What is asked; the window adds its words. */
export type Wanted<Name extends QuestionName> = Omit<AskedFor<Name>, 'wording'>;
type InOtherWords<Name extends QuestionName> =
  object extends Wanted<Name> ? [asked?: Wanted<Name>] : [asked: Wanted<Name>];

/** Asks the books for rows, in the words of this window. */
@Injectable({ providedIn: 'root' })
export class Questions {
  private readonly books = inject(Books);
  private readonly texts = inject(TranslocoService);
  private readonly language = toSignal(this.texts.langChanges$, { requireSync: true });

  /** Counts the changes of the books: whoever shows rows asks again after each. */
  readonly version = this.books.version.asReadonly();

  readonly wording = computed<Wording>(() => {
    const language = this.language();
    const translate = (key: string) => this.texts.translate<string>(key, { amount: amountPlace }, language);
    const { currencyFormat, currencySymbol, dateFormat } = new Office(this.books).settings;
    const words = Object.fromEntries([
      ...[...ownNames].map((name) => [name, translateName(name, translate)]),
      ...[...Object.keys(tagTones), ...rowWords, ...sentences].map((key) => [key, translate(key)]),
    ]);
    return { language, words, currencyFormat, currencySymbol, dateFormat };
  });

  private readonly numbers = computed(() => new Intl.NumberFormat(this.wording().language));
  /** How many there are of something, as this window writes it. */
  readonly count = (value: number): string => this.numbers().format(value);

  ask<Name extends QuestionName>(question: Name, ...[asked]: InOtherWords<Name>): Promise<AnswerTo<Name>> {
    return this.books.ask(question, { ...asked, wording: this.wording() } as AskedFor<Name>);
  }

  /** The kind of a list says what its rows are. */
  rows<Row extends ListRow>(asked: Wanted<'rows'>): Promise<Slice<Row>> {
    return this.ask('rows', asked) as Promise<Slice<Row>>;
  }

  /** Has the books prepare their lists, so that the first one opens at once. */
  async getReady(): Promise<void> {
    await this.ask('getReady').catch((error) => console.error(error));
  }
}
