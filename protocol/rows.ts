/** A record, whatever its kind, as it is stored and sent. */
export interface Row {
  orgId?: number | string;
  syncFlag?: number;
  serverUpdatedTime?: number;
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- records are open: each kind's own type says what is in it
  [field: string]: any;
}

/** Made or changed on this device, and the server does not know it yet. */
export const isUnsent = (row: Row): boolean => row.syncFlag === 1 || row.syncFlag === 2;

/** A record without what devices note on it of each other's edits. */
export const withoutNotes = ({ editedOn, edits, yieldedOn, deletedOn, made, takenOff, ...record }: Row): Row => record;

/** Records to save, by list name: `{ saleList: [...], paymentList: [...] }`. */
export type RecordLists = Readonly<Record<string, readonly Row[] | undefined>>;
/** Keys to delete, by list name: `{ saleIdList: [...] }`. */
export type KeyLists = Readonly<Record<string, readonly string[] | undefined>>;
