import { createLoginItemOwner } from '../../devices/login-item/login-item.ts';
import { BEFORE_PIN } from '../access/access-states.ts';
import type { LocalApplication } from '../application/local-application.ts';
import type { SettingPorts } from '../menus/application-menu.ts';
import type { DrawnMenu } from '../menus/drawn-menu.ts';
import type { ProgramGround } from './program-ground.ts';

export type Settings = ReturnType<typeof composeSettings>;

/** How each setting stands and is chosen here, whichever menu the person opens. */
export function composeSettings(
  ground: ProgramGround,
  application: Pick<LocalApplication, 'current'>,
  menu: () => DrawnMenu,
) {
  const { preferences, desktop, gate } = ground;
  const loginItem = createLoginItemOwner({
    items: desktop.loginItems,
    place: ground.loginPlace,
    record: preferences.recordOpenAtLogin,
    openAddress: desktop.outside.openAddress,
    changed: () => menu().redraw(),
    log: ground.log,
  });
  /** Whoever finds the workspace locked could else keep the next lock from coming. */
  function allows(minutes: number | null) {
    const { access } = application.current();
    const isOpen = gate.pageGateEpoch() !== null && !gate.coverModeActive();
    if (isOpen || (access && BEFORE_PIN.includes(access.state))) return true;
    const now = preferences.idleLockMinutes();
    return now === null || (minutes !== null && minutes <= now);
  }
  const idleLock = {
    current: preferences.idleLockMinutes,
    allows,
    async choose(minutes: number | null) {
      // A menu that was open before the lock still offers all.
      if (!allows(minutes)) return;
      await preferences.recordIdleLockMinutes(minutes);
      menu().render();
    },
  };
  return Object.freeze({
    idleLock: desktop.presence.tellsIdleTime() ? idleLock : undefined,
    openAtLogin: loginItem.offered() ? loginItem : undefined,
  }) satisfies SettingPorts;
}
