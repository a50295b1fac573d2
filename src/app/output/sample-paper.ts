import { Component, computed, inject, input, signal } from '@angular/core';
import type { Chosen } from '../../../books/core/settings/chosen.ts';
import { prefixKey } from '../../../books/core/settings/numbering.ts';
import { Books } from '../core/books/books.ts';
import { PaperService } from './paper-service.ts';
import { PaperView } from './paper-view.ts';
import { PaperWords } from './paper-words.ts';
import { rollSheet } from './roll-sheet.ts';
import { getDefaultTemplateObj } from './sample-document.ts';
import { documentSheet } from './sheet.ts';

/** The sample document as it looks with what someone tries on, as large as there is room. */
@Component({
  selector: 'app-sample-paper',
  imports: [PaperView],
  host: { '[class.roll]': 'isRoll()', '[class.mm80]': 'sheet()?.roll === 80' },
  template: `
    @if (isRoll()) {
      @if (sheet(); as shown) {
        <app-paper [sheet]="shown" />
      }
    } @else {
      <svg viewBox="0 0 794 1123" aria-hidden="true">
        <foreignObject width="794" height="1123">
          @if (sheet(); as shown) {
            <app-paper [sheet]="shown" />
          }
        </foreignObject>
      </svg>
    }
  `,
  styles: `
    :host,
    svg {
      display: block;
    }
    svg {
      width: 100%;
      text-align: start;
    }
  `,
})
export class SamplePaper {
  readonly chosen = input.required<Chosen>();
  /** Shown as a receipt. */
  readonly isRoll = input(false);

  private readonly books = inject(Books);
  private readonly words = signal<PaperWords | null>(null);
  protected readonly sheet = computed(() => {
    const words = this.words();
    if (!words) return null;
    const { numbering, printing } = this.chosen();
    const sample = getDefaultTemplateObj(words.text, numbering[prefixKey('sale')]);
    const asked = [sample, this.tried(), this.wordsFor(words)] as const;
    const { printerSettingEntity, printSetting, thermalPrinterType } = printing;
    const width = (printSetting >= 2 ? printSetting : thermalPrinterType) === 3 ? 80 : 58;
    return this.isRoll() ? rollSheet(...asked, printerSettingEntity, width) : documentSheet(...asked);
  });

  constructor() {
    void inject(PaperService)
      .words()
      .then((words) => this.words.set(words));
  }

  private wordsFor = ({ language, text }: PaperWords) => new PaperWords(this.chosen().settings, language, text);

  /** The books with these settings. */
  private tried() {
    const { settings, profile } = this.chosen();
    const singleton: Books['singleton'] = (store) => {
      if (store === 'organization') return profile;
      const row = this.books.singleton(store);
      return store === 'setting' ? { ...row, deviceSettings: settings } : row;
    };
    const { orgId, rows, row, naming, unsettled, holding, postedOn } = this.books;
    const known = { naming, unsettled, holding, postedOn };
    return { orgId, rows: rows.bind(this.books), row: row.bind(this.books), ...known, singleton };
  }
}
