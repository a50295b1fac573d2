/**
 * What an organisation has chosen for itself: `deviceSettings` for everything, `webSettings` for
 * printing. Both are stored as JSON texts in its row of the store `setting`.
 */
import { dayOfMoment, stampOf, unknownBeginning } from '../days/days.ts';
import { isJsonString } from '../json-text.ts';
import { financialYear } from '../days/years.ts';

export interface WidgetSetting {
  widgetUniqueKey: number;
  /** The place in the list, from 1. */
  widgetSequence: number;
  isEnabled: boolean;
  isShow: boolean;
}

const allShown = (keys: number[]): WidgetSetting[] =>
  keys.map((widgetUniqueKey, place) => ({ isEnabled: true, isShow: true, widgetSequence: place + 1, widgetUniqueKey }));

export type InvoiceThemeSettings = ReturnType<typeof defaultInvoiceThemeSettings>;

export const defaultInvoiceThemeSettings = () => ({
  /** 0 counts in millions, 1 in lakhs. */
  amountWordFormat: 1,
  /** A signed 32-bit ARGB value, or plain RGB once the user has picked a colour. */
  color: -11237398,
  currencyLargeUnit: '',
  currencySmallerUnit: '',
  invoiceThemeId: 1,
  isInvoiceThemeColor: true,
  isReportPrintInColor: false,
  isShowAmountInWord: false,
  isShowPdfInBuiltViewer: true,
  isThermalPrinter: false,
  paperSize: 0,
  paperSizeInvoice: 'ISO_A4',
  paperSizeReport: 'ISO_A4',
  useBuildInViewer: false,
});

export type DeviceSettings = ReturnType<typeof defaultDeviceSettings> & {
  /** Sale invoices are numbered and printed as Sri Lanka's tax invoices. */
  isSriLankaTaxInvoiceEnabled?: boolean;
  /** Where discounts of purchases stand; without a choice of their own it is where those of sales do. */
  purchaseDiscountTypeSetting?: number;
};

type DiscountPlaces = Pick<DeviceSettings, 'discountTypeSetting' | 'purchaseDiscountTypeSetting'>;

/** Where the discounts of a new document stand. */
export const discountPlace = (settings: DiscountPlaces, isPurchase: boolean): number =>
  (isPurchase ? settings.purchaseDiscountTypeSetting : undefined) ?? settings.discountTypeSetting;

/** What is chosen while selling changes nothing for purchases, nor the other way round. */
export const withDiscountPlace = (settings: DiscountPlaces, isPurchase: boolean, place: number): DiscountPlaces => ({
  discountTypeSetting: isPurchase ? settings.discountTypeSetting : place,
  purchaseDiscountTypeSetting: isPurchase ? place : discountPlace(settings, true),
});

/** A new organisation's settings; its books open with the year in which the account was made. */
export function defaultDeviceSettings(createdTime: number) {
  const { startDate, endDate } = financialYear(0, dayOfMoment(createdTime));
  return {
    amountRoundOff: 2,
    bankingDetails: {
      addPayPalMe: false,
      bankingDetails: '',
      displayInEstimate: false,
      myPayPalMeName: '',
      otherDetails: '',
      payableTo: '',
    },
    /** No document may be dated before this day. */
    bookKeepingStartDate: stampOf(startDate),
    country: { countryName: 'United States', currencyCode: 'USD', id: 1, textSymbol: '$', textSymbolFlag: 1 },
    /** The place in the setting options "currencyFormat". */
    currencyFormat: 0,
    currencySymbol: '$',
    /** The organisation's own words for printed labels; an empty text means the usual label. */
    customFields: {
      amount: '',
      balance: '',
      bankingDetails: '',
      billTo: '',
      discount: '',
      dueDate: '',
      estimate: '',
      grandTotal: '',
      invoice: '',
      invoiceRefNo: '',
      otherDetails: '',
      paid: '',
      payableTo: '',
      productCode: '',
      productService: '',
      purchaseFrom: '',
      purchaseOrder: '',
      purchaseRecord: '',
      purchaseRefNo: '',
      quantity: '',
      rate: '',
      receipt: '',
      salesOrder: '',
      shipTo: '',
      signature: '',
      taxId: '',
      termsCondition: '',
      thankYouMessage: '',
    },
    dashBoardRoundOff: 0,
    dashboardWidgetSetting: allShown([1, 2, 3, 4, 5, 6, 7, 8, 9]),
    /** 0 day before month, 1 month before day. */
    dateFormat: 0,
    defaultOverdueTimePeriod: 'No default overdue period',
    /** 0 on the whole document, 1 on each line. */
    discountTypeSetting: 0,
    featureSetting: allShown([101, 102, 108, 106, 107, 105, 109, 110, 103]),
    /** The sections that documents show, in the forms and on paper. */
    fieldVisibility: {
      ShowPoNumberDate: true,
      showAddRefNo: true,
      showHeaderFooter: true,
      showImages: true,
      showTermsCondition: true,
      showOtherCharge: true,
      showCustomField: true,
      showNotes: true,
    },
    fyYearFromDate: stampOf(startDate),
    fyYearToDate: stampOf(endDate),
    inventoryEnable: false,
    inventoryStockAlert: false,
    /** 0 first in, first out; 1 average cost. */
    inventoryValuationMethod: 0,
    /** 1 payments are linked to the documents that they settle, 0 they count for the party as a whole. */
    invoicePaymentTracking: 1,
    invoiceThemeSettings: defaultInvoiceThemeSettings(),
    isBarcodeScannerEnable: false,
    isDisplayPrinterDefaultPopup: false,
    isInvoicePrintInColor: false,
    isReminderForOverdue: false,
    isReportPrintInColor: false,
    isShowUnsavedMessage: true,
    negativeInvStockAlert: false,
    numberFormat: '',
    /** Overdue reminders come 0 daily, 1 weekly, */
    optionDailyWeekly: 0,
    /** at this time of this weekday; 0 when none was chosen. */
    optionDateTime: 0,
    pageSizeNew: 'ISO_A4',
    paperSizeInvoice: 'ISO_A4',
    paperSizeReport: 'ISO_A4',
    percentRoundOff: 2,
    printSetting: 0,
    quantityRoundOff: 2,
    rateRoundOff: 2,
    selectedLanguageCode: 1,
    showDashboardDataBy: 1,
    thermalPrinterType: 2,
    /** The names of the extra fields of documents and of their lines. */
    userCustomFields: [] as string[],
    listItemCustomField: [] as string[],
    enableOnlineStore: false,
    storeName: '',
  };
}

const receiptSection = (label: string) => ({ fontType: 1, isChecked: false, label, printerType: 2, type: 0 });

export type ThermalPrinterSettings = ReturnType<typeof thermalPrinterDefaultSettings>;

/** Titles, sections and fonts of receipts on narrow paper. */
export const thermalPrinterDefaultSettings = () => ({
  invoiceTitleName: '',
  estimateTitleName: '',
  saleOrderTitleName: '',
  saleReturnTitleName: '',
  purchaseRecordTitleName: '',
  purchaseOrderTitleName: '',
  purchaseReturnTitleName: '',
  onlineStoreSaleOrderTitleName: '',
  isShowCompanyLogo: true,
  isShowCompanyAddress: true,
  isShowCompanyPhoneNumber: true,
  isShowCompanyEmail: false,
  isShowCompanyGSTIN: true,
  isShowCompanyWebsite: true,
  isShowClientOrganisationName: true,
  isShowClientName: true,
  isShowClientAddress: true,
  isShowClientPhoneNumber: true,
  isShowClientEmail: true,
  isShowClientGSTIN: false,
  isShowTaxOnItemInclusive: false,
  isShowBifurcationOfTax: false,
  isShowTermsAndCondition: false,
  isShowBankingDetails: false,
  isShowCompanySignature: false,
  mEntityToDisplayHashMap: {
    ORGANISATION_KEY: receiptSection('Organization Details'),
    TAX_KEY: receiptSection('Tax Calculated As'),
    LINE_ITEMS_KEY: receiptSection('Product Line Items'),
    CLIENT_DETAILS_KEY: receiptSection('Customer/Supplier Details'),
    ADDITIONAL_INFO_KEY: receiptSection('Additional Info'),
  },
});

export type WebSettings = ReturnType<typeof defaultWebSettings>;

export const defaultWebSettings = () => ({
  /** 0 ask each time, 1 ordinary printer, 2 receipts of 58 mm, 3 receipts of 80 mm. */
  printSetting: 0,
  /** 2 for 58 mm, 3 for 80 mm. */
  thermalPrinterType: 2,
  printerSettingEntity: thermalPrinterDefaultSettings(),
  invoiceThemeSettings: defaultInvoiceThemeSettings(),
});

const isEmpty = (value: unknown): boolean =>
  value === null || value === undefined || value === '' || (typeof value === 'object' && !Object.keys(value).length);

/** Whether a stored text can be read. Defaults in the place of a damaged one would soon be saved over it. */
export const isReadable = (stored: unknown): boolean =>
  isEmpty(stored) || typeof stored !== 'string' || isJsonString(stored);

/** Settings lie in their rows as such texts. */
export const isWhole = ([name, value]: [string, unknown]): boolean => !name.endsWith('Settings') || isReadable(value);
export const isDamaged = (row: object | undefined): boolean => !Object.entries(row ?? {}).every(isWhole);

/**
 * Every field gets the kind of its default: an object, a flag or a number may have been stored
 * as JSON text, but text stays text, however many digits it is made of. An empty field takes
 * its default; what lies inside the fields is the organisation's own.
 */
function readSettings<T extends object>(stored: unknown, defaults: T): T {
  if (isEmpty(stored)) return defaults;
  if (!isReadable(stored)) throw new Error('The stored settings cannot be read.');
  const settings = { ...(typeof stored === 'string' ? JSON.parse(stored) : stored) };
  for (const [field, usual] of Object.entries(defaults)) {
    const value = settings[field];
    if (typeof value === 'string' && typeof usual !== 'string' && isJsonString(value)) {
      settings[field] = JSON.parse(value);
    }
    if (isEmpty(settings[field])) settings[field] = usual;
  }
  return settings;
}

export function readDeviceSettings(stored: unknown): DeviceSettings {
  const usual = defaultDeviceSettings(Date.now());
  // Who has settings has begun already: where they don't say when, nothing is too early for the books.
  const begun = isEmpty(stored) ? usual : { ...usual, bookKeepingStartDate: stampOf(unknownBeginning) };
  const settings = readSettings<DeviceSettings>(stored, begun);
  return { ...settings, invoicePaymentTracking: Number(settings.invoicePaymentTracking) };
}

export function readWebSettings(stored: unknown): WebSettings {
  const settings = readSettings(stored, defaultWebSettings());
  return { ...settings, thermalPrinterType: settings.thermalPrinterType || 2 };
}
