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

/** The icon near the clock, by which the person finds the program again. */
export function installLocalTray(ports: LocalTrayPorts) {
  const { words, between = () => [], log } = ports;
  const tellFault = (code: string) => log(`the icon near the clock: ${code}`);
  const tellUnavailable = () =>
    log('the icon near the clock could not be made: LOCAL_TRAY_UNAVAILABLE');
  const tray = safely(ports.create, null);
  if (tray === null) {
    tellUnavailable();
    return { rest() {}, remove() {} };
  }
  let isResting = false;

  /** What a press starts may fail without a fault of the tray. */
  const guard = (run: () => unknown) => async () => {
    if (isResting) return;
    try {
      await run();
    } catch {
      tellFault('LOCAL_TRAY_ACTION_FAILED');
    }
  };
  const show = guard(ports.show);
  const close = guard(ports.close);

  function rowsOfTheMoment(): readonly TrayRow[] {
    try {
      return between().filter(({ label }) => label !== '');
    } catch {
      tellFault('LOCAL_TRAY_ROWS_UNREADABLE');
      return [];
    }
  }

  const openMenu = () => {
    if (isResting) return;
    try {
      const now = words();
      tray.setToolTip(now.tooltip);
      tray.popUpMenu([
        { label: now.show, click: show },
        ...rowsOfTheMoment().map(({ label, click }) => ({ label, click: guard(click) })),
        { label: now.close, click: close },
      ]);
    } catch {
      tellFault('LOCAL_TRAY_MENU_FAILED');
    }
  };

  try {
    tray.setToolTip(words().tooltip);
    tray.on('click', ports.clickOpensMenu ? openMenu : show);
    tray.on('right-click', openMenu);
  } catch {
    tellUnavailable();
  }
  return Object.freeze({
    /** It stays for what it still has to say, and answers no press any more. */
    rest() {
      isResting = true;
    },
    remove: () => safely(tray.destroy, undefined),
  });
}
