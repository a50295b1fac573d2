import type { ListFilter } from './list-filter.ts';
import { moneyKinds } from '../money/money-kinds.ts';

export type Metric = keyof ListFilter['metrics'];

export type Flag = { [Field in keyof ListFilter]: ListFilter[Field] extends boolean ? Field : never }[keyof ListFilter];

/** One of several ways to show what is worked out already. */
export interface Options {
  field: keyof ListFilter;
  titleKey: string;
  options: readonly { value: string | boolean; titleKey: string }[];
}

/** A figure that can be left out, and the one that comes back when the last of them goes. */
export interface Figure {
  metric: Metric;
  titleKey: string;
  instead: Metric;
}

export interface Box {
  field: Flag;
  titleKey: string;
  /** The figure that is only there while this is not ticked. */
  inPlaceOf?: Metric;
}

/** A button that says how it stands, and turns it round. */
export interface Turn {
  field: keyof ListFilter;
  states: readonly [TurnState, TurnState];
  isOffered?(filter: ListFilter): boolean;
}
interface TurnState {
  value: string | boolean;
  titleKey: string;
  icon: 'swap_vert' | 'visibility' | 'visibility_off';
}

/** Which controls a screen asks of the filter bar; the search and the sorting are the screen's own. */
export interface FilterControls {
  showDurationList?: boolean;
  showClientList?: boolean;
  showPaymentStatusList?: boolean;
  /** The same without what is overdue. */
  showExpensePaymentStatusList?: boolean;
  showTransactionNameList?: boolean;
  /** The state on one day instead of a period. */
  isSingleDateFilter?: boolean;
  /** Of all time it says up to which day. */
  isBalanceSheetList?: boolean;
  /** Always a financial year, which no other screen takes over. */
  showFinancialYearFilter?: boolean;
  /** The steps by which a day book can go. */
  groupDurationOptions?: readonly number[];
  showCashBankAccountFlag?: boolean;
  /** From how many days on something is overdue. */
  showAgeingDays?: boolean;
  hideClearAll?: boolean;
  showRecalculateBtn?: boolean;
  /** What a report alone lets people choose. */
  options?: readonly Options[];
  figures?: readonly Figure[];
  boxes?: readonly Box[];
  turns?: readonly Turn[];
}

/** The buttons as they stand, each with what a click makes of it. */
export const turnsOf = ({ turns = [] }: FilterControls, filter: ListFilter) =>
  turns
    .filter(({ isOffered }) => !isOffered || isOffered(filter))
    .map(({ field, states: [first, second] }) => {
      const [now, next] = filter[field] === first.value ? [first, second] : [second, first];
      return { ...now, field, next: next.value };
    });

const kindNamed = (title: string) => Object.values(moneyKinds).find((kind) => kind.title === title)?.type ?? '';

/**
 * What a list leaves out. Only what its own controls show counts: a status that was chosen elsewhere must not
 * empty a list that knows none.
 */
export function narrowing(filter: ListFilter, controls: FilterControls) {
  const hasPeriod = controls.showDurationList && filter.duration !== 1;
  return {
    party: controls.showClientList ? filter.party : '',
    status: controls.showPaymentStatusList
      ? filter.status
      : controls.showExpensePaymentStatusList
        ? filter.expenseStatus
        : controls.showTransactionNameList
          ? kindNamed(filter.transactionName)
          : '',
    from: hasPeriod ? filter.from : '',
    to: hasPeriod ? filter.to : '',
  };
}

/** One figure always stays. */
export function withMetric(
  filter: ListFilter,
  metric: Metric,
  isShown: boolean,
  { figures = [], boxes = [] }: FilterControls,
): ListFilter {
  const metrics = { ...filter.metrics, [metric]: isShown };
  const { instead } = figures.find((figure) => figure.metric === metric)!;
  if (!figures.some((figure) => metrics[figure.metric])) metrics[instead] = true;
  const ticked = boxes.flatMap(({ field, inPlaceOf }) => (inPlaceOf ? [[field, !metrics[inPlaceOf]]] : []));
  return { ...filter, metrics, ...Object.fromEntries(ticked) };
}

export const withBox = (
  filter: ListFilter,
  { field, inPlaceOf }: Box,
  isTicked: boolean,
  controls: FilterControls,
): ListFilter => (inPlaceOf ? withMetric(filter, inPlaceOf, !isTicked, controls) : { ...filter, [field]: isTicked });

export function withAccounts(filter: ListFilter, moneyAccounts: string[]): ListFilter {
  return { ...filter, moneyAccounts, hasMoneyAccounts: moneyAccounts.length > 0 };
}
