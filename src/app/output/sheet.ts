import { decimalHexTwosComplement } from '../../../books/core/theme-colours.ts';
import type { InvoiceThemeSettings } from '../../../books/core/settings.ts';
import { markup, type Markup } from './markup.ts';
import type { PaperWords } from './paper-words.ts';
import type { ReadableBooks } from '../../../books/records/office.ts';
import { prepareDocument, type PrintedForm } from './prepared-document.ts';
import { templateOf } from './templates.ts';

/** What the preview shows, the printer prints and the PDF holds. */
export interface Sheet {
  name: string;
  /** What the name of its file begins with; whose it is, too, because two businesses may give the same numbers. */
  file: string;
  /** The class that lays it out. */
  look: 'document' | 'listing';
  /** It is printed across the page. */
  isWide?: boolean;
  /** The organisation's, as "#" and six digits. */
  colour: string | null;
  body: Markup;
}

export const themeColour = ({ isInvoiceThemeColor, color }: InvoiceThemeSettings): string =>
  isInvoiceThemeColor ? `#${decimalHexTwosComplement(color)}` : '#808080';

/** A document in the organisation's template and colour. */
export function documentSheet(form: PrintedForm, books: ReadableBooks, words: PaperWords): Sheet {
  const document = prepareDocument(form, books);
  const { bands } = templateOf(document.theme.invoiceThemeId);
  const body = bands.map(({ look, columns }) => {
    const filled = columns
      .map((blocks) => blocks.map((block) => block(document, words)).filter((part) => part))
      .filter((parts) => parts.length);
    if (!filled.length) return null;
    return markup`<section class="${look}">${filled.map((parts) => markup`<div>${parts}</div>`)}</section>`;
  });
  return {
    name: `${words.label(document.kind.title)} ${document.number}`,
    file: `${form.exportType}_${document.number}_${document.organisation.name}`,
    look: 'document',
    colour: themeColour(document.theme),
    body: markup`${body}`,
  };
}
