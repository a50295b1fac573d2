import type { Row } from '../../protocol/rows.ts';

/** What every save writes anew, whatever was changed. */
const marks = new Set([
  ...[
    'syncFlag',
    'serverUpdatedTime',
    'device_modified_on',
    'deviceModifiedOn',
    'modifiedDate',
    'editedOn',
    'overruled',
  ],
  ...['balance', 'deviceCreateDate', 'deviceCreatedDate', 'uniqueKeyLedgerEntry', 'uniqueLedgerEntry', 'pushFlag'],
  // A copy of the key, which the server does not keep.
  'uniqueKey',
  // Whose it is has been said already.
  ...['orgId', 'organizationId'],
]);

/** What can be changed of a document without a look at its money; all the rest of it counts as one. */
const besideMoney = new Set([
  ...['notes', 'note', 'narration', 'poNumber', 'poDate', 'invoiceRefNo', 'refNo', 'dueDate'],
  ...['headerInvoice', 'footerInvoice', 'header', 'footer', 'headerEstimate', 'footerEstimate'],
  ...['termsAndConditions', 'termAndCondition', 'userCustomFields', 'sriLankaInvoiceDetails', 'orderStatus'],
  // As forms name them.
  ...['reference', 'terms', 'customFields', 'supply'],
  // Of a payment: when it was made and where the money went says nothing about what it pays.
  ...['date', 'account'],
  // What is to be done with the document, whatever it has come to.
  ...['paidNow', 'useAdvances', 'unlinked', 'withoutWriteOffs', 'setOffs', 'withdrawn'],
]);

/** What says nothing, or something else, without the field that it goes with. */
const goesWith: Record<string, string> = {
  ...{ createDate: 'dueDate', dueDateFlag: 'dueDate' },
  ...{ crDrType: 'openingBalance', balanceType: 'openingBalance', openingBalanceType: 'openingBalance' },
  ...{ openingStockRate: 'openingStockQty', enableInvoice: 'openingStockQty', inventoryEnable: 'openingStockQty' },
  ...{ categoryName: 'unit', uniqueFKCategory: 'unit', isUnitEditable: 'unit' },
  // Both sides come to the same.
  receiveAccountList: 'payableAccountList',
};

/** These repeat the note of their record, and sometimes its day, which is no change of money. */
const repeating = ['ledgerEntity', 'accountOpeningBalance'];

function withRepeated(row: Row, repeated: Row): Row {
  const parts = repeating.filter((name) => isObject(row[name]));
  return { ...row, ...Object.fromEntries(parts.map((name) => [name, { ...row[name], ...repeated }])) };
}

/** Phones and earlier versions leave out what every save here fills in: 0, no text, an empty list. */
const saysNothing = (value: unknown): boolean =>
  !value || value === '[]' || value === '{}' || (Array.isArray(value) && !value.length);

/** Forms always have all their fields, and in them an empty one is no 0. */
const meaningOf = (value: unknown, isForm: boolean): string =>
  JSON.stringify(value, (name, inner) => (marks.has(name) || (!isForm && saysNothing(inner)) ? undefined : inner)) ??
  '';

const isObject = (value: unknown): value is Row => !!value && typeof value === 'object' && !Array.isArray(value);

export interface Joined {
  row: Row;
  /** Whether anything in it is from here, so that the other side has to hear of it. */
  isOurs: boolean;
  /** Whose edit had to give way, where both sides had changed the same. */
  yielded: 'ours' | 'theirs' | null;
}

/**
 * Joins two edits of one record that were both made from `base`. What only one side has changed is taken from there;
 * where both did, the later edit stands. A form is later than what is stored.
 */
export function joinEdits(base: Row | undefined, ours: Row, theirs: Row, { isForm = false } = {}): Joined {
  // What stands there may be an earlier edit of our own, made in the same moment.
  const isOursLater = isForm || Number(ours['device_modified_on']) >= Number(theirs['device_modified_on']);
  let isOurs = false;
  let yielded: Joined['yielded'] = null;

  /** Some fields that only make sense together. */
  function choose(names: readonly string[], [before, here, there]: (Row | undefined)[]): Row | undefined {
    const [was, our, their] = [before, here, there].map((row) =>
      meaningOf(
        names.map((name) => row?.[name]),
        isForm,
      ),
    );
    if (our === was || our === their) return there;
    if (their !== was) yielded = isOursLater ? 'theirs' : 'ours';
    if (yielded === 'ours' && their !== was) return there;
    isOurs = true;
    return here;
  }

  function join(versions: (Row | undefined)[], hasMoney: boolean): Row {
    const [, here, there] = versions;
    const names = Object.keys({ ...there, ...here }).filter((name) => !marks.has(name));
    const joined: Row = { ...there };
    const fieldOf = (name: string) => {
      const field = names.includes(goesWith[name]) ? goesWith[name] : name;
      return hasMoney && !besideMoney.has(field) ? 'amount' : field;
    };
    for (const [field, together] of Map.groupBy(names, fieldOf)) {
      const inner = versions.map((row) => row?.[field]);
      if (!hasMoney && inner.slice(1).every(isObject)) joined[field] = join(inner, false);
      else {
        const chosen = choose(together, versions);
        for (const name of together) joined[name] = chosen?.[name];
      }
    }
    return joined;
  }

  // The day of what can be due is a matter of days; elsewhere more than the voucher follows from it.
  const isDue = 'dueDate' in { ...ours, ...theirs };
  const repeated = ({ narration, note, createDate }: Row): Row => ({
    narration: narration ?? note ?? null,
    ...(isDue && { createDate }),
  });
  const versions = [base, ours, theirs].map((version) => version && withRepeated(version, repeated({})));
  const hasMoney = ['amount', 'ledgerEntity', 'lines'].some((name) => name in theirs);
  const row = join(versions, hasMoney);
  return { row: withRepeated(row, repeated(row)), isOurs, yielded };
}
