/** What else changes when someone chooses a country, a currency or a financial year. Each answers new settings. */
import { countryOf, formatsOf, hasPayPalMe, india, otherCountry, type Country } from './countries.ts';
import { stampOf, today } from './days.ts';
import { financialYear } from './periods.ts';
import { defaultDeviceSettings, type DeviceSettings } from './settings.ts';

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

export function chooseCurrency(settings: DeviceSettings, choice: CurrencyChoice, ownSymbol = ''): DeviceSettings {
  const { country } = settings;
  const row = countryOf(country.id);
  const currencySymbol = [row?.currencyCode, row?.currencyName, ownSymbol][choice] ?? country.textSymbol;
  return { ...settings, country: { ...country, textSymbol: currencySymbol, textSymbolFlag: choice }, currencySymbol };
}

/** The financial year that we are in when years begin in this month (0 for January); the books open with it. */
export function chooseFinancialYear(settings: DeviceSettings, firstMonth: number, day = today()): DeviceSettings {
  const { startDate, endDate } = financialYear(firstMonth, day);
  const fyYearFromDate = stampOf(startDate);
  return { ...settings, fyYearFromDate, fyYearToDate: stampOf(endDate), bookKeepingStartDate: fyYearFromDate };
}

/** In which month years usually begin there. */
export const usualFirstMonth = (countryId: number): number => (countryId === india ? 3 : 0);

/** What changes with counting stock: whoever begins is warned before there is less than none. */
export const countStock = (isOn: boolean): Partial<DeviceSettings> =>
  isOn
    ? { inventoryEnable: true, negativeInvStockAlert: true }
    : { inventoryEnable: false, inventoryStockAlert: false, negativeInvStockAlert: false };
