import { createLoginItemOwner } from '../../devices/login-item/login-item.ts';
import type { LocalAccessState } from '../access/access-states.ts';
import type { LocalApplication } from '../application/local-application.ts';
import type { SettingPorts } from '../menus/application-menu.ts';
import type { DrawnMenu } from '../menus/drawn-menu.ts';
import type { ShellGround } from './shell-ground.ts';

const NEVER = Number.POSITIVE_INFINITY;

export type Settings = ReturnType<typeof composeSettings>;

const BEFORE_PIN: readonly (LocalAccessState | undefined)[] = [
  'first-run',
  'confirm-account',
  'pin-setup',
];

/** How each setting stands and is chosen here, whichever menu the person opens. */
export function composeSettings(
  ground: ShellGround,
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
  const asksForPin = () =>
    (gate.pageGateEpoch() === null || gate.coverModeActive()) &&
    !BEFORE_PIN.includes(application.current().access?.state);
  /** Whoever finds the workspace locked could else keep the next lock from coming. */
  const allows = (minutes: number | null) =>
    !asksForPin() || (minutes ?? NEVER) <= (preferences.idleLockMinutes() ?? NEVER);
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
