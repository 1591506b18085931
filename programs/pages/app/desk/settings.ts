/*
 * Turns settings into menu entries, with component state between the program's calls and the menu.
 * `look` starts a read for each setting, and an entry appears once its value is known. Choosing
 * writes the value through the same calls and then looks again, so the menu shows what the program
 * reports, not what was pressed.
 */
import { useState } from 'preact/hooks';
import type { LocalShellBridge } from '../../../../src/shared/contracts/page-bridge/local-shell-bridge.ts';
import type { PageBridge } from '../../../../src/shared/contracts/page-bridge/page-bridge.ts';
import {
  SETTING_NAMES,
  SETTINGS,
  type Setting,
  type SettingName,
  type SettingValues,
} from '../../../../src/shared/settings.ts';
import { language } from '../words.ts';
import { choose, ticked } from './choices.ts';
import type { MenuEntry } from './menu.tsx';

interface SettingCalls<Value> {
  /** Undefined: it is not offered here. */
  read(): Promise<Value | undefined>;
  choose(value: Value): unknown;
}

/**
 * Mapped over the setting names, so a new name doesn't compile until `callsOf` has its calls.
 */
type Calls = { readonly [Name in SettingName]: SettingCalls<SettingValues[Name]> };

export interface SettingsPorts {
  readonly program: PageBridge;
  readonly local: LocalShellBridge;
}

function callsOf({ program, local: { lockWhenIdle } }: SettingsPorts): Calls {
  return {
    idleLock: {
      async read() {
        const answer = await lockWhenIdle.read();
        return answer.ok ? answer.minutes : undefined;
      },
      choose: lockWhenIdle.choose,
    },
    openAtLogin: {
      async read() {
        const { status, openAtLogin } = await program.getAutoStartState();
        // Elsewhere than in an installed program nobody can say.
        return status === 'unknown' ? undefined : openAtLogin;
      },
      choose: program.setAutoStart,
    },
  };
}

/** What the program's own menu lets the person set too; `look` asks how it stands now. */
export function useSettings(ports: SettingsPorts) {
  const [values, setValues] = useState<Partial<SettingValues>>({});
  const calls = callsOf(ports);

  function look() {
    for (const name of SETTING_NAMES) {
      // The reads finish in any order, so each merges its value into the newest state; spreading
      // `values` here would lose answers that came in between. A failed read keeps the earlier
      // value.
      calls[name].read().then(
        value => setValues(others => ({ ...others, [name]: value })),
        () => {},
      );
    }
  }

  function entriesOf<Name extends SettingName>(name: Name): readonly MenuEntry[] {
    const now: SettingValues[Name] | undefined = values[name];
    // Only undefined hides the entry: false or 0 is a known value.
    if (now === undefined) return [];
    const become = async (value: SettingValues[Name]) => {
      // Awaited, because a read begun before the write ends could bring back the old value.
      await calls[name].choose(value);
      look();
    };
    return [settingEntry(SETTINGS[name], now, become)];
  }

  return { look, entries: () => SETTING_NAMES.flatMap(name => entriesOf(name)) };
}

function settingEntry<Value>(
  { text, choices }: Setting<Value>,
  now: Value,
  become: (value: Value) => Promise<void>,
): MenuEntry {
  const message = text[language];
  // Choices are either an on/off pair, switched directly, or a list, which is asked about. In a
  // pair, any value other than `on` counts as off, so a press then writes `on`.
  if ('on' in choices) {
    const { on, off } = choices;
    return { name: ticked(message, now === on), act: () => void become(now === on ? off : on) };
  }
  return {
    name: `${message}…`,
    act: () =>
      void choose({
        message,
        choices: choices.map(({ text, value }) => ({ words: text[language], value })),
        now,
        become,
      }),
  };
}
