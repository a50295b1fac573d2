import { booleanAttribute, Component, computed, inject, input, model } from '@angular/core';
import { TranslocoPipe } from '@jsverse/transloco';
import {
  counterKey,
  firstFree,
  numberIn,
  padSriLankaVoucherNumber,
  prefixKey,
  reachedIn,
  type FormatNameSettings,
  type Series,
} from '../../../books/core/settings/numbering.ts';
import { resolveSriLankaInvoicePrefix } from '../../../books/core/settings/sri-lanka-invoice.ts';
import { Books } from '../core/books/books.ts';
import { WholeText } from '../core/look/whole-text.ts';

interface ChosenSeries {
  prefix: string;
  counter: number;
}

/** Why a series cannot go on so, as the key of a text and what it speaks of. */
export interface SeriesProblem {
  key: string;
  of?: object;
}

/** What somebody has typed for a series, as it is kept; or why it cannot be. */
export async function checkSeries(
  series: Series,
  typedPrefix: string,
  typedCounter: string,
  isTaxInvoice: boolean,
  books: Pick<Books, 'singleton' | 'isGiven'>,
): Promise<ChosenSeries | SeriesProblem> {
  const prefix = isTaxInvoice ? resolveSriLankaInvoicePrefix(typedPrefix) : typedPrefix.trim();
  if (isTaxInvoice && !prefix) return { key: 'INVALID_SRI_LANKA_INVOICE_FORMAT' };
  const counter = Number(typedCounter) || firstFree(reachedIn(books.singleton('transactionNo')), series, prefix);
  // Beyond this, adding 1 changes nothing.
  if (!Number.isSafeInteger(counter)) return { key: 'NUMBER_IS_TOO_LONG' };
  const number = numberIn(series, prefix, counter);
  const isGiven = !!typedCounter && (await books.isGiven(series, number));
  return isGiven ? { key: 'NUMBERS_ARE_GIVEN', of: { number } } : { prefix, counter };
}

export const withSeries = (series: Series, { prefix, counter }: ChosenSeries): FormatNameSettings => ({
  [prefixKey(series)]: prefix,
  [counterKey(series)]: counter,
});

/** How a kind of record is numbered from now on, and what its next numbers will be. */
@Component({
  selector: 'app-series-fields',
  imports: [TranslocoPipe, WholeText],
  template: `
    <div class="two">
      <label class="field">
        <span>{{ 'ENTER_PREFIX' | transloco }}</span>
        <input #before class="input" maxlength="20" [value]="prefix()" (input)="prefix.set(before.value)" />
      </label>
      <label class="field">
        <span>{{ 'STARTING_TRANSACTION_NUM' | transloco }}</span>
        <input
          #next
          wholeText
          class="input num"
          inputmode="numeric"
          maxlength="18"
          [value]="shownCounter()"
          (input)="type(next)"
          (change)="next.value = shownCounter()"
        />
      </label>
    </div>
    <p class="note">
      @if (!needsPrefix() || prefix().trim()) {
        {{ 'NEXT_TRANSACTION_NO' | transloco: { numbers: preview() } }}
      }
    </p>
    @if (isSetBack()) {
      <p class="note">{{ 'NUMBERS_COME_AGAIN' | transloco }}</p>
    }
  `,
  styles: `
    .two {
      display: grid;
      grid-template-columns: 1fr 1fr;
      gap: var(--s3);
    }
    .note {
      min-height: 1lh;
      margin-top: var(--s2);
    }
  `,
})
export class SeriesFields {
  private readonly books = inject(Books);
  readonly series = input.required<Series>();
  readonly isTaxInvoice = input(false);
  /** No numbers follow before there is one. */
  readonly needsPrefix = input(false, { transform: booleanAttribute });
  readonly prefix = model.required<string>();
  /** Digits, or nothing. */
  readonly counter = model.required<string>();

  protected readonly shownCounter = computed(() =>
    this.isTaxInvoice() ? padSriLankaVoucherNumber(Number(this.counter())) : this.counter(),
  );
  protected readonly preview = computed(() =>
    [0, 1, 2].map((step) => numberIn(this.series(), this.prefix(), Number(this.counter() || 1) + step)).join(', '),
  );

  protected readonly isSetBack = computed(() => {
    const reached = reachedIn(this.books.singleton('transactionNo'));
    return !!this.counter() && Number(this.counter()) < firstFree(reached, this.series(), this.prefix().trim());
  });

  protected type(field: HTMLInputElement): void {
    const digits = field.value.replace(/\D/g, '');
    if (digits !== field.value) field.value = digits;
    this.counter.set(digits);
  }
}
