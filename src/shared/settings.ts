import { INTERFACE_LANGUAGES } from './interface-language.ts';
import { recordOf } from './record-of.ts';
import { BOTH_MENUS_TEXTS as words } from './texts/both-menus.ts';
import { fill, type TextRecord } from './texts/text-record.ts';

/** After how many idle minutes the workspace may lock; besides them it may never do so. */
export const IDLE_LOCK_MINUTES_CHOICES = Object.freeze([15, 30, 60] as const);

/** What the person can set in the program's own menu and in that of the workspace's page. */
export interface SettingValues {
  /** In minutes; null: never. */
  readonly idleLock: number | null;
  readonly openAtLogin: boolean;
}
export type SettingName = keyof SettingValues;

export interface Setting<Value> {
  /** Names its row. */
  readonly id: string;
  readonly text: TextRecord;
  /** A tick for on and off, or a row for each choice. */
  readonly choices: { readonly on: Value; readonly off: Value } | readonly Choice<Value>[];
}

interface Choice<Value> {
  readonly id: string;
  readonly text: TextRecord;
  readonly value: Value;
}

/** Both menus draw them from here, in this order. */
export const SETTINGS: { readonly [Name in SettingName]: Setting<SettingValues[Name]> } = {
  idleLock: {
    id: 'idle-lock',
    text: words.menuIdleLock,
    choices: [
      { id: 'never', text: words.menuIdleLockNever, value: null },
      ...IDLE_LOCK_MINUTES_CHOICES.map(minutes => ({
        id: `${minutes}`,
        text: recordOf(INTERFACE_LANGUAGES, language =>
          fill(words.menuIdleLockAfter[language], { minutes }),
        ),
        value: minutes,
      })),
    ],
  },
  openAtLogin: {
    id: 'open-at-login',
    text: words.menuOpenAtLogin,
    choices: { on: true, off: false },
  },
};

export const SETTING_NAMES = Object.keys(SETTINGS) as SettingName[];
