import { Component, computed, inject, input, signal } from '@angular/core';
import { Books } from '../core/books/books.ts';
import { PaperService } from './paper-service.ts';
import { PaperView } from './paper-view.ts';
import type { PaperWords } from './paper-words.ts';
import { getDefaultTemplateObj } from './sample-document.ts';
import { documentSheet } from './sheet.ts';

/** The sample document in a template and a colour that someone tries on. */
@Component({
  selector: 'app-sample-paper',
  imports: [PaperView],
  template: `
    @if (sheet(); as shown) {
      <app-paper [sheet]="shown" />
    }
  `,
})
export class SamplePaper {
  /** Its number, as the setting `invoiceThemeId` holds it. */
  readonly template = input.required<number>();
  /** "#" and six digits. */
  readonly colour = input.required<string>();

  private readonly books = inject(Books);
  private readonly words = signal<PaperWords | null>(null);
  protected readonly sheet = computed(() => {
    const words = this.words();
    const look = { template: this.template(), colour: this.colour() };
    return words && documentSheet(getDefaultTemplateObj(words.text), this.books, words, look);
  });

  constructor() {
    void inject(PaperService)
      .words()
      .then((words) => this.words.set(words));
  }
}
