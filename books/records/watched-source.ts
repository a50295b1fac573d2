import type { StoreName } from '../../protocol/entities.ts';
import type { DeviceSettings } from '../core/settings/settings.ts';
import { orderNames } from './documents/document-kinds.ts';
import { worths } from './facts.ts';
import type { Office } from './office.ts';
import type { Source } from './source.ts';
import { anything } from './touched.ts';

/**
 * The same source; `read` hears of what: the names of stores, the keys of accounts whose entries were wanted, or
 * `anything` where all books were summed up.
 */
export function watched(source: Source, read: (what: string) => void): Source {
  const telling =
    <Asked extends unknown[], Answer>(work: (...asked: Asked) => Answer, ...what: string[]) =>
    (...asked: Asked): Answer => {
      what.forEach(read);
      return work(...asked);
    };
  return {
    get office(): Office {
      read('setting');
      read('account');
      return source.office;
    },
    get firstDay() {
      return source.firstDay;
    },
    get lastDay() {
      read(anything);
      return source.lastDay;
    },
    get stockHistory() {
      read(anything);
      return source.stockHistory;
    },
    records: (store) => telling(source.records.bind(source), store)(store),
    parts: (store) => telling(source.parts.bind(source), store)(store),
    record: (store, key) => telling(source.record.bind(source), store)(store, key),
    keyAt: (store, number) => telling(source.keyAt, store)(store, number),
    accountAt: source.accountAt,
    // What becomes of either end of a link is felt at the other one.
    restOf: telling(source.restOf, 'paymentLink', ...(Object.keys(worths) as StoreName[])),
    naming: (key, store) => telling(source.naming, store)(key, store),
    isNamed: (key, store) => telling(source.isNamed, store)(key, store),
    moved: (account) => telling(source.moved, account)(account),
    postedOn: (account, ...more) => telling(source.postedOn, account)(account, ...more),
    countPosted: (account, ...more) => telling(source.countPosted, account)(account, ...more),
    movedBetween: telling(source.movedBetween.bind(source), anything),
    postedBetween: (accounts, ...more) => telling(source.postedBetween, ...accounts)(accounts, ...more),
    tradedBetween: telling(source.tradedBetween, anything),
    turnoverBetween: telling(source.turnoverBetween, anything),
    dealtBetween: telling(source.dealtBetween, anything),
    newest: (stores, ...more) => telling(source.newest, ...stores)(stores, ...more),
    orderedBetween: telling(source.orderedBetween, ...orderNames, 'orderSaleMapping', 'orderPurchaseMapping'),
    broughtBackOf: telling(source.broughtBackOf, 'sale', 'saleReturn'),
    spentBetween: telling(source.spentBetween, 'expense'),
    postingBetween: telling(source.postingBetween, anything),
    documentsBetween: telling(source.documentsBetween, anything),
    stocks: telling(source.stocks.bind(source), anything),
    stockOf: telling(source.stockOf, anything),
    movements: telling(source.movements, anything),
    recordedDays: telling(source.recordedDays.bind(source), anything),
    recordedUntil: telling(source.recordedUntil, anything),
  };
}

/** The same source; `read` hears which settings were looked at, and what they said. */
export function withSettings(source: Source, read: (name: string, value: unknown) => void): Source {
  let known: { office: Office; watched: Office } | undefined;
  const settingsOf = ({ settings }: Office) =>
    new Proxy(settings, {
      get(all, name) {
        const value: unknown = all[name as keyof DeviceSettings];
        read(name as string, value);
        return value;
      },
    });
  const get = () => {
    const { office } = source;
    if (known?.office !== office)
      known = { office, watched: Object.create(office, { settings: { value: settingsOf(office) } }) };
    return known.watched;
  };
  return Object.create(source, { office: { get } });
}
