import type { SingletonStore } from '../../../protocol/entities.ts';
import type { Row } from '../../../protocol/rows.ts';
import { readJson, same } from '../json-text.ts';
import type { Organisation } from './new-organisation.ts';
import { defaultNumbering, readNumbering, type FormatNameSettings } from './numbering.ts';
import { getEcomSettingData, type StoreSettings } from './online-store.ts';
import { readDeviceSettings, readWebSettings, type DeviceSettings, type WebSettings } from './settings.ts';

/** All that an organisation has chosen for itself, by where it is kept. */
export interface Chosen {
  settings: DeviceSettings;
  /** How documents and receipts are printed. */
  printing: WebSettings;
  /** Its name, address and whatever else it says of itself. */
  profile: Organisation;
  numbering: FormatNameSettings;
  /** What visitors of the online store see and are asked. */
  store: StoreSettings;
}
export type ChosenKind = keyof Chosen;
export type ChosenParts = { [Kind in ChosenKind]?: Partial<Chosen[Kind]> };

/** In which row each lies, and how it is read there. */
export const chosenRows: {
  readonly [Kind in ChosenKind]: { store: SingletonStore; read: (row: Row) => Chosen[Kind] };
} = {
  settings: { store: 'setting', read: (row) => readDeviceSettings(row['deviceSettings']) },
  printing: { store: 'setting', read: (row) => readWebSettings(row['webSettings']) },
  profile: { store: 'organization', read: (row) => row as Row & Organisation },
  numbering: {
    store: 'transactionNo',
    read: (row) => ({ ...defaultNumbering(), ...readNumbering(row['formatNameSettings']) }),
  },
  store: {
    store: 'ecommSetting',
    read: (row) => {
      const begins = getEcomSettingData();
      return { ...begins, ...row, siteSettings: { ...begins.siteSettings, ...readJson(row['siteSettings']) } };
    },
  },
};
const kinds = Object.keys(chosenRows) as ChosenKind[];

export const readChosen = (rowOf: (store: SingletonStore) => Row | undefined): Chosen =>
  Object.fromEntries(kinds.map((kind) => [kind, chosenRows[kind].read(rowOf(chosenRows[kind].store) ?? {})])) as never;

export const withParts = (chosen: Chosen, parts: ChosenParts): Chosen => ({
  ...chosen,
  ...Object.fromEntries(
    Object.entries(parts).map(([kind, changes]) => [kind, { ...chosen[kind as ChosenKind], ...changes }]),
  ),
});

/** Of two versions the parts that differ, each as it was and as it is now. */
export function changedParts(opened: Chosen, now: Chosen): { opened: ChosenParts; changes: ChosenParts } {
  const changed = kinds.filter((kind) => !same(opened[kind], now[kind]));
  const partsOf = (chosen: Chosen) => Object.fromEntries(changed.map((kind) => [kind, chosen[kind]]));
  return { opened: partsOf(opened), changes: partsOf(now) };
}
