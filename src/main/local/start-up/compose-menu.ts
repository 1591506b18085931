/*
 * Composes the program's menu and ties its drawing to two sources of change, the application's
 * state and the idle lock. The menu reads language, cover and removal through functions, so a new
 * drawing picks up the values of that moment.
 */
import type { IdleLockHold } from '../../idle-lock/idle-lock-hold.ts';
import type { LocalApplication } from '../application/local-application.ts';
import type { SettingPorts } from '../menus/application-menu.ts';
import type { BackupFlows } from '../menus/backup-flows.ts';
import { type DrawnMenu, drawnMenu } from '../menus/drawn-menu.ts';
import type { ShellGround } from './shell-ground.ts';

interface Others {
  readonly application: LocalApplication;
  readonly idleLock: IdleLockHold;
  readonly settings: SettingPorts;
  readonly backups: BackupFlows;
  readonly openAccount: () => boolean;
  readonly quit: () => void;
}

/** The program's own commands; drawn anew whenever something that it shows changes. */
export function composeMenu(
  { desktop }: ShellGround,
  { application, idleLock, settings, backups, openAccount, quit }: Others,
): DrawnMenu {
  const { menus, application: app } = desktop;
  // Whether removal is offered is asked once, here. Whether it is available is passed on uncalled
  // and can differ from one drawing to the next.
  const menu = drawnMenu({
    menus,
    options: {
      platform: app.platform,
      language: () => application.current().language,
      application,
      covered: idleLock.covered,
      backups,
      quit,
      openAccount,
      settings,
      removal: application.removalOffered()
        ? { available: application.removalAvailable, open: application.openRemoval }
        : undefined,
    },
  });
  application.onState(menu.render);
  // Needed beside the line above, as the lock reports its changes through a listener of its own.
  idleLock.onChange(menu.render);
  return menu;
}
