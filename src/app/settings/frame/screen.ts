import type { Type } from '@angular/core';
import type { Params } from '@angular/router';
import type { Chosen, ChosenParts } from '../../../../books/core/settings/chosen.ts';
import type { DeviceSettings } from '../../../../books/core/settings/settings.ts';

type Inner<Value> = Value extends readonly unknown[]
  ? ''
  : Value extends object
    ? `.${NameIn<Value>}` | (string extends keyof Value ? never : '')
    : '';
type NameIn<Fields> = { [Name in keyof Fields & string]: `${Name}${Inner<Fields[Name]>}` }[keyof Fields & string];

/** Where a choice is kept: "settings.customFields.rate", "profile.org_name", "numbering.saleFormatNo". */
export type ChosenName = NameIn<Chosen>;

export type Value = string | number | boolean | null;

/** Whether it may be so; or how everything is then, where more follows from the answer. */
export type Agreement = Chosen | boolean | Promise<Chosen | boolean>;

export interface SettingChoice {
  value: Value;
  /** The key of its name, or a name that is the same in all languages. */
  labelKey?: string;
  label?: string;
  noteKey?: string;
}

interface Row {
  labelKey: string;
  /** In its place the organisation's own word, if it has one. */
  ownLabel?: (chosen: Chosen) => string;
  noteKey?: string;
  /** Other words that people look for, as keys of texts; one text may hold several, with commas between. */
  wordKeys?: readonly string[];
  /** Only there while this holds. */
  isShown?: (chosen: Chosen) => boolean;
  /** Why it cannot be changed now, as the key of a text. */
  lockKey?: (chosen: Chosen) => string | null;
}

interface Field extends Row {
  /** What is chosen with it; a box to tick, where it does not say. */
  as?: 'tick' | 'text' | 'lines' | 'day' | 'time' | 'radio' | 'list';
  /** For a radio and a list, and what a text proposes. */
  choices?: readonly SettingChoice[] | ((chosen: Chosen, language: string) => readonly SettingChoice[]);
  /** What stands in an empty text. */
  placeholderKey?: string;
  /** That is what documents say, in their language. */
  isPrinted?: boolean;
  longest?: number;
  /** Whatever else is typed is left out. */
  letters?: RegExp;
  /** Why it cannot be saved so, as the key of a text. */
  problem?: (chosen: Chosen) => string | null;
  /** Asked when it was changed; without agreement all is as it was before. It may inject what it needs. */
  agree?: (now: Chosen, before: Chosen) => Agreement;
}

/** Usually a choice lies where its name says. Others say how they are read, and what they change. */
export type SettingField =
  | (Field & {
      name: ChosenName;
      read?: (chosen: Chosen) => Value;
      /** What changes along with it; `stored` is how it was before this page. */
      change?: (chosen: Chosen, value: never, stored: Chosen) => ChosenParts;
    })
  | (Field & {
      name: string;
      read: (chosen: Chosen) => Value;
      change: (chosen: Chosen, value: never, stored: Chosen) => ChosenParts;
    })
  /** A component of its own, which finds everything in the `Draft`; `inputs` say which of several it is. */
  | (Row & { name: string; component: Type<unknown>; inputs?: Record<string, unknown> });

export interface SettingsPart {
  titleKey?: string;
  noteKey?: string;
  /** Short fields stand beside each other. */
  inColumns?: true;
  isShown?: (chosen: Chosen) => boolean;
  fields: readonly SettingField[];
}

/** A page of settings, described. */
export interface SettingsScreen {
  titleKey: string;
  hintKey?: string;
  parts: readonly SettingsPart[];
  /** A sample document stands beside the fields and follows them: on a sheet, or on a receipt printer's roll. */
  hasPaper?: true | 'roll';
  /** What is changed already when the page opens, because its address says so. */
  begin?: (asked: Params) => ChosenParts | undefined;
  /** Asked before it is saved. It may inject what it needs. */
  agree?: (now: Chosen, before: Chosen) => Promise<boolean> | boolean;
  /** Once it is saved, leads on to what has to follow. The same goes for it. */
  next?: (now: Chosen, before: Chosen) => void;
}

/** A line in the menu of the settings. Without a page it is offered once its address has one. */
export interface SettingsEntry {
  address: string;
  titleKey: string;
  /** What the window is called, in English. */
  title?: string;
  /** A page that is a table of fields, */
  screen?: () => Promise<SettingsScreen>;
  /** or one of another kind. */
  component?: () => Promise<Type<unknown>>;
  /** or none: something that is done at once. Only the search offers it. It may inject what it needs. */
  run?: () => Promise<void>;
  tagKey?: string;
  /** Other words that people look for, as keys of texts. */
  wordKeys?: readonly string[];
  isOffered?: (settings: DeviceSettings, hasStore: boolean) => boolean;
  /** The menu shows it on a till alone; the search leads there from anywhere. */
  isForTill?: true;
}

export interface SettingsGroup {
  titleKey: string;
  entries: readonly SettingsEntry[];
}
