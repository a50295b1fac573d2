import type { Dossier, DossierQuestion } from '../../../../protocol/books.ts';

/** A document in a list, by its key and its party's account. */
export interface SettledDocument {
  key: string;
  number: string;
  party: string;
  partyName: string;
  isReturn?: boolean;
}

/** What is known when a dialog opens, so that nothing changes under the first key that is pressed. */
export interface SettlingQuestion {
  document: SettledDocument;
  first: Dossier;
}

/** What has to be known to settle a document, which may be a return. */
export const aroundDocument = ({ key, party }: SettledDocument): DossierQuestion => ({
  records: [
    ['saleReturn', key],
    ['purchaseReturn', key],
  ],
  party,
  withOpen: true,
});
