import { parseSriLankaInvoiceDetails } from '../../../books/core/settings/sri-lanka-invoice.ts';
import { customFieldsOf } from '../../../books/records/documents/document-form.ts';
import { Office, type ReadableBooks } from '../../../books/records/office.ts';
import { pictureIn } from '../../../books/records/people/profile-pictures.ts';
import { readTerms } from '../../../books/records/documents/terms.ts';
import type { Row } from '../../../protocol/rows.ts';
import { documentFigures } from './document-figures.ts';
import type { Markup } from './markup.ts';
import { paperKinds } from './paper-kinds.ts';
import type { PaperWords } from './paper-words.ts';
import { payPalMeAddress } from './paypal-me.ts';
import { getDefaultClientInfo } from './sample-document.ts';
import { prepareEcommClientData, type PrintedForm, type PrintedParty } from './printed-form.ts';

export type PreparedDocument = ReturnType<typeof prepareDocument>;

function partyOf(form: PrintedForm, office: Office, books: ReadableBooks): PrintedParty | null {
  if (form.requestFrom === 'SETTINGS') return getDefaultClientInfo();
  if (form.exportType === 'ONLINE_STORE') {
    return prepareEcommClientData(books.rows('ecommSaleOrder'), form.uniqueKey);
  }
  const key = form.uniqueKeyFKClient;
  return office.rows('account').find((account) => account.uniqueKeyFKOtherTable === key)?.clientEntity ?? null;
}

/** What stands on every paper of the organisation, whatever it says. */
export function letterheadOf(books: ReadableBooks, logo: 'logo' | 'osLogo' = 'logo') {
  const organisation: Row = books.singleton('organization') ?? {};
  return {
    organisation: {
      name: (organisation.org_name ?? '') as string,
      address: (organisation.org_address_1 ?? '') as string,
      phone: (organisation.org_phone_no ?? '') as string,
      email: (organisation.display_email ?? '') as string,
      website: (organisation.website_link ?? '') as string,
      businessId: (organisation.business_id ?? '') as string,
      contactPerson: (organisation.contact_person_name ?? '') as string,
    },
    logo: pictureIn(books, logo),
    signature: pictureIn(books, 'signature'),
    theme: new Office(books).settings.invoiceThemeSettings,
  };
}
/** What is drawn from it: the blocks of all papers know nothing else. */
type Letterhead = ReturnType<typeof letterheadOf>;
export type LetterheadBlock = (head: Letterhead, words: PaperWords) => Markup | null;

/** All that a template needs to know of a document: read, reckoned and named once. */
export function prepareDocument(form: PrintedForm, books: ReadableBooks) {
  const kind = paperKinds[form.exportType];
  const office = new Office(books);
  const { bankingDetails } = office.settings;
  const tellsBank =
    form.exportType === 'INVOICE' || (form.exportType === 'ESTIMATE' && bankingDetails.displayInEstimate);
  const figures = documentFigures(form, kind, office);
  return {
    ...figures,
    kind,
    isSample: form.requestFrom === 'SETTINGS',
    number: String(form.transactionNo ?? ''),
    date: form.createDate as number,
    dueDate: (form.dueDate || null) as number | null,
    reference: (form.invoiceRefNo || '') as string,
    poNumber: (form.poNumber || '') as string,
    poDate: (form.poDate || null) as number | null,
    /** What a sale at the till has nobody to write down. */
    supply: parseSriLankaInvoiceDetails(form.isFromPOSMode ? null : form.sriLankaInvoiceDetails),
    header: (form.headerInvoice || '') as string,
    footer: (form.footerInvoice || '') as string,
    terms: kind.isStoreOrder ? [] : readTerms(form.termsAndConditions),
    fields: [...customFieldsOf(form.invoiceCustomFields), ...customFieldsOf(form.userCustomFields)],
    ...letterheadOf(books, kind.isStoreOrder ? 'osLogo' : 'logo'),
    party: partyOf(form, office, books),
    /** The account that paid at once, where nobody else is named. */
    paidFrom: office.account(form.paidFrom)?.nameOfAccount ?? '',
    bankDetails: tellsBank ? bankingDetails : null,
    payPalMe: form.exportType === 'INVOICE' ? payPalMeAddress(office.settings, figures.settling!.left) : '',
  };
}
