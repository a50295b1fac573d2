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
]);

/** What can be changed of a document without a look at its money; all the rest of it counts as one. */
const besideMoney = new Set([
  ...['notes', 'note', 'narration', 'poNumber', 'poDate', 'invoiceRefNo', 'refNo', 'dueDate', 'dueDateFlag'],
  ...['headerInvoice', 'footerInvoice', 'header', 'footer', 'headerEstimate', 'footerEstimate'],
  ...['termsAndConditions', 'termAndCondition', 'userCustomFields', 'sriLankaInvoiceDetails', 'orderStatus'],
]);

const meaningOf = (value: unknown): string =>
  JSON.stringify(value, (name, inner) => (marks.has(name) ? undefined : inner)) ?? '';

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
 * where both did, the later edit stands.
 */
export function joinEdits(base: Row | undefined, ours: Row, theirs: Row): Joined {
  // What stands there may be an earlier edit of our own, made in the same moment.
  const isOursLater = Number(ours['device_modified_on']) >= Number(theirs['device_modified_on']);
  let isOurs = false;
  let yielded: Joined['yielded'] = null;

  /** Some fields that only make sense together. */
  function choose(names: readonly string[], [before, here, there]: (Row | undefined)[]): Row | undefined {
    const [was, our, their] = [before, here, there].map((row) => meaningOf(names.map((name) => row?.[name])));
    if (our === was || our === their) return there;
    if (their !== was) yielded = isOursLater ? 'theirs' : 'ours';
    if (yielded === 'ours' && their !== was) return there;
    isOurs = true;
    return here;
  }

  function join(versions: (Row | undefined)[], hasMoney: boolean): Row {
    const [before, here, there] = versions;
    const names = Object.keys({ ...there, ...here }).filter((name) => !marks.has(name));
    const joined: Row = { ...there };
    const take = (some: readonly string[]) => {
      const chosen = choose(some, versions);
      for (const name of some) joined[name] = chosen?.[name];
    };
    const together = hasMoney ? names.filter((name) => !besideMoney.has(name)) : [];
    take(together);
    for (const name of names) {
      if (together.includes(name)) continue;
      const inner = [before?.[name], here?.[name], there?.[name]];
      if (!hasMoney && inner.slice(1).every(isObject)) joined[name] = join(inner, false);
      else take([name]);
    }
    return joined;
  }

  const row = join([base, ours, theirs], 'amount' in theirs || 'ledgerEntity' in theirs);
  return { row, isOurs, yielded };
}
