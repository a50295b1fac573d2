import { computed, effect, inject, Injectable, untracked } from '@angular/core';
import type { DocumentForm, DocumentLine } from '../../../../../books/records/documents/document-form.ts';
import type { ReturnKindName } from '../../../../../books/records/documents/document-kinds.ts';
import {
  returnables,
  returnedLine,
  type Returnable,
  type Returning as Changes,
} from '../../../../../books/records/documents/returned-bill.ts';
import { paymentTags, seenTag } from '../../../../../books/lists/invoices.ts';
import { dueDayOf, statusOf } from '../../../../../books/records/money/settlement.ts';
import { OpenDocument } from '../open-document.ts';
import { newLineKey } from '../start.ts';
import { withReturned } from './returned-form.ts';

/** A line that was sold or bought, how much of it can come back, and what comes back now. */
export interface ReturnableLine {
  document: string;
  sold: DocumentLine;
  left: number;
  now: DocumentLine | undefined;
}

/** What is chosen to come back, out of the documents that brought it. */
@Injectable()
export class Returning {
  private readonly open = inject(OpenDocument);
  private readonly find = computed(() =>
    returnables(this.open.kind.name as ReturnKindName, this.open.office(), this.open.form().key),
  );

  /** The documents that are looked through, as far as they are known by now, the newest first. */
  readonly documents = computed((): Returnable[] =>
    this.open
      .delivered()
      .flatMap((key) => this.find()(key) ?? [])
      .sort((a, b) => b.form.createDate - a.form.createDate),
  );
  readonly lines = computed(() => {
    const chosen = new Map(this.open.form().lines.map((line) => [line.returned?.line, line]));
    const office = this.open.office();
    const known = new Set(this.documents().flatMap(({ form }) => form.lines.map(({ key }) => key)));
    const others = this.open.form().lines.filter(({ returned }) => !returned || !known.has(returned.line));
    const delivered = this.documents().map(({ form, left, total }) => ({
      key: form.key,
      number: form.number,
      day: form.createDate,
      tag: seenTag(paymentTags[statusOf(total, office.linksOf([form.key]).rest(form.key, total), dueDayOf(form))], () =>
        office.naming('paymentLink', form.key),
      ),
      lines: form.lines
        .map((sold): ReturnableLine => {
          return { document: form.key, sold, left: left.get(sold.key)!, now: chosen.get(sold.key) };
        })
        .filter((line) => line.left > 0 || line.now),
    }));
    // Phones don't always say where something comes from.
    const unknown = others.map((line): ReturnableLine => ({ document: '', sold: line, left: line.qty, now: line }));
    return [...delivered, ...(unknown.length ? [{ key: '', number: '', day: 0, tag: null, lines: unknown }] : [])];
  });
  /** One that has no lines gives back an amount. */
  readonly amountLeft = computed(() => this.documents().find(({ form }) => form.typedAmount !== null)?.leftAmount);

  private party = this.open.form().party;
  /** The form from which a line was taken off last, and what has come of that. */
  private emptied: { line: string; before: DocumentForm; after: DocumentForm } | undefined;

  constructor() {
    effect(() => {
      const { party } = this.open.form();
      if (party !== this.party) untracked(() => this.beginAnew(party));
    });
    // All that can come back of an invoice without lines is proposed as soon as it is known.
    effect(() => {
      const whole = this.documents().find(({ form }) => form.typedAmount !== null);
      if (whole && !untracked(this.open.form).returned) {
        untracked(() => this.change({ returned: whole.form.key, typedAmount: whole.leftAmount, lines: [] }));
      }
    });
  }

  /**
   * So much of a line comes back; 0 takes it off. Whoever empties a quantity may be on the way to another one: then all
   * that was said of the line still holds.
   */
  set({ document, sold, now: shown }: ReturnableLine, qty: number, newRate?: number): void {
    const { emptied } = this;
    if (qty && emptied?.line === sold.key && emptied.after === this.open.form()) this.open.form.set(emptied.before);
    const before = this.open.form();
    const others = before.lines;
    const now = others.find((other) => other === shown || other.returned?.line === sold.key);
    const rate = newRate ?? now?.rate ?? sold.rate;
    const line = qty ? returnedLine(sold, document, now?.key ?? newLineKey(this.open.kind), qty, rate) : null;
    const lines = now ? others.flatMap((other) => (other === now ? (line ?? []) : other)) : [...others, line!];
    if (!now && !line) return;
    this.change({ lines });
    this.emptied = line ? undefined : { line: sold.key, before, after: this.open.form() };
  }

  setAmount(typedAmount: number): void {
    this.change({ typedAmount });
  }

  /** All that can come back does, or nothing of it. */
  turnAll(isOn: boolean): void {
    const all = this.lines().flatMap(({ lines }) => lines);
    const lines = all.map(
      ({ document, sold, left, now }) => now ?? returnedLine(sold, document, newLineKey(this.open.kind), left),
    );
    this.change({ lines: isOn ? lines : [] });
  }

  look(documents: readonly string[]): void {
    this.open.delivered.update((present) => [...new Set([...present, ...documents])]);
  }

  leave(document: string): void {
    this.open.delivered.update((present) => present.filter((key) => key !== document));
    const { lines, returned } = this.open.form();
    if (returned) return this.change({ returned: undefined, typedAmount: null });
    this.change({ lines: lines.filter((line) => line.returned?.document !== document) });
  }

  /** Somebody else has bought something else. */
  private beginAnew(party: string | null): void {
    this.party = party;
    this.open.delivered.set([]);
    this.change({ lines: [], returned: undefined, typedAmount: null });
    this.open.form.update((form) => ({ ...form, setOffs: null }));
  }

  private change(changes: Partial<Changes>): void {
    const { form, settings } = this.open;
    // They stand as they were delivered, in whatever order they are chosen.
    const order = this.documents().flatMap((document) => document.form.lines.map(({ key }) => key));
    const placeOf = ({ returned }: DocumentLine) => order.indexOf(returned?.line ?? '');
    const lines = (changes.lines ?? form().lines).toSorted((a, b) => placeOf(a) - placeOf(b));
    form.update((present) => withReturned(present, { ...changes, lines }, this.find(), settings()));
  }
}
