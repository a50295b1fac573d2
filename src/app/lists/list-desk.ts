import { computed, inject, Injectable, untracked } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { TranslocoService } from '@jsverse/transloco';
import { today } from '../../../books/core/days.ts';
import { getDefaultAccounts } from '../../../books/core/default-accounts.ts';
import { translateTitle } from '../../../books/core/translate-title.ts';
import { rowWords, tagTones, type Wording } from '../../../books/core/table.ts';
import { Office } from '../../../books/records/office.ts';
import { Books } from '../core/books/books.ts';

const accountNames = getDefaultAccounts(0).map(({ nameOfAccount }) => nameOfAccount);

/** So many answers are kept for whoever comes back to a screen. */
const mostKept = 8;

/** Asks the books for rows, in the words of this window. */
@Injectable({ providedIn: 'root' })
export class ListDesk {
  private readonly books = inject(Books);
  private readonly texts = inject(TranslocoService);
  private readonly language = toSignal(this.texts.langChanges$, { requireSync: true });

  /** Counts the changes of the books: whoever shows rows asks again after each. */
  readonly version = this.books.version.asReadonly();

  readonly wording = computed<Wording>(() => {
    const language = this.language();
    const translate = (key: string) => this.texts.translate<string>(key, {}, language);
    const { currencyFormat, currencySymbol, dateFormat } = new Office(this.books).settings;
    const words = Object.fromEntries([
      ...accountNames.map((name) => [name, translateTitle(name, translate)]),
      ...[...Object.keys(tagTones), ...rowWords].map((key) => [key, translate(key)]),
    ]);
    return { language, words, currencyFormat, currencySymbol, dateFormat };
  });

  /** Since the last change of the books. */
  private readonly answers = new Map<string, Promise<unknown>>();
  private answersFor = '';

  /** The same question has the same answer until the books change, or the day. */
  ask<Result>(question: string, asked: object = {}): Promise<Result> {
    const state = `${untracked(this.version)} ${today()}`;
    if (state !== this.answersFor) this.answers.clear();
    this.answersFor = state;
    const wanted = { ...asked, wording: this.wording() };
    const name = `${question} ${JSON.stringify(wanted)}`;
    const answer = (this.answers.get(name) ?? this.books.ask(question, wanted)) as Promise<Result>;
    this.answers.delete(name);
    this.answers.set(name, answer);
    if (this.answers.size > mostKept) this.answers.delete(this.answers.keys().next().value!);
    answer.catch(() => this.answers.delete(name));
    return answer;
  }

  /** Has the books prepare their lists, so that the first one opens at once. */
  async getReady(): Promise<void> {
    await this.ask('getReady').catch((error) => console.error(error));
  }
}
