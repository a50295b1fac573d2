import { Component, computed, effect, inject, input, linkedSignal, output, signal, untracked } from '@angular/core';
import { TranslocoPipe, TranslocoService } from '@jsverse/transloco';
import { customer, moneyTypes, supplier } from '../../../books/core/accounts/account-types.ts';
import { pluckAccount, type Account } from '../../../books/core/accounts/accounts.ts';
import { SessionCache } from '../core/caches.ts';
import { thisDay } from '../core/today.ts';
import { dayOf, type Day } from '../../../books/core/days/days.ts';
import { usualFilter, paymentStatusList, type ListFilter } from '../../../books/core/tables/list-filter.ts';
import type { Choice } from '../../../books/core/tables/choices.ts';
import { DayInput } from '../core/look/day-input.ts';
import { Icon } from '../core/look/icon.ts';
import { Picker } from '../core/look/picker.ts';
import { isStillIn } from '../core/look/still-in.ts';
import { WholeText } from '../core/look/whole-text.ts';
import { filterDurations, groupFilterDurations, periodLabel } from '../../../books/core/days/periods.ts';
import { Notices } from '../core/services/notices.ts';
import { moneyKinds } from '../../../books/core/money/money-kinds.ts';
import { Office } from '../../../books/records/office.ts';
import { Books } from '../core/books/books.ts';
import { Questions } from './questions.ts';
import * as controls from '../../../books/core/tables/filter-controls.ts';
import {
  isAllTime,
  isCustom,
  ofToday,
  restored,
  stepped,
  withDay,
  withDuration,
  type HandedOver,
} from './filter-period.ts';
import type { RecordedDays } from '../../../books/records/source.ts';

const cacheKey = 'filter_list_data';
const financialYear = 2;
const overdue = 4;

type AgeingLimits = Pick<ListFilter, 'overdueAfter' | 'longOverdueAfter'>;

const accountsOf = (books: Books, ...types: number[]): Account[] =>
  pluckAccount(books.rows('account') as readonly unknown[] as readonly Account[], types);
const moneyKeys = (books: Books) => accountsOf(books, ...moneyTypes).map((account) => account.uniqueKeyOfAccount);

/** The filter with which a list or report begins: what the last one has left. */
export function firstFilter(wanted: controls.FilterControls, books: Books): ListFilter {
  const { settings, linksPayments } = new Office(books);
  const filter = restored(SessionCache.getCache(cacheKey), settings);
  // Nobody could see it any more, nor choose another one.
  if (filter.status === overdue && !linksPayments) filter.status = '';
  if (wanted.showCashBankAccountFlag && filter.hasMoneyAccounts) filter.moneyAccounts = moneyKeys(books);
  if (wanted.showFinancialYearFilter) return withDuration(filter, financialYear, settings);
  return wanted.groupDurationOptions ? withDuration(filter, filter.stepDuration, settings, 'stepDuration') : filter;
}

/** Has the next list or report show all that there is in this period. */
export function handOver(filter: ListFilter): void {
  const { party, status, expenseStatus, transactionName } = usualFilter();
  const whole = { ...filter, party, status, expenseStatus, transactionName };
  SessionCache.setCache(
    cacheKey,
    JSON.stringify({ ...whole, isPresent: false, isHandedOver: true } satisfies HandedOver),
  );
}

/** Has the next list show all that there is: whoever goes there was told how many. */
export const handOverAll = (books: Books): void =>
  handOver(withDuration(firstFilter({}, books), usualFilter().duration, new Office(books).settings));

/** Narrows what a list or a report shows. All of them share one filter, so that the month chosen here counts there. */
@Component({
  selector: 'app-list-filter',
  imports: [DayInput, Icon, Picker, TranslocoPipe, WholeText],
  templateUrl: './list-filter.html',
  styleUrl: './list-filter.css',
})
export class ListFilterComponent {
  readonly controls = input.required<controls.FilterControls>();
  readonly value = input.required<ListFilter>();
  /** With `fetchLocally` only the view has changed, not the figures. */
  readonly newFilterEvent = output<ListFilter & { fetchLocally: boolean }>();
  readonly clearFilterEvent = output<ListFilter>();
  readonly recalculateClkEvent = output<void>();

  private readonly books = inject(Books);
  private readonly questions = inject(Questions);
  private readonly notices = inject(Notices);
  private readonly texts = inject(TranslocoService);
  private readonly settings = computed(() => new Office(this.books).settings);
  private readonly recorded = signal<RecordedDays | null>(null);

  protected readonly filter = linkedSignal(this.value);
  protected readonly durations = filterDurations();
  protected readonly transactions = Object.values(moneyKinds);
  protected readonly isAllTime = isAllTime;
  protected readonly isCustom = isCustom;
  protected readonly ageingLimits = [
    { field: 'overdueAfter', titleKey: 'OVERDUE_AFTER_DAYS' },
    { field: 'longOverdueAfter', titleKey: 'LONG_OVERDUE_AFTER_DAYS' },
  ] as const;

  /** As they are typed; they count once they fit each other. */
  protected readonly ageing = linkedSignal<AgeingLimits>(() => {
    const { overdueAfter, longOverdueAfter } = this.filter();
    return { overdueAfter, longOverdueAfter };
  });

  protected readonly earliest = computed(() => dayOf(this.settings().bookKeepingStartDate));
  protected readonly steps = computed(() =>
    groupFilterDurations().filter(({ id }) => this.controls().groupDurationOptions?.includes(id)),
  );
  /** The duration by which the arrows step, and the field that holds it. */
  private readonly durationField = computed(() => (this.steps().length ? 'stepDuration' : 'duration'));
  protected readonly duration = computed(() =>
    this.controls().showFinancialYearFilter ? financialYear : this.filter()[this.durationField()],
  );
  protected readonly period = computed(() => {
    const { from, to } = this.filter();
    return periodLabel(this.duration(), from, to, this.questions.wording());
  });
  protected readonly durationKey = computed(
    () => filterDurations().find(({ id }) => id === this.duration())?.translatedKey ?? '',
  );
  protected readonly next = computed(() => this.step(1));
  protected readonly previous = computed(() => this.step(-1));

  protected readonly statuses = computed(() => {
    const withOverdue = this.controls().showPaymentStatusList && this.settings().invoicePaymentTracking === 1;
    return paymentStatusList().filter(({ id }) => id !== overdue || withOverdue);
  });
  protected readonly statusField = computed(() =>
    this.controls().showExpensePaymentStatusList ? 'expenseStatus' : 'status',
  );

  /** Ten thousand names are put in order only when somebody looks for one. */
  protected readonly isPicking = signal(false);
  /** Customers first, then suppliers, who are named as such. */
  protected readonly parties = computed<Choice[]>(() => {
    const chosen = this.filter().party;
    const isPicking = this.isPicking();
    if (!chosen && !isPicking) return [];
    const choices = (type: number) =>
      this.choicesOf(accountsOf(this.books, type).filter((row) => isPicking || row.uniqueKeyOfAccount === chosen));
    const note = this.texts.translate<string>('SUPPLIER');
    return [...choices(customer), ...choices(supplier).map((choice) => ({ ...choice, note }))];
  });
  protected readonly moneyAccounts = computed(() => this.choicesOf(accountsOf(this.books, ...moneyTypes)));

  protected readonly turns = computed(() => controls.turnsOf(this.controls(), this.filter()));
  protected readonly isNarrowed = computed(() => {
    const narrowed = Object.values(controls.narrowing(this.filter(), this.controls())).some(Boolean);
    return narrowed || !!(this.controls().showTransactionNameList && this.filter().transactionName);
  });
  private readonly needsDays = computed(() => !!this.filter().from || !!this.controls().isBalanceSheetList);

  constructor() {
    effect(() => {
      this.questions.version();
      if (this.needsDays()) this.questions.ask('recordedDays').then(this.recorded.set, console.error);
    });
    // Who has chosen this month sees the next one when that has come.
    effect(() => {
      thisDay();
      untracked(() => {
        const now = ofToday(this.filter(), this.settings(), this.steps().length ? 'stepDuration' : undefined);
        if (JSON.stringify(now) !== JSON.stringify(this.filter())) this.change(now, { period: 'stepped' });
      });
    });
  }

  protected change(
    filter: ListFilter,
    { onlyView = false, period }: { onlyView?: boolean; period?: 'chosen' | 'stepped' } = {},
  ): void {
    this.notices.endRemarks();
    this.filter.set(filter);
    if (period !== 'stepped' && !this.controls().showFinancialYearFilter) this.keep(filter, period === 'chosen');
    this.newFilterEvent.emit({ ...filter, fetchLocally: onlyView });
  }

  /** Elsewhere the period holds that was chosen last, not one that was stepped to, nor that of a day book. */
  private keep(filter: ListFilter, isChosen: boolean): void {
    const { from, to, isPresent } =
      isChosen && !this.steps().length ? filter : restored(SessionCache.getCache(cacheKey), this.settings());
    SessionCache.setCache(cacheKey, JSON.stringify({ ...filter, from, to, isPresent }));
  }

  /** One limit may be the other, but not beyond it. Who raises both begins with the first, which waits for the second. */
  protected setAgeing(field: keyof AgeingLimits, input: HTMLInputElement): void {
    this.notices.endRemarks();
    const typed = { ...this.ageing(), [field]: Math.min(1000, Math.trunc(input.valueAsNumber)) };
    if (!(typed[field] >= 0)) this.notices.remark('PLEASE_ENTER_VALUE', {}, 'error');
    else if (typed.longOverdueAfter > 0 && typed.longOverdueAfter >= typed.overdueAfter)
      this.change({ ...this.filter(), ...typed });
    else this.ageing.set(typed);
    input.value = String(this.ageing()[field]);
  }

  protected leaveAgeing(event: FocusEvent): void {
    const limits = event.currentTarget as HTMLElement;
    const { overdueAfter, longOverdueAfter } = this.filter();
    const isWaiting =
      this.ageing().overdueAfter !== overdueAfter || this.ageing().longOverdueAfter !== longOverdueAfter;
    if (isStillIn(event) || !isWaiting) return;
    this.notices.remark('LONG_OVERDUE_AFTER_SHOULD_BE_GREATER', {}, 'error');
    this.ageing.set({ overdueAfter, longOverdueAfter });
    // What was typed just now has never been bound.
    for (const [place, input] of limits.querySelectorAll('input').entries())
      input.value = String(this.filter()[this.ageingLimits[place].field]);
  }

  protected set<Field extends keyof ListFilter>(field: Field, value: ListFilter[Field], onlyView = false): void {
    this.change({ ...this.filter(), [field]: value }, { onlyView });
  }

  protected choose(duration: string): void {
    const filter = withDuration(this.filter(), Number(duration), this.settings(), this.durationField());
    this.change(filter, { period: 'chosen' });
  }

  protected go(to: ListFilter | null): void {
    if (to) this.change(to, { period: 'stepped' });
  }

  protected pickDay(end: 'from' | 'to', day: Day | null): void {
    const filter = day && withDay(this.filter(), end, day);
    if (filter) this.change(filter, { period: 'chosen' });
    else if (day) this.notices.remark('FROM_DATE_SHOULD_BE_LESS_THAN_TO_DATE', {}, 'error');
  }

  protected pickSingleDay(day: Day | null): void {
    if (day) this.change({ ...this.filter(), asOn: day, isAsOnChosen: true });
  }

  protected showMetric(metric: controls.Metric, isShown: boolean): void {
    this.change(controls.withMetric(this.filter(), metric, isShown, this.controls()), { onlyView: true });
  }

  protected tick(box: controls.Box, isTicked: boolean): void {
    this.change(controls.withBox(this.filter(), box, isTicked, this.controls()));
  }

  protected readonly hasAllAccounts = computed(() =>
    this.moneyAccounts().every(({ key }) => this.filter().moneyAccounts.includes(key)),
  );

  protected tickAllAccounts(isTicked: boolean): void {
    this.change(controls.withAccounts(this.filter(), isTicked ? moneyKeys(this.books) : []));
  }

  protected tickAccount(key: string, isTicked: boolean): void {
    const others = this.filter().moneyAccounts.filter((other) => other !== key);
    this.change(controls.withAccounts(this.filter(), isTicked ? [...others, key] : others));
  }

  clearAll(): void {
    SessionCache.destroyCache(cacheKey);
    this.filter.set(firstFilter(this.controls(), this.books));
    this.clearFilterEvent.emit(this.filter());
  }

  private step(by: 1 | -1): ListFilter | null {
    const { first, last } = this.recorded() ?? { first: '', last: '' };
    const earliest = first && first < this.earliest() ? first : this.earliest();
    return stepped(this.filter(), this.duration(), by, earliest, last > thisDay() ? last : thisDay());
  }

  private choicesOf(accounts: readonly Account[]): Choice[] {
    const { language, words } = this.questions.wording();
    const { compare } = new Intl.Collator(language, { numeric: true });
    return accounts
      .map(({ uniqueKeyOfAccount: key, nameOfAccount: name }) => ({ key, name: words[name] ?? name }))
      .sort((a, b) => compare(a.name, b.name));
  }
}
