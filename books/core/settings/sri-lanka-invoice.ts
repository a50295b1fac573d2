import { dayOf } from '../days/days.ts';
import { readJson } from '../json-text.ts';
import {
  defaultNumbering,
  fetchLastinStringumber,
  documentNumber,
  sriLankaPrefix,
  type FormatNameSettings,
} from './numbering.ts';
import type { DeviceSettings } from './settings.ts';

/** The country's id in the country table, and the invoice template's in the theme settings. */
export const SRI_LANKA_COUNTRY_ID = 178;
export const SRI_LANKA_TEMPLATE_ID = 9;
export const DEFAULT_INVOICE_THEME_ID = 1;

type Switch = Pick<DeviceSettings, 'isSriLankaTaxInvoiceEnabled'>;

export const isSriLankaTaxInvoiceActive = (settings: Switch | null | undefined): boolean =>
  !!settings?.isSriLankaTaxInvoiceEnabled;

/** The prefix, if tax invoices may carry it. */
export const resolveSriLankaInvoicePrefix = (prefix: string): string =>
  prefix.trim() === sriLankaPrefix ? sriLankaPrefix : '';

/** Any document number as a tax invoice would carry it. */
export const normalizeSriLankaInvoiceNumber = (number: string): string =>
  documentNumber(sriLankaPrefix, fetchLastinStringumber(number));

/** The labels that this template prints as the organisation names them. */
export const sriLankaSupportedFieldKeys: readonly string[] = [
  ...['estimate', 'salesOrder', 'purchaseRecord', 'purchaseOrder', 'bankingDetails', 'otherDetails'],
  ...['thankYouMessage', 'receipt', 'invoiceRefNo', 'purchaseRefNo', 'termsCondition'],
];

/** Brings the sale series in line with the switch; true when that changed it. */
export function applySriLankaInvoiceFormat(numbering: FormatNameSettings, settings: Switch): boolean {
  const active = isSriLankaTaxInvoiceActive(settings);
  if (active === (numbering['saleFormatName'] === sriLankaPrefix)) return false;
  if (active) numbering['saleFormatNameBefore'] = numbering['saleFormatName'];
  numbering['saleFormatName'] = active
    ? sriLankaPrefix
    : (numbering['saleFormatNameBefore'] ?? defaultNumbering()['saleFormatName']);
  return true;
}

/** Brings the invoice template in line with the switch. */
export function applySriLankaInvoiceTemplate(settings: Switch & Pick<DeviceSettings, 'invoiceThemeSettings'>): void {
  const theme = settings.invoiceThemeSettings;
  if (isSriLankaTaxInvoiceActive(settings)) theme.invoiceThemeId = SRI_LANKA_TEMPLATE_ID;
  else if (theme.invoiceThemeId === SRI_LANKA_TEMPLATE_ID) theme.invoiceThemeId = DEFAULT_INVOICE_THEME_ID;
}

/** What a sale's tax invoice says besides, from the sale's own text; empty where nothing was entered. */
export function parseSriLankaInvoiceDetails(details: unknown): { dateOfSupply: string; additionalInfo: string } {
  const { dateOfSupply, additionalInfo } = readJson<Record<string, string>>(details) ?? {};
  const day = Number(dateOfSupply) > 0 ? dayOf(Number(dateOfSupply)) : dateOfSupply;
  return {
    dateOfSupply: /^\d{4}-\d{2}-\d{2}$/.test(day) ? day : '',
    additionalInfo: additionalInfo || '',
  };
}
