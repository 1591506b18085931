import type { SettingPorts } from '../menus/application-menu.ts';
import type { DrawnMenu } from '../menus/drawn-menu.ts';
import { composeLoginItem } from './compose-login-item.ts';
import type { ShellGround } from './shell-ground.ts';

export type Settings = ReturnType<typeof composeSettings>;

/** How each setting stands and is chosen here, whichever menu the person opens. */
export function composeSettings(ground: ShellGround, menu: () => DrawnMenu) {
  const { preferences, desktop } = ground;
  const loginItem = composeLoginItem(ground, { changed: () => menu().redraw() });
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
