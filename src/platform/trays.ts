import { readFileSync } from 'node:fs';
import { safely } from '../shared/guarded.ts';
import { DesktopError } from './desktop-error.ts';
import { type Emitter, emitter, type Heard, heard } from './events.ts';
import type { Host } from './host.ts';
import type { MenuKeeper, MenuRow } from './menus.ts';

export interface Trays {
  /** Null when the file is no readable PNG picture. */
  readPicture(path: string, size: number): Picture | null;
  create(picture: Picture, tooltip: string): Tray;
}

/** A square picture for the place near the clock. */
export interface Picture {
  readonly png: Uint8Array;
  /** Pixels of each side as shown. */
  readonly size: number;
}

export interface TrayEvents {
  click: readonly [];
  'right-click': readonly [];
}

export interface Tray extends Heard<TrayEvents> {
  setPicture(picture: Picture): void;
  setToolTip(text: string): void;
  popUpMenu(rows: readonly MenuRow[]): void;
  isDestroyed(): boolean;
  destroy(): void;
}

const PNG = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1');

export function createTrays(host: Host, menus: MenuKeeper): Trays {
  const trays = new Map<number, Emitter<TrayEvents>>();
  let lastTray = 0;

  host.on('tray.pressed', ({ tray, button }) =>
    trays.get(tray)?.tell(button === 'left' ? 'click' : 'right-click'),
  );

  return Object.freeze({
    readPicture(path: string, size: number) {
      const png = safely(() => readFileSync(path), null);
      return png?.subarray(0, PNG.length).equals(PNG) ? Object.freeze({ png, size }) : null;
    },
    create(picture: Picture, tooltip: string) {
      lastTray += 1;
      const tray = lastTray;
      const events = emitter<TrayEvents>();
      trays.set(tray, events);
      host.tell('tray.create', { tray, ...pictureArgs(picture), tooltip });
      const requireAlive = () => {
        if (!trays.has(tray)) throw new DesktopError('DESKTOP_GONE');
      };
      return Object.freeze({
        ...heard(events),
        setPicture(next: Picture) {
          requireAlive();
          host.tell('tray.set', { tray, ...pictureArgs(next) });
        },
        setToolTip(text: string) {
          requireAlive();
          host.tell('tray.set', { tray, tooltip: text });
        },
        popUpMenu: (rows: readonly MenuRow[]) => menus.popup(rows, null),
        isDestroyed: () => !trays.has(tray),
        destroy() {
          if (trays.delete(tray)) host.tell('tray.destroy', { tray });
        },
      });
    },
  });
}

function pictureArgs({ png, size }: Picture) {
  return { picture: Buffer.from(png).toString('base64'), size };
}
