import type { Row } from '../../../protocol/rows.ts';
/** What else changes when someone chooses a country, a currency, a financial year, or what is used at all. */
import { withParts, type Chosen, type ChosenParts } from './chosen.ts';
import { countryOf, formatsOf, hasPayPalMe, india, otherCountry, type Country } from './countries.ts';
import { cardIsFor } from './dashboard-widgets.ts';
import { stampOf, today } from '../days/days.ts';
import { financialYear } from '../days/years.ts';
import { defaultDeviceSettings, type DeviceSettings } from './settings.ts';
import { applySriLankaInvoiceFormat, applySriLankaInvoiceTemplate } from './sri-lanka-invoice.ts';

/** How the currency is written: 0 as its sign, 1 as its letters, 2 as the organisation typed it. */
export type CurrencyChoice = 0 | 1 | 2;

const inLakhs = 1;

/** Days and amounts as people in the country write them, also where amounts are written out. */
function writtenAsIn(country: Country, settings: DeviceSettings): DeviceSettings {
  const formats = formatsOf(country);
  const amountWordFormat = formats.currencyFormat === inLakhs ? 1 : 0;
  return { ...settings, ...formats, invoiceThemeSettings: { ...settings.invoiceThemeSettings, amountWordFormat } };
}

/** What the first steps of a new organisation begin with. */
export function firstSettings(createdTime: number): DeviceSettings {
  const settings = defaultDeviceSettings(createdTime);
  return writtenAsIn(countryOf(settings.country.id)!, settings);
}

export function chooseCountry(settings: DeviceSettings, id: number): DeviceSettings {
  const row = countryOf(id);
  if (!row) return settings;
  return {
    ...writtenAsIn(row, settings),
    country: {
      id: row.id,
      countryName: row.countryName,
      currencyCode: row.currencyCode,
      textSymbol: row.currencyName,
      textSymbolFlag: row.id === otherCountry ? 2 : 0,
    },
    currencySymbol: row.currencyCode,
    bankingDetails: { ...settings.bankingDetails, addPayPalMe: hasPayPalMe(row.id) },
  };
}

/** With the books begun, a country brings its currency, and leaves alone how days and amounts are written. */
export function moveToCountry(chosen: Chosen, id: number): ChosenParts {
  const { countryName, currencyName } = countryOf(id)!;
  const { numbering, settings } =
    id === chosen.settings.country.id ? chosen : withParts(chosen, issueTaxInvoices(chosen, false));
  return {
    numbering,
    settings: {
      ...settings,
      country: {
        id,
        countryName,
        currencyCode: currencyName,
        textSymbol: currencyName,
        textSymbolFlag: id === otherCountry ? 2 : 1,
      },
      // What was there stays until the user has typed another.
      currencySymbol: currencyName || settings.currencySymbol,
      bankingDetails: { ...settings.bankingDetails, addPayPalMe: hasPayPalMe(id) },
    },
  };
}

/** What the currency is, however it is written. */
export const currencyOf = ({ country, currencySymbol }: DeviceSettings): string =>
  countryOf(country.id)?.currencyName || currencySymbol;

/** Tax invoices of Sri Lanka have numbers, a template and a name for the tax number of their own; the name stays. */
export function issueTaxInvoices({ settings, numbering }: Chosen, isOn: boolean): ChosenParts {
  const customFields = isOn ? { ...settings.customFields, taxId: 'TIN' } : settings.customFields;
  const invoiceThemeSettings = { ...settings.invoiceThemeSettings };
  const changed = { ...settings, isSriLankaTaxInvoiceEnabled: isOn, customFields, invoiceThemeSettings };
  const series = { ...numbering };
  applySriLankaInvoiceTemplate(changed);
  applySriLankaInvoiceFormat(series, changed);
  return { settings: changed, numbering: series };
}

export function chooseCurrency(settings: DeviceSettings, choice: CurrencyChoice, ownSymbol = ''): DeviceSettings {
  const { country } = settings;
  const row = countryOf(country.id);
  const currencySymbol = [row?.currencyCode, row?.currencyName, ownSymbol][choice] ?? country.textSymbol;
  return { ...settings, country: { ...country, textSymbol: currencySymbol, textSymbolFlag: choice }, currencySymbol };
}

/** The financial year that we are in when years begin in this month, 0 for January. */
export function yearBeginningIn(firstMonth: number, day = today()) {
  const { startDate, endDate } = financialYear(firstMonth, day);
  return { fyYearFromDate: stampOf(startDate), fyYearToDate: stampOf(endDate) };
}

/** New books open with the financial year, unless another of its days was chosen already. */
export function chooseFinancialYear(settings: DeviceSettings, firstMonth: number, day = today()): DeviceSettings {
  const year = yearBeginningIn(firstMonth, day);
  const { bookKeepingStartDate: opening, fyYearFromDate: before } = settings;
  const isChosen = opening !== before && opening >= year.fyYearFromDate && opening <= year.fyYearToDate;
  return { ...settings, ...year, bookKeepingStartDate: isChosen ? opening : year.fyYearFromDate };
}

/** In which month years usually begin there. */
export const usualFirstMonth = (countryId: number): number => (countryId === india ? 3 : 0);

/** Of a product that was there before, what there is of it is only counted once somebody says so. */
export const isUncounted = ({ enable, enableInvoice }: Row): boolean => !enable && !enableInvoice;

/** What changes with counting stock: whoever begins is warned before there is less than none. */
export const countStock = (isOn: boolean): Partial<DeviceSettings> =>
  isOn
    ? { inventoryEnable: true, negativeInvStockAlert: true }
    : { inventoryEnable: false, inventoryStockAlert: false, negativeInvStockAlert: false };

const [purchases, purchaseOrders] = [102, 107];

/**
 * A card of the dashboard comes and goes with the features that it is about. Nobody orders without purchases, nor
 * counts stock; when they come back before that was saved, stock is counted as in `stored`.
 */
export function switchFeature(
  settings: DeviceSettings,
  feature: number,
  isOn: boolean,
  stored = settings,
): Partial<DeviceSettings> {
  const switched = feature === purchases && !isOn ? [purchases, purchaseOrders] : [feature];
  const featureSetting = settings.featureSetting.map((row) =>
    switched.includes(row.widgetUniqueKey) ? { ...row, isShow: isOn } : row,
  );
  const dashboardWidgetSetting = settings.dashboardWidgetSetting.map((row) => {
    const isWanted = cardIsFor(row.widgetUniqueKey, { featureSetting });
    return isWanted === cardIsFor(row.widgetUniqueKey, settings)
      ? row
      : { ...row, isEnabled: isWanted, isShow: isWanted };
  });
  const { inventoryEnable, inventoryStockAlert, negativeInvStockAlert } = stored;
  const counting = isOn ? { inventoryEnable, inventoryStockAlert, negativeInvStockAlert } : countStock(false);
  return { featureSetting, dashboardWidgetSetting, ...(feature === purchases && counting) };
}

/** Overdue reminders come at a time of a weekday, kept as a moment of the present week; what is not given stays. */
export function remindAt(stored: number, { weekday, time }: { weekday?: number; time?: string }, now = new Date()) {
  const before = stored ? new Date(stored) : null;
  const [hours, minutes] = time?.split(':').map(Number) ?? [before?.getHours() ?? 10, before?.getMinutes() ?? 0];
  const day = now.getDate() - now.getDay() + (weekday ?? (before ?? now).getDay());
  return new Date(now.getFullYear(), now.getMonth(), day, hours, minutes).getTime();
}
