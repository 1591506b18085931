import { createLoginItemOwner } from '../../devices/login-item/login-item.ts';
import type { SettingPorts } from '../menus/application-menu.ts';
import type { DrawnMenu } from '../menus/drawn-menu.ts';
import type { ShellGround } from './shell-ground.ts';

export type Settings = ReturnType<typeof composeSettings>;

/** How each setting stands and is chosen here, whichever menu the person opens. */
export function composeSettings(ground: ShellGround, menu: () => DrawnMenu) {
  const { preferences, desktop } = ground;
  const loginItem = createLoginItemOwner({
    items: desktop.loginItems,
    place: ground.loginPlace,
    record: preferences.recordOpenAtLogin,
    openAddress: desktop.outside.openAddress,
    changed: () => menu().redraw(),
    log: ground.log,
  });
  const idleLock = {
    current: preferences.idleLockMinutes,
    async choose(minutes: number | null) {
      await preferences.recordIdleLockMinutes(minutes);
      menu().render();
    },
  };
  return Object.freeze({
    idleLock: desktop.presence.tellsIdleTime() ? idleLock : undefined,
    openAtLogin: loginItem.offered() ? loginItem : undefined,
  }) satisfies SettingPorts;
}
