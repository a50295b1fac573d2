import { inject } from '@angular/core';
import type { Chosen } from '../../../../books/core/settings/chosen.ts';
import { countryOf } from '../../../../books/core/settings/countries.ts';
import { dayOf, today } from '../../../../books/core/days/days.ts';
import { monthOf, yearNames } from '../../../../books/core/days/years.ts';
import {
  chooseCurrency,
  remindAt,
  yearBeginningIn,
  type CurrencyChoice,
} from '../../../../books/core/settings/setting-changes.ts';
import type { DeviceSettings } from '../../../../books/core/settings/settings.ts';
import { settingOptions } from '../../../../books/core/settings/setting-options.ts';
import { dayLabel } from '../../../../books/core/days/typed-day.ts';
import { SettingQuestions } from '../../core/setting-dialogs/setting-questions.ts';
import type { SettingChoice, SettingField, SettingsScreen } from '../frame/screen.ts';
import { CountryField } from './country-field.ts';
import { BookQuestions } from './book-questions.ts';

/** Another version may know countries that are not in the table. */
const isOther = ({ settings }: Chosen) => !countryOf(settings.country.id)?.currencyName;
const isReminded = ({ settings }: Chosen) => settings.isReminderForOverdue;
const isWeekly = (chosen: Chosen) => isReminded(chosen) && chosen.settings.optionDailyWeekly === 1;

const numbered = (texts: readonly (string | number)[]): SettingChoice[] =>
  texts.map((text, value) => ({ value, label: String(text) }));
const places = (counts: readonly number[]): SettingChoice[] => counts.map((value) => ({ value, label: String(value) }));

/** The currency's sign and its letters, where they differ. */
function currencies({ settings }: Chosen): SettingChoice[] {
  const { currencyCode, currencyName } = countryOf(settings.country.id)!;
  return numbered([...new Set([currencyCode, currencyName])]);
}

/** What is stored with more places loses them when it is edited. */
const decimals = (
  name: 'quantityRoundOff' | 'rateRoundOff' | 'percentRoundOff',
  labelKey: string,
  counts: readonly number[],
): SettingField => ({
  name: `settings.${name}`,
  labelKey,
  wordKeys: ['DECIMAL_PLACES', 'FIND_DECIMALS'],
  as: 'list',
  choices: places(counts),
  agree: ({ settings: now }, { settings: before }) =>
    now[name] > before[name] || inject(SettingQuestions).mayLoseDecimals(before[name], now[name]),
});

const opensAfterYear = ({ bookKeepingStartDate, fyYearFromDate }: DeviceSettings) =>
  bookKeepingStartDate > yearBeginningIn(monthOf(dayOf(fyYearFromDate))).fyYearToDate;

const twoDigits = (count: number) => String(count).padStart(2, '0');
const timeOf = (stamp: number) => {
  const moment = new Date(stamp);
  return `${twoDigits(moment.getHours())}:${twoDigits(moment.getMinutes())}`;
};

/** A Sunday, for the names of the days. */
const sunday = Date.UTC(2023, 0, 1);
const weekdays = (_: Chosen, language: string): SettingChoice[] => {
  const name = new Intl.DateTimeFormat(language, { weekday: 'long', timeZone: 'UTC' });
  return numbered(settingOptions('weekly-days').map((_day, place) => name.format(sunday + place * 864e5)));
};

/** The country, how days and figures are written, the year, and what is overdue. */
export const primarySettings: SettingsScreen = {
  titleKey: 'PRIMARY_SETTINGS',
  agree: (now, before) => inject(BookQuestions).mayChangeCurrency(now.settings, before.settings),
  next: (now, before) => inject(BookQuestions).leadToOpenings(now.settings, before.settings),
  parts: [
    {
      inColumns: true,
      fields: [
        { name: 'country', labelKey: 'COUNTRY', wordKeys: ['FIND_COUNTRY'], component: CountryField },
        {
          name: 'settings.currencySymbol',
          labelKey: 'CURRENCY',
          wordKeys: ['FIND_CURRENCY'],
          as: 'list',
          choices: currencies,
          isShown: (chosen) => !isOther(chosen),
          read: ({ settings }) => Number(settings.currencySymbol === countryOf(settings.country.id)?.currencyName),
          change: ({ settings }, choice: CurrencyChoice) => ({ settings: chooseCurrency(settings, choice) }),
        },
        {
          name: 'settings.country.textSymbol',
          labelKey: 'CURRENCY',
          wordKeys: ['FIND_CURRENCY'],
          as: 'text',
          longest: 4,
          placeholderKey: 'ENTER_SYMBOL',
          isShown: isOther,
          change: ({ settings }, symbol: string) => ({ settings: chooseCurrency(settings, 2, symbol) }),
          problem: ({ settings }) =>
            settings.country.textSymbol.trim() ? null : 'PLEASE_ENTER_CURRENCY_SYMBOL_OR_NAME_OR_SELECT_OTHER_OPTION',
        },
        {
          name: 'settings.customFields.taxId',
          labelKey: 'TAX_ID_LABEL',
          wordKeys: ['FIND_TAX_ID'],
          as: 'text',
          placeholderKey: 'BUSINESS_ID',
          change: ({ settings }, taxId: string) => ({
            settings: { customFields: { ...settings.customFields, taxId: taxId.trim() && taxId } },
          }),
        },
      ],
    },
    {
      titleKey: 'DAYS_AND_FIGURES',
      inColumns: true,
      fields: [
        {
          name: 'settings.dateFormat',
          labelKey: 'DATES',
          wordKeys: ['FIND_DATES'],
          as: 'list',
          choices: (_, language) =>
            numbered([false, true].map((monthFirst) => dayLabel(today(), monthFirst, language))),
        },
        {
          name: 'settings.currencyFormat',
          labelKey: 'NUMBER_FORMAT',
          wordKeys: ['FIND_NUMBERS'],
          as: 'list',
          choices: numbered(settingOptions('currencyFormat')),
        },
        {
          name: 'settings.dashBoardRoundOff',
          labelKey: 'DECIMALS_ON_DASHBOARD',
          wordKeys: ['FIND_DECIMALS', 'DECIMAL_PLACES'],
          as: 'list',
          choices: places(settingOptions('amount-on-dashboard')),
        },
        {
          name: 'settings.amountRoundOff',
          labelKey: 'DECIMALS_ON_PAPER',
          noteKey: 'BOOKS_KEEP_CENTS',
          wordKeys: ['FIND_DECIMALS', 'DECIMAL_PLACES'],
          as: 'list',
          // A phone may have chosen more.
          choices: ({ settings }) => places([...new Set([0, 1, 2, settings.amountRoundOff])]),
        },
      ],
    },
    {
      titleKey: 'DECIMAL_PLACES',
      inColumns: true,
      fields: [
        decimals('quantityRoundOff', 'QUANTITY', settingOptions('qty-rate')),
        decimals('rateRoundOff', 'RATE', settingOptions('qty-rate')),
        decimals('percentRoundOff', 'TAX_AND_DISCOUNT', settingOptions('percentage-tax-discount')),
      ],
    },
    {
      titleKey: 'BOOKS_AND_YEAR',
      inColumns: true,
      fields: [
        {
          name: 'settings.fyYearFromDate',
          labelKey: 'FINANCIAL_YEAR',
          wordKeys: ['FIND_YEAR'],
          as: 'list',
          choices: ({ settings }, language) => numbered(yearNames(settings.dateFormat === 1, language)),
          read: ({ settings }) => monthOf(dayOf(settings.fyYearFromDate)),
          change: (_, firstMonth: number) => ({ settings: yearBeginningIn(firstMonth) }),
          agree: (now) => inject(BookQuestions).openWithYear(now),
        },
        {
          name: 'settings.bookKeepingStartDate',
          labelKey: 'BOOKS_OPEN_ON',
          wordKeys: ['FIND_OPENING'],
          noteKey: 'BOOKS_OPEN_ON_WHY',
          as: 'day',
          problem: ({ settings }) => (opensAfterYear(settings) ? 'BOOKS_OPEN_AFTER_YEAR' : null),
          agree: (now, before) => inject(BookQuestions).mayOpenOn(now.settings, before.settings),
        },
      ],
    },
    {
      titleKey: 'OVERDUE',
      noteKey: 'OVERDUE_ON_PHONES',
      inColumns: true,
      fields: [
        {
          name: 'settings.defaultOverdueTimePeriod',
          labelKey: 'DUE_UNLESS_SAID_OTHERWISE',
          wordKeys: ['FIND_DUE'],
          as: 'list',
          choices: settingOptions('default-overdue-period').map((row) => ({
            value: row.value,
            labelKey: row.translate_key,
          })),
        },
        { name: 'settings.isReminderForOverdue', labelKey: 'REMIND_OF_OVERDUE', wordKeys: ['FIND_REMINDER'] },
        {
          name: 'settings.optionDailyWeekly',
          labelKey: 'HOW_OFTEN',
          as: 'list',
          isShown: isReminded,
          choices: [
            { value: 0, labelKey: 'DAILY' },
            { value: 1, labelKey: 'WEEKLY' },
          ],
        },
        {
          name: 'weekday',
          labelKey: 'EVERY',
          as: 'list',
          isShown: isWeekly,
          choices: weekdays,
          read: ({ settings }) => new Date(settings.optionDateTime || Date.now()).getDay(),
          change: ({ settings }, weekday: number) => ({
            settings: { optionDateTime: remindAt(settings.optionDateTime, { weekday }) },
          }),
        },
        {
          name: 'settings.optionDateTime',
          labelKey: 'AT',
          as: 'time',
          isShown: isReminded,
          read: ({ settings }) => timeOf(settings.optionDateTime || remindAt(0, {})),
          change: ({ settings }, time: string) => ({
            settings: time ? { optionDateTime: remindAt(settings.optionDateTime, { time }) } : {},
          }),
        },
      ],
    },
  ],
};
