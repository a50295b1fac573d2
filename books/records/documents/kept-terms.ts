import { generateUUID } from '../../core/keys.ts';
import { changed, type Office } from '../office.ts';
import type { TermsCondition } from '../record-types.ts';

/** Terms and conditions to choose from; without a key they are new. */
export interface TermsForm {
  key?: string;
  text: string;
  /** Every new document begins with them. */
  isDefault: boolean;
}

export const termsFormOf = (terms: TermsCondition): Required<TermsForm> => ({
  key: terms.uniqueKeyTermsAndCondition,
  text: terms.termsAndCondition,
  isDefault: Boolean(terms.defaultTerms),
});

export function termsRecord({ key, text, isDefault }: TermsForm, office: Office): TermsCondition {
  const written = { termsAndCondition: text.trim(), defaultTerms: isDefault };
  const stored = office.row('termsCondition', key);
  if (stored) return changed(stored, written);
  return {
    ...written,
    uniqueKeyTermsAndCondition: generateUUID('TermsAndCondition'),
    serverUpdatedTime: 0,
    deviceCreatedDate: Date.now(),
    createdDate: 0,
    orgId: office.orgId,
    syncFlag: 1,
  };
}
