import type { Row } from '../../protocol/rows.ts';
import { numberText } from '../core/money/money-text.ts';
import { round2 } from '../core/money/rounding.ts';
import type { DeviceSettings } from '../core/settings/settings.ts';
import { sumOf } from './documents/amounts.ts';
import { enteredOn } from './money/transactions.ts';
import { contactFields } from './people/accounts.ts';
import { debit } from './record-types.ts';

/** Of a longer text the beginning tells which one it was. */
const longest = 80;
const begun = (text: string): string => (text.length > longest ? `${text.slice(0, longest)}…` : text || '–');

/** What a record comes to, what it is called, and what people have written on it. */
function read(row: Row, settings: DeviceSettings): string[] {
  const { clientEntity, accountOpeningBalance: opening, ledgerEntity: voucher } = row;
  const posted = voucher && round2(sumOf(enteredOn(debit, voucher), ({ amount }) => amount));
  const amounts = [row['amount'] ?? posted, row['rate'], row['purchaseRate'], opening?.openingBalance];
  const written = [
    row['nameOfAccount'] ?? row['productName'],
    row['notes'] ?? row['note'] ?? row['narration'],
    ...contactFields.map((field) => clientEntity?.[field]),
  ];
  return [
    ...amounts.map((amount) => (amount ? numberText(amount, settings, 2) : '')),
    ...written.map((text) => String(text ?? '').trim()),
  ];
}

/** The name of a record, and what is another one there than before: "INV-7 (310.00 → 200.00)". */
export function nameWithChanges(name: string, [before, now]: readonly [Row, Row], settings: DeviceSettings): string {
  const [was, is] = [read(before, settings), read(now, settings)];
  const changes = was.flatMap((text, place) => (text === is[place] ? [] : `${begun(text)} → ${begun(is[place])}`));
  return changes.length ? `${name} (${changes.join(', ')})` : name;
}
