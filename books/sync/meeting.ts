import type { Row } from '../../protocol/rows.ts';
import type { Office } from '../records/office.ts';
import type { Exchange, Place } from './sync-exchange.ts';
import type { Moment } from './yielded.ts';

/** What two devices have done apart, and is wrong together. */
export interface Meeting {
  textKey: string;
  records: [Place, Place];
  /** What counts of the first is not when it was made, but when it came to be wrong. */
  since?: Moment;
}

export interface Earlier {
  /** As it was here before. */
  before?: Row | undefined;
  /** Where that still had to be sent, the server's record from which it was made. */
  base?: Row | undefined;
}

/** What has arrived, as it is now. */
type Arrival = Place & Earlier;

/** Looks whether what has arrived meets anything here. */
export type Finder = (arrival: Arrival, office: Office, exchange: Exchange) => Meeting[];
