import { Component, computed, effect, inject, input, signal, untracked, viewChild } from '@angular/core';
import { Router } from '@angular/router';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { accountTypeList, accountTypeOrderList } from '../../../books/core/accounts/account-kinds.ts';
import { capital } from '../../../books/core/accounts/account-types.ts';
import type { Account } from '../../../books/core/accounts/accounts.ts';
import { fold } from '../../../books/core/tables/choices.ts';
import { moneyText } from '../../../books/core/money/money-text.ts';
import { round2 } from '../../../books/core/money/rounding.ts';
import { sumOf } from '../../../books/records/documents/amounts.ts';
import { ownersOpening, type OpeningsForm } from '../../../books/records/money/opening-records.ts';
import { isBuiltIn } from '../../../books/records/people/accounts.ts';
import { credit, debit, type Product } from '../../../books/records/record-types.ts';
import { Dialogs, firstNames } from '../core/services/dialogs.ts';
import { Notices } from '../core/services/notices.ts';
import { Records } from '../forms/services/records.ts';
import { askingAboutStart } from '../forms/asking-about-start.ts';
import { TypedPage } from '../forms/typed-page.ts';
import type { Typed, TypedColumn, TypedRow, TypedRows } from '../forms/typed-table.ts';
import { AskedSlice } from '../lists/asked-slice.ts';
import { Questions } from '../lists/questions.ts';

/** An account, a product, or the heading of a kind of them. */
interface OpeningRow extends TypedRow {
  kind: number;
  account?: Account;
  product?: Product;
}

interface Opening {
  debit: number;
  credit: number;
}

const inventory = 0;
const numberOf = (value: Typed[string]) => Number(value) || 0;

/** What was typed, or else what is stored. */
const stockOf = ({ product }: OpeningRow, typed: Typed) => ({
  qty: numberOf(typed['qty'] === undefined ? product!.openingStockQty : typed['qty']),
  rate: numberOf(typed['rate'] === undefined ? product!.openingStockRate : typed['rate']),
});

function openingOf(row: OpeningRow, typed: Typed): Opening {
  if (row.product) {
    const { qty, rate } = stockOf(row, typed);
    return { debit: round2(qty * rate), credit: 0 };
  }
  const { crDrType, openingBalance = 0 } = row.account?.accountOpeningBalance ?? {};
  return {
    debit: numberOf(typed['debit'] === undefined && crDrType === debit ? openingBalance : typed['debit']),
    credit: numberOf(typed['credit'] === undefined && crDrType === credit ? openingBalance : typed['credit']),
  };
}

/** Everything that the business had and owed on the day its books began, to be filled in at once. */
@Component({
  selector: 'app-manage-opening-balance',
  imports: [TranslocoPipe, TypedPage],
  template: `
    <app-typed-page
      titleKey="OPENING_BALANCES"
      [hintKey]="isProposed() ? 'OWNERS_MONEY_PROPOSED' : 'OPENING_BALANCES_HINT'"
      emptyKey="NOTHING_FOUND"
      saveKey="SAVE_OPENING_BALANCES"
      ofKey="PARTICULAR"
      [rows]="rows()"
      [columns]="columns()"
      [typed]="typed()"
      (typedChange)="type($event)"
      [count]="count()"
      [store]="store"
      (leave)="leave()"
    >
      <div class="row total">
        <p role="status">
          {{ 'IT_HAD' | transloco }} <b>{{ money(total().debit) }}</b> · {{ 'IT_OWED' | transloco }}
          <b>{{ money(total().credit) }}</b>
          <span class="tag {{ difference() ? 'warn' : 'good' }}">
            {{ (difference() ? 'DIFFERENCE_OF' : 'BALANCED') | transloco: { amount: money(Math.abs(difference())) } }}
          </span>
        </p>
        @if (balancing() !== null) {
          <button type="button" class="btn" (click)="balance()">
            {{ (difference() > 0 ? 'OWNER_PUT_IT_IN' : 'OWNER_PUT_IN_LESS') | transloco }}
          </button>
        }
      </div>
    </app-typed-page>
  `,
  styles: `
    :host {
      display: contents;
    }
    .total {
      margin-left: auto;
      min-height: var(--control);
    }
    .tag {
      margin-left: var(--s2);
    }
  `,
})
export class ManageOpeningBalanceComponent {
  /** Where it was opened from, and leads back to. */
  readonly back = input.required<string>();
  /** Begins with the owner's money as it makes both sides agree, where it can. */
  readonly proposes = input(false);

  private readonly dialogs = inject(Dialogs);
  private readonly notices = inject(Notices);
  private readonly records = inject(Records);
  private readonly questions = inject(Questions);
  private readonly router = inject(Router);
  private readonly texts = inject(TranslocoService);
  private readonly askAboutStart = askingAboutStart();
  private readonly page = viewChild.required<TypedPage<OpeningRow>>(TypedPage);
  protected readonly Math = Math;

  protected readonly typed = signal<TypedRows>(new Map());
  protected readonly isProposed = signal(false);

  /** The products whose stock reports count: of deleted ones those that any record names. */
  private readonly counted = new AskedSlice(
    () => undefined,
    (questions) => questions.ask('trackedProducts'),
  );
  protected readonly rows = computed<OpeningRow[]>(() => {
    const office = this.records.office();
    const { words } = this.questions.wording();
    const counted = new Set(this.counted.slice());
    // What was switched off still counts, and can be mended only here.
    const accounts = office.rows('account').filter((row) => !row.enable || row.accountOpeningBalance);
    const order = accountTypeOrderList();
    const kinds = accountTypeList().sort((a, b) => order[a.id] - order[b.id]);
    const products = office.settings.inventoryEnable ? office.rows('product').filter((row) => row.enableInvoice) : [];
    const byName = (a: OpeningRow, b: OpeningRow) => (fold(a.name) < fold(b.name) ? -1 : 1);
    const groups = [
      ...kinds.map(({ id, translated_key }) => ({
        kind: id,
        titleKey: translated_key,
        rows: accounts
          .filter(({ accountType }) => accountType === id)
          .map((account): OpeningRow => ({
            key: account.uniqueKeyOfAccount,
            name: words[account.nameOfAccount] ?? account.nameOfAccount,
            kind: id,
            account,
          })),
      })),
      {
        kind: inventory,
        titleKey: 'INVENTORY',
        rows: products
          .filter((product) => !product.enable || (product.openingStockQty && counted.has(product.uniqueKeyProduct)))
          .map((product): OpeningRow => ({
            key: product.uniqueKeyProduct,
            name: product.productName,
            note: product.unit,
            kind: inventory,
            product,
          }))
          .sort(byName),
      },
    ];
    return groups
      .filter(({ rows }) => rows.length)
      .flatMap(({ kind, titleKey, rows }) => [
        { key: titleKey, name: this.texts.translate<string>(titleKey), kind, isHeading: true },
        ...rows,
      ]);
  });

  /** What every kind comes to. */
  private readonly sums = computed(() => {
    const sums = new Map<number, number>();
    for (const row of this.rows()) {
      if (row.isHeading) continue;
      const opening = openingOf(row, this.typed().get(row.key) ?? {});
      sums.set(row.kind, (sums.get(row.kind) ?? 0) + opening.debit - opening.credit);
    }
    return sums;
  });
  protected readonly total = computed<Opening>(() => {
    const openings = this.rows()
      .filter(({ isHeading }) => !isHeading)
      .map((row) => openingOf(row, this.typed().get(row.key) ?? {}));
    return {
      debit: round2(sumOf(openings, (opening) => opening.debit)),
      credit: round2(sumOf(openings, (opening) => opening.credit)),
    };
  });
  protected readonly difference = computed(() => round2(this.total().debit - this.total().credit));

  private readonly owner = computed(() =>
    this.rows().find(({ account }) => account?.accountType === capital && isBuiltIn(account)),
  );
  /** The owner's money with which both sides agree. */
  protected readonly balancing = computed(() => {
    const owner = this.owner();
    if (!owner) return null;
    const entered = openingOf(owner, this.typed().get(owner.key) ?? {});
    return ownersOpening(entered.credit - entered.debit, this.difference());
  });

  constructor() {
    // What is missing is known once all stock is.
    const proposing = effect(() => {
      if (!this.counted.slice()) return;
      untracked(() => {
        if (this.proposes() && !this.typed().size) this.balance();
      });
      proposing.destroy();
    });
  }

  /** What the business had and did not owe to anybody else was its owner's. */
  protected balance(): void {
    const [owner, owners] = [this.owner(), this.balancing()];
    if (!owner || owners === null) return;
    const typed = { debit: Math.max(0, -owners) || null, credit: Math.max(0, owners) || null };
    this.typed.update((rows) => new Map(rows).set(owner.key, typed));
    this.isProposed.set(true);
    this.page().focus(owner.key, 'credit');
  }

  protected readonly columns = computed<TypedColumn<OpeningRow>[]>(() => {
    const sums = this.sums();
    const side = (field: 'debit' | 'credit', titleKey: string, sign: 1 | -1): TypedColumn<OpeningRow> => ({
      field,
      titleKey,
      width: 150,
      kind: 'amount',
      decimals: 2,
      isShown: ({ product }) => !!product,
      value: (row, typed) => {
        if (row.isHeading) return Math.max(0, round2(sign * (sums.get(row.kind) ?? 0))) || null;
        return openingOf(row, typed)[field] || null;
      },
    });
    const stock = (field: 'qty' | 'rate', titleKey: string): TypedColumn<OpeningRow> => ({
      field,
      titleKey,
      width: 120,
      kind: 'amount',
      isShown: ({ product }) => !product,
      value: (row, typed) => (row.product ? stockOf(row, typed)[field] || null : null),
    });
    const hasStock = this.rows().some(({ product }) => product);
    return [
      ...[side('debit', 'IT_HAD', 1), side('credit', 'IT_OWED', -1)],
      ...(hasStock ? [stock('qty', 'OPENING_STOCK'), stock('rate', 'OPENING_STOCK_RATE')] : []),
    ];
  });

  /** Only what differs from what is stored is saved. */
  private readonly form = computed<OpeningsForm>(() => {
    const changed = this.rows().flatMap((row) => {
      const typed = this.typed().get(row.key);
      return typed && !row.isHeading ? [{ row, typed, now: openingOf(row, typed), before: openingOf(row, {}) }] : [];
    });
    return {
      accounts: changed
        .filter(({ row, now, before }) => row.account && (now.debit !== before.debit || now.credit !== before.credit))
        .map(({ row: { key }, now }) => ({
          key,
          amount: now.debit || now.credit,
          side: now.credit ? credit : debit,
        })),
      products: changed
        .filter(({ row }) => row.product)
        .map(({ row, typed }) => ({ row, now: stockOf(row, typed), before: stockOf(row, {}) }))
        .filter(({ now, before }) => now.qty !== before.qty || now.rate !== before.rate)
        .map(({ row: { key }, now }) => ({ key, ...now })),
    };
  });
  protected readonly count = computed(() => this.form().accounts.length + this.form().products.length);

  protected money = (amount: number): string => moneyText(amount, this.questions.wording());

  /** An account stands on one side: what is typed there empties the other. */
  protected type(rows: TypedRows): void {
    const next = new Map(rows);
    for (const [key, typed] of rows) {
      const before = this.typed().get(key);
      if (typed === before) continue;
      if (typed['debit'] && typed['debit'] !== before?.['debit']) next.set(key, { ...typed, credit: null });
      if (typed['credit'] && typed['credit'] !== before?.['credit']) next.set(key, { ...typed, debit: null });
    }
    this.typed.set(next);
  }

  protected readonly store = async (): Promise<boolean> => {
    const form = this.form();
    if (!this.count() || !(await this.isMeant(form))) return false;
    const saved = await this.records.save('openings', form);
    const isStored = this.notices.outcome(saved, { key: 'OPENING_BALANCE_UPDATED' });
    if (isStored && !this.router.currentNavigation()) this.leave();
    return isStored;
  };

  /** What was there has hardly cost nothing. Documents that were settled with more than there is now are open again. */
  private async isMeant({ accounts, products }: OpeningsForm): Promise<boolean> {
    if (!(await this.askAboutStart(products.filter(({ qty, rate }) => qty && !rate).length))) return false;
    const freed = await this.questions.ask('freedByOpenings', { accounts });
    if (!freed.length) return true;
    const say = (key: string, of?: object) => this.texts.translate<string>(key, of);
    return this.dialogs.confirm({
      title: say('OPENING_BALANCE_WAS_USED'),
      text: [{ list: firstNames(freed) }],
      confirmButtonText: say('SAVE_ANYWAY'),
    });
  }

  protected leave = () => void this.router.navigateByUrl(this.back());
}
