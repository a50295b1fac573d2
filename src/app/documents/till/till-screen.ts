import { documentEditors } from '../../../../books/records/documents/document-editors.ts';
import { paidWith } from '../../../../books/records/documents/document-payments.ts';
import { tillAddress } from '../../forms/services/till-mode.ts';
import type { DocumentScreen } from '../document-screen.ts';
import { saleScreen } from '../sale/sale-screen.ts';

/** Whoever buys without a name. */
export const walkInCustomer = 'AC_WLK_CST';

/** A sale over the counter: the same document, for whoever stands there. */
export const tillScreen: DocumentScreen = {
  ...saleScreen,
  title: 'Till',
  begin: (form, office) => ({
    ...form,
    party: form.party ?? office.systemAccount(walkInCustomer) ?? null,
    isFromPOSMode: true,
    // Whoever corrects a sale corrects what was paid for it, too.
    paidNow: paidWith(form.key, office),
  }),
  places: { ...saleScreen.places, new: tillAddress, edit: documentEditors.sale.till },
};
