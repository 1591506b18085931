import type { LoginItemOwner } from '../../devices/login-item/login-item-owner.ts';
import type { SettingPorts } from '../menus/application-menu.ts';
import type { LocalShellSettings } from '../preferences/local-shell-settings.ts';

export interface MenuSettingsPorts {
  readonly preferences: Pick<LocalShellSettings, 'idleLockMinutes' | 'recordIdleLockMinutes'>;
  readonly loginItem: LoginItemOwner;
  /** The menu shows what no longer holds. */
  readonly chosen: () => void;
}

/** How each setting stands and is chosen here, whichever menu the person opens. */
export function menuSettings({ preferences, loginItem, chosen }: MenuSettingsPorts) {
  return Object.freeze({
    idleLock: {
      current: preferences.idleLockMinutes,
      async choose(minutes: number | null) {
        await preferences.recordIdleLockMinutes(minutes);
        chosen();
      },
    },
    openAtLogin: loginItem.offered() ? loginItem : undefined,
  }) satisfies SettingPorts;
}
