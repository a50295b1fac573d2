import type { NotSaved } from '../../../protocol/books.ts';
import { generateUUID } from '../../core/keys.ts';
import { round2 } from '../../core/money/rounding.ts';
import { sumOf } from '../documents/amounts.ts';
import type { Office } from '../office.ts';
import { credit, debit, opposite, type Side, type Voucher, type VoucherLine } from '../record-types.ts';

/** A record that must not be stored; the message is the text's translation key, `of` what the text names. */
export class Refused extends Error {
  readonly of: NotSaved['of'];

  constructor(key: string, of?: NotSaved['of']) {
    super(key);
    this.of = of;
  }
}

export interface Entry {
  account: string | null | undefined;
  side: Side;
  /** A negative amount stands on the other side, unless other devices write it as it is. */
  amount: number;
  keepsSign?: true;
}

const sideTotal = (lines: readonly Pick<VoucherLine, 'drCrType' | 'amount'>[], side: Side) =>
  round2(sumOf(lines, (line) => (line.drCrType === side ? line.amount : 0)));

/** Both sides equal to the cent. A voucher without two lines says nothing and is no voucher. */
export const checkIsValidLedger = (lines: readonly Pick<VoucherLine, 'drCrType' | 'amount'>[] = []): boolean =>
  lines.length > 1 && sideTotal(lines, debit) === sideTotal(lines, credit);

/**
 * Nothing new is posted on an account that was deleted since its form was opened. A record that stands on one already
 * may stay.
 */
export function standOn(entries: readonly Pick<Entry, 'account'>[], office: Office, stored?: Voucher): void {
  const known = stored?.ledgerDetailList.map((line) => line.uniqueKeyAccount) ?? [];
  const gone = entries.find(({ account }) => account && !office.account(account) && !known.includes(account));
  if (!gone) return;
  const name = office.record('deleteRecord', gone.account)?.['record']?.nameOfAccount;
  throw name ? new Refused('ACCOUNT_NAMED_IS_GONE', { name }) : new Refused('ACCOUNT_IS_GONE');
}

/**
 * The double entry of a record. A record that is saved again keeps its voucher's key. What does
 * not balance, or names no account, is refused: it can never be stored.
 */
export function voucher(
  record: Pick<Voucher, 'ledgerType' | 'transactionNo' | 'createDate' | 'narration' | 'orgId' | 'pushFlag'>,
  entries: readonly Entry[],
  stored?: Voucher,
  prefix = 'LedgerEntity',
): Voucher {
  const uniqueKeyLedger = stored?.uniqueKeyLedger ?? generateUUID(prefix);
  const now = Date.now();
  const ledgerDetailList = entries.map(({ account, side, amount, keepsSign }) => ({
    longledgerEntryId: 0,
    amount: keepsSign ? round2(amount) : Math.abs(round2(amount)),
    drCrType: amount < 0 && !keepsSign ? opposite(side) : side,
    uniqueKeyAccount: account ?? '',
    uniqueKeyLedgerEntry: generateUUID('LeaderEntryEntity'),
    uniqueKeyFKLedger: uniqueKeyLedger,
    orgId: record.orgId,
    enable: 0,
  }));
  if (!checkIsValidLedger(ledgerDetailList) || ledgerDetailList.some((line) => !line.uniqueKeyAccount)) {
    throw new Refused('INVALID_LEDGER');
  }
  return {
    ledgerId: 0,
    ...stored,
    ...record,
    uniqueKeyLedger,
    ledgerDetailList,
    enable: 0,
    deviceCreateDate: stored?.deviceCreateDate ?? now,
    modifiedDate: now,
    serverUpdatedTime: 0,
  } as Voucher;
}
