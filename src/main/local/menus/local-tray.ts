import type { MenuRow } from '../../../platform/menus.ts';
import type { Tray } from '../../../platform/trays.ts';
import { type Log, safely } from '../../../shared/guarded.ts';

export interface TrayRow {
  readonly label: string;
  readonly click: () => unknown;
}

export interface LocalTrayPorts {
  /** Null when no picture can be made; may throw. */
  readonly create: () => Pick<Tray, 'on' | 'setToolTip' | 'popUpMenu' | 'destroy'> | null;
  readonly words: () => { readonly tooltip: string; readonly show: string; readonly close: string };
  /** Brings the program forward. */
  readonly show: () => unknown;
  /** The person's quit. */
  readonly close: () => unknown;
  /** The rows of the moment. */
  readonly between?: (() => readonly TrayRow[]) | undefined;
  /** A plain click opens the menu, instead of showing the program. */
  readonly clickOpensMenu: boolean;
  readonly log: Log;
}

/** The icon near the clock, by which the person finds the program again; answers its removal. */
export function installLocalTray(ports: LocalTrayPorts): () => void {
  const { words, between = () => [], log } = ports;
  const fails = (code: string) => log(`the icon near the clock: ${code}`);
  const unavailable = () =>
    log('the icon near the clock could not be made: LOCAL_TRAY_UNAVAILABLE');
  const tray = safely(ports.create, null);
  if (tray === null) {
    unavailable();
    return () => {};
  }

  /** What a press starts never reaches the platform as a fault. */
  const guard = (run: () => unknown) => () => {
    const failed = () => fails('LOCAL_TRAY_ACTION_FAILED');
    try {
      Promise.resolve(run()).catch(failed);
    } catch {
      failed();
    }
  };
  const show = guard(ports.show);
  const close = guard(ports.close);

  function rowsOfTheMoment(): readonly TrayRow[] {
    try {
      return between();
    } catch {
      fails('LOCAL_TRAY_ROWS_UNREADABLE');
      return [];
    }
  }

  function openMenu() {
    try {
      const now = words();
      tray?.setToolTip(now.tooltip);
      const rows: readonly MenuRow[] = [
        { label: now.show, click: show },
        ...rowsOfTheMoment()
          .filter(({ label }) => label !== '')
          .map(({ label, click }) => ({ label, click: guard(click) })),
        { label: now.close, click: close },
      ];
      tray?.popUpMenu(rows);
    } catch {
      fails('LOCAL_TRAY_MENU_FAILED');
    }
  }

  try {
    tray.setToolTip(words().tooltip);
    tray.on('click', ports.clickOpensMenu ? openMenu : show);
    tray.on('right-click', openMenu);
  } catch {
    unavailable();
  }
  return () => safely(tray.destroy, undefined);
}
