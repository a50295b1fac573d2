import { inject } from '@angular/core';
import { TranslocoService } from '@jsverse/transloco';
import { moneyTypes, ownedTypes, owedTypes, parties } from '../../../../books/core/accounts/account-types.ts';

/** What an opening balance in debit says about an account, and what one in credit does. */
function sidesOf(type: number): readonly [inDebit: string, inCredit: string] {
  if (parties.includes(type)) return ['OWES_US', 'WE_OWE'];
  if (owedTypes.includes(type)) return ['WE_GET_BACK', 'WE_OWE'];
  // Who has drawn too much owes it to the bank.
  if (moneyTypes.includes(type)) return ['WE_HAVE', 'WE_OWE'];
  return ownedTypes.includes(type) ? ['WE_HAVE', 'LOST_IN_WORTH'] : ['WENT_OUT', 'CAME_IN'];
}

/** The same in words; "Dr" and "Cr" stay beside them for who knows them, but of people, where nobody looks for them. */
export function openingSides(): (type: number) => readonly [inDebit: string, inCredit: string] {
  const texts = inject(TranslocoService);
  const say = (key: string) => texts.translate<string>(key).trim();
  return (type) => {
    const [inDebit, inCredit] = sidesOf(type).map(say);
    return parties.includes(type) ? [inDebit, inCredit] : [`${inDebit} (${say('DR')})`, `${inCredit} (${say('CR')})`];
  };
}
