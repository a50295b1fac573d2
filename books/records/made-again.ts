import { entityOfStore } from '../../protocol/entities.ts';
import type { Row } from '../../protocol/rows.ts';
import { generateUUID } from '../core/keys.ts';
import { round2 } from '../core/money/rounding.ts';
import type { DocumentForm } from './documents/document-form.ts';
import { documentKind, documentNames, type DocumentKindName } from './documents/document-kinds.ts';
import { signed } from './money/balances.ts';
import type { ClientPaymentForm } from './money/client-payments.ts';
import { openItems, takenBy } from './money/open-items.ts';
import { Refused } from './money/voucher.ts';
import type { Office } from './office.ts';
import type { AccountForm } from './people/accounts.ts';
import { credit, debit } from './record-types.ts';
import type { ProductForm } from './stock/product-records.ts';
import { quantity } from './stock/stock-steps.ts';

/**
 * Forms whose record was deleted while somebody wrote in them, as they make another one: other devices know the old key as
 * deleted, and its number may be somebody else's by now.
 */
type MakeAgain = (form: never, office: Office, opened: never) => object;

const numbered = (prefix: string) => (form: object) => ({ ...form, key: generateUUID(prefix), number: null });

/** Somebody may have made another invoice of the same estimate since. */
function checkEstimate({ estimate }: DocumentForm, office: Office): void {
  if (!estimate) return;
  // Phones tell only in the estimate which invoice they have made of it.
  const first = office.record('sale', office.record('estimate', estimate)?.['uniqueFKSales']);
  const made = first ?? office.recordsNaming('sale', estimate)[0];
  const number = made?.[documentKind('sale').names.number];
  if (made) throw new Refused('ESTIMATE_INVOICED_BEFORE', { number });
}

/** Its order waits again for what it had delivered, unless that is gone as well. */
function documentAgain(name: DocumentKindName): MakeAgain {
  const { prefix, line: ownLine, madeFrom } = documentKind(name);
  const { store, names, line } = documentKind(madeFrom?.order ?? name);
  const linesIn = (order: Row | undefined): unknown[] => (order?.[names.lines] ?? []).map((row: Row) => row[line.key]);
  return (form: DocumentForm, office: Office) => {
    checkEstimate(form, office);
    const { books } = office;
    const delivered = new Set<unknown>(form.lines.flatMap(({ orderLine }) => orderLine ?? []));
    const isDelivered = (order: Row) => linesIn(order).some((key) => delivered.has(key));
    const order = delivered.size ? books.rows(store).find(isDelivered) : undefined;
    const ordered = linesIn(order);
    const lines = form.lines.map((row) => ({
      ...row,
      key: generateUUID(ownLine.prefix),
      orderLine: ordered.includes(row.orderLine) ? row.orderLine : undefined,
      awaited: row.qty,
    }));
    return { ...numbered(prefix)(form), lines, order: order?.[entityOfStore(store)!.key] };
  };
}

/** Somebody may have entered the same money again since: what is paid by now it does not pay once more. */
function paymentAgain(form: ClientPaymentForm, office: Office): object {
  const party = office.account(form.party);
  const wished = new Map(form.settles?.map(({ record, amount }) => [record, amount]));
  const taken = party ? takenBy(openItems(party, form.side, office), form.amount, wished) : wished;
  const settles = form.settles && [...taken].map(([record, amount]) => ({ record, amount }));
  return { ...numbered('PaymentEntity')(form), settles };
}

const openingOf = ({ openingBalance, balanceType: side }: AccountForm): number =>
  signed({ amount: round2(openingBalance), side });

/** What there was when the books began counts with the account that has taken this one in, but for what is new here. */
function accountAgain(form: AccountForm, _office: Office, opened: AccountForm): AccountForm {
  const since = round2(openingOf(form) - openingOf(opened));
  const balanceType = since ? (since < 0 ? credit : debit) : form.balanceType;
  return { ...form, key: undefined, openingBalance: Math.abs(since) || null, balanceType };
}

function productAgain(form: ProductForm, _office: Office, opened: ProductForm): ProductForm {
  const openingStockQty = quantity((form.openingStockQty ?? 0) - (opened.openingStockQty ?? 0));
  return { ...form, uniqueKeyProduct: undefined, openingStockQty };
}

/** Where people have written more than a name; the window asks them (`saveWritten`). */
export const madeAgain: Partial<Record<string, MakeAgain>> = {
  ...Object.fromEntries(documentNames.map((name) => [name, documentAgain(name)])),
  payment: paymentAgain,
  capital: numbered('CapitalTransactionEntity'),
  income: numbered('OtherIncomeEntity'),
  transfer: numbered('BankCashTransferEntity'),
  journal: numbered('JournalEntity'),
  inputCredit: numbered('TaxTransaction'),
  taxPayment: numbered('TaxTransaction'),
  account: accountAgain,
  product: productAgain,
};
